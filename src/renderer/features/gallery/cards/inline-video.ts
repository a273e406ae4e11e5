import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import { imageUrl } from '../../../runtime/asset-facts.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import type { GalleryDependencies } from '../dependencies.ts';
import type { CardThumbnails } from '../pictures/card-thumbnails.ts';
import { releaseVideo, type VideoFallback } from '../pictures/video-fallback.ts';

/** Turns a card into a small player when its play button is pressed; one card plays at a time. */
export function createInlineVideo(
  { state, actions }: Pick<WorkspaceContext, 'state' | 'actions'>,
  deps: Pick<GalleryDependencies, 'grid'>,
  { observeThumbnail }: Pick<CardThumbnails, 'observeThumbnail'>,
  fallback: Pick<
    VideoFallback,
    'enableVideoProxyFallback' | 'videoNeedsCompatiblePlayback' | 'startVideoProxyFallback'
  >,
) {
  const assetOf = (card: HTMLElement) => state.assets.items[Number(card.dataset.assetIndex)];

  async function togglePlayback(card: HTMLElement): Promise<void> {
    const asset = assetOf(card);
    if (!asset) return;
    const video = card.querySelector('video') ?? openPlayer(card, asset);
    if (!video) return;
    if (!video.paused) {
      video.dataset.wantsPlay = 'false';
      video.pause();
      return;
    }
    video.dataset.wantsPlay = 'true';
    if (fallback.videoNeedsCompatiblePlayback(asset) && video.dataset.usingProxy !== 'true') {
      void fallback.startVideoProxyFallback(video, asset);
      labelPlayButton(card, ui`Preparing compatible playback for ${asset.name}`);
      return;
    }
    try {
      await video.play();
    } catch (error) {
      prepareAfterRefusal(card, video, asset, error);
    }
  }

  /** An interrupted start (another card began to play) is no sign of a video that cannot be played. */
  function prepareAfterRefusal(card: HTMLElement, video: HTMLVideoElement, asset: AssetRecord, error: unknown): void {
    const isInterrupted = error instanceof DOMException && error.name === 'AbortError';
    if (isInterrupted && video.dataset.proxyAttempted !== 'true') return;
    if (video.dataset.wantsPlay !== 'true') return;
    void fallback.startVideoProxyFallback(video, asset);
    labelPlayButton(card, ui`Preparing playback for ${asset.name}`);
  }

  function openPlayer(card: HTMLElement, asset: AssetRecord): HTMLVideoElement | null {
    const image = card.querySelector<HTMLImageElement>('.asset-media img');
    if (!image) return null;
    closeOtherPlayers(card);
    const video = element('video', { controls: true, playsInline: true, preload: 'metadata', poster: image.src });
    fallback.enableVideoProxyFallback(video, asset);
    video.src = imageUrl(asset);
    card.querySelector('.missing-asset-placeholder')?.remove();
    image.replaceWith(video);
    card.classList.add('has-player');
    video.addEventListener('loadedmetadata', () => actions.setCardMediaRatio(card, video));
    // Of a copy too, which may be there only after the user has given it up.
    for (const name of ['loadeddata', 'play', 'pause', 'ended'])
      video.addEventListener(name, () => showPlaying(card, video));
    return video;
  }

  function closeOtherPlayers(playing: HTMLElement): void {
    for (const video of deps.grid.querySelectorAll('video')) {
      const card = video.closest<HTMLElement>('.asset-card');
      if (!card || card === playing) continue;
      video.dataset.wantsPlay = 'false';
      video.pause();
      // A copy on its way will be attached to this very element.
      if (video.dataset.proxyAttempted !== 'true') giveThumbnailBack(card, video);
    }
  }

  function giveThumbnailBack(card: HTMLElement, video: HTMLVideoElement): void {
    const asset = assetOf(card);
    const image = element('img', {
      decoding: 'async',
      draggable: false,
      alt: asset?.name ?? '',
      dataset: { assetIndex: card.dataset.assetIndex ?? '' },
    });
    releaseVideo(video);
    video.replaceWith(image);
    card.classList.remove('video-playing', 'has-player');
    if (!asset) return;
    showPlayButton(card, false, asset);
    observeThumbnail(image, asset, card);
  }

  function showPlaying(card: HTMLElement, video: HTMLVideoElement): void {
    if (!card.contains(video)) return;
    const isPlaying = !video.paused && !video.ended;
    card.classList.toggle('video-playing', isPlaying);
    const asset = assetOf(card);
    if (asset) showPlayButton(card, isPlaying, asset);
  }

  return { togglePlayback };
}

function showPlayButton(card: HTMLElement, isPlaying: boolean, { name }: AssetRecord): void {
  const button = card.querySelector('.video-play');
  if (button) button.textContent = isPlaying ? 'Ⅱ' : '▶';
  labelPlayButton(card, isPlaying ? ui`Pause ${name}` : ui`Play ${name}`);
}

function labelPlayButton(card: HTMLElement, label: string): void {
  card.querySelector('.video-play')?.setAttribute('aria-label', label);
}
