import type { AssetRecord } from '../../../shared/records/asset.ts';
import { imageUrl, isEpsAsset } from '../../runtime/asset-facts.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element } from '../../runtime/elements.ts';
import { releaseVideo } from '../gallery/pictures/video-fallback.ts';
import { showPoster } from '../gallery/pictures/video-poster.ts';
import type { MetadataDependencies } from '../metadata/dependencies.ts';

type Dependencies = Pick<
  MetadataDependencies,
  | 'inspectorPopout'
  | 'loadDisplayImage'
  | 'cancelDisplayImage'
  | 'showMissingAssetPlaceholder'
  | 'enableVideoProxyFallback'
>;

/** Shows the active asset's picture or video above its metadata, while that area is open. */
export function createInspectorPreview(
  { api, state }: Pick<WorkspaceContext, 'api' | 'state'>,
  deps: Dependencies,
): (asset: AssetRecord) => void {
  function hideImage(image: HTMLImageElement): void {
    deps.cancelDisplayImage(image);
    image.hidden = true;
    image.removeAttribute('src');
  }

  function playVideo(wrap: HTMLElement, asset: AssetRecord): void {
    const video = previewVideo() ?? createVideo(wrap);
    const url = imageUrl(asset);
    video.hidden = false;
    // Not its source: a playback copy may stand in for the file.
    const isShown = video.dataset.shownUrl === url;
    if (!isShown) {
      video.pause();
      Object.assign(video.dataset, { shownUrl: url, usingProxy: 'false', proxyAttempted: 'false' });
    }
    deps.enableVideoProxyFallback(video, asset);
    if (isShown) return;
    video.removeAttribute('poster');
    video.src = url;
    void showPoster(api, video, asset);
  }

  return (asset) => {
    const wrap = document.querySelector<HTMLElement>('.preview-wrap');
    const image = document.querySelector<HTMLImageElement>('#preview-image');
    if (!wrap || !image) return;
    const fullSize = wrap.querySelector<HTMLElement>('.preview-overlay button');
    if (fullSize) fullSize.hidden = asset.isVideo || isEpsAsset(asset);
    for (const placeholder of wrap.querySelectorAll('.missing-asset-placeholder')) placeholder.remove();

    const isMosaic = deps.inspectorPopout && state.selection.indexes.size > 1;
    const isOpen = deps.inspectorPopout || wrap.closest('.preview-expanded') !== null;
    const showsVideo = isOpen && !isMosaic && !asset.unavailable && asset.isVideo && Boolean(asset.path);
    if (showsVideo) {
      hideImage(image);
      playVideo(wrap, asset);
      return;
    }
    unloadVideo();
    if (isMosaic || !isOpen || asset.unavailable) hideImage(image);
    if (isMosaic || !isOpen) return;
    if (asset.unavailable) {
      deps.showMissingAssetPlaceholder(wrap, asset, wrap.querySelector('.preview-overlay'));
      return;
    }
    image.hidden = false;
    deps.loadDisplayImage(image, asset);
  };
}

function previewVideo(): HTMLVideoElement | null {
  return document.querySelector<HTMLVideoElement>('#preview-video');
}

function createVideo(wrap: HTMLElement): HTMLVideoElement {
  const video = element('video', { id: 'preview-video', controls: true, playsInline: true, preload: 'metadata' });
  wrap.insertBefore(video, wrap.querySelector('.preview-overlay'));
  return video;
}

function unloadVideo(): void {
  const video = previewVideo();
  if (!video || video.hidden) return;
  releaseVideo(video);
  video.hidden = true;
  delete video.dataset.shownUrl;
  video.removeAttribute('poster');
}
