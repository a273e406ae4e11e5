import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import { imageUrl } from '../../../runtime/asset-facts.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element, ownWords } from '../../../runtime/elements.ts';
import { activeAsset } from '../../../state/selected-assets.ts';
import type { GalleryDependencies } from '../dependencies.ts';
import type { VideoFallback } from '../pictures/video-fallback.ts';
import { showPoster } from '../pictures/video-poster.ts';
import { closeButton, leaveFilm, openViewer } from './viewer-dialog.ts';

/** Plays the active video large, in fullscreen where the system grants it. */
export function createVideoViewer(
  { api, state }: Pick<WorkspaceContext, 'api' | 'state'>,
  deps: Pick<GalleryDependencies, '$' | 'originalViewer' | 'showMoveToast'>,
  fallback: VideoFallback,
) {
  /** Fullscreen is asked for within the key press or click that called this. */
  function openSelectedVideoFullscreen(): void {
    const asset = activeAsset(state);
    if (!asset?.isVideo || !asset.path || asset.unavailable) {
      // Another asset may still be shown, from which the user has stepped on.
      deps.originalViewer.close();
      deps.showMoveToast(ui('Video file unavailable.'));
      return;
    }
    const inspectorPlayer = deps.$<HTMLVideoElement>('video#preview-video');
    const copy = playbackCopy(inspectorPlayer, asset);
    pauseAllVideos();
    const video = element('video', { controls: true, playsInline: true, preload: 'metadata' });
    // Whoever steps on from film to film stays in fullscreen, which belongs to the element.
    const present = deps.originalViewer.querySelector<HTMLElement>('.original-content');
    const content = present ?? createContent(deps.originalViewer);
    deps.originalViewer.classList.remove('zoomed');
    leaveFilm(deps.originalViewer);
    content.replaceChildren(
      element(
        'div',
        { className: 'original-toolbar' },
        ownWords(asset.name, 'original-name'),
        closeButton(deps.originalViewer, ui('Close video')),
      ),
      element('div', { className: 'original-media' }, video),
    );
    if (!present) deps.originalViewer.replaceChildren(content);
    fallback.enableVideoProxyFallback(video, asset);
    if (inspectorPlayer?.poster) video.poster = inspectorPlayer.poster;
    // Whoever steps on from a photo stays in the window.
    const isStep = deps.originalViewer.open;
    openViewer(deps.originalViewer, asset);
    if (!video.poster) void showPoster(api, video, asset);
    if (!isStep) askForFullscreen(content);
    video.dataset.wantsPlay = 'true';
    if (!copy && fallback.videoNeedsCompatiblePlayback(asset)) void fallback.startVideoProxyFallback(video, asset);
    else void play(video, asset, copy);
  }

  async function play(video: HTMLVideoElement, asset: AssetRecord, copy: string | null): Promise<void> {
    if (copy) video.dataset.usingProxy = 'true';
    video.src = copy ?? imageUrl(asset);
    try {
      await video.play();
    } catch (error) {
      if (!video.isConnected || video.dataset.proxyAttempted === 'true') return;
      const name = error instanceof DOMException ? error.name : '';
      if (name === 'NotSupportedError') void fallback.startVideoProxyFallback(video, asset);
      else if (name !== 'AbortError') fallback.setVideoProxyStatus(video, ui('Press play to start the video.'));
    }
  }

  return { openSelectedVideoFullscreen, exitActiveFullscreen };
}

/** The address of the copy that the inspector plays of this asset already. */
function playbackCopy(player: HTMLVideoElement | null, asset: AssetRecord): string | null {
  const isCopy = player?.dataset.sourcePath === asset.path && player.dataset.usingProxy === 'true';
  return isCopy ? player.currentSrc || player.src : null;
}

function pauseAllVideos(): void {
  for (const video of document.querySelectorAll('video')) {
    video.dataset.wantsPlay = 'false';
    video.pause();
  }
}

function createContent(viewer: HTMLDialogElement): HTMLElement {
  const content = element('div', { className: 'original-content' });
  // Escape ends the fullscreen only, and its key press never comes here.
  content.addEventListener('fullscreenchange', () => {
    if (content.isConnected && !document.fullscreenElement) viewer.close();
  });
  return content;
}

function askForFullscreen(content: HTMLElement): void {
  void content.requestFullscreen?.().catch((error: unknown) => {
    // The viewer may have been closed by now.
    if (content.isConnected) console.warn('Video remains open in the viewer:', error);
  });
}

type NativeFullscreenVideo = HTMLVideoElement & {
  webkitDisplayingFullscreen?: boolean;
  webkitExitFullscreen?: () => void;
};

/** Answers whether something was in fullscreen. */
export function exitActiveFullscreen(): boolean {
  const videos: NativeFullscreenVideo[] = [...document.querySelectorAll('video')];
  const native = videos.find((video) => video.webkitDisplayingFullscreen && video !== document.fullscreenElement);
  if (native?.webkitExitFullscreen) {
    native.webkitExitFullscreen();
    return true;
  }
  if (!document.fullscreenElement) return false;
  document.exitFullscreen().catch((error: unknown) => console.warn('Unable to exit fullscreen:', error));
  return true;
}
