import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import type { PreviewImages } from './preview-images.ts';

/** The element's own marks live in `dataset`, where the other features read them. */
type FallbackVideo = HTMLVideoElement & { ferlanePlaybackEvents?: AbortController };

export type VideoFallback = ReturnType<typeof createVideoFallback>;

/** Plays videos that the page cannot decode through a copy that the main process makes. */
export function createVideoFallback(
  { api, state }: Pick<WorkspaceContext, 'api' | 'state'>,
  { showMissingAssetPlaceholder }: Pick<PreviewImages, 'showMissingAssetPlaceholder'>,
) {
  function enableVideoProxyFallback(video: FallbackVideo | null, asset: AssetRecord | null | undefined): void {
    if (!video || !asset?.path || video.dataset.fallbackBoundPath === asset.path) return;
    video.ferlanePlaybackEvents?.abort();
    const events = new AbortController();
    video.ferlanePlaybackEvents = events;
    setVideoProxyStatus(video, '');
    Object.assign(video.dataset, { fallbackBoundPath: asset.path, proxyRequestId: '', wantsPlay: 'false' });
    delete video.dataset.proxyPauseRequested;
    if (asset.unavailable) {
      hideMissingVideo(video, asset);
      return;
    }
    Object.assign(video.dataset, { sourcePath: asset.path, usingProxy: 'false', proxyAttempted: 'false' });
    // Of a picture that it cannot decode the browser would show the controls of a sound file.
    video.preload = videoNeedsCompatiblePlayback(asset) ? 'none' : 'metadata';
    video.onerror = () => {
      if (video.dataset.usingProxy === 'true') setVideoProxyStatus(video, ui('Playback copy could not be opened'));
      else void startVideoProxyFallback(video, asset);
    };
    const { signal } = events;
    video.addEventListener('play', () => noteStart(video, asset), { signal });
    video.addEventListener('loadedmetadata', () => switchIfOnlyHeard(video, asset), { signal });
    video.addEventListener('pause', () => notePause(video), { signal });
    video.addEventListener('loadeddata', () => showFirstFrame(video), { signal });
  }

  function hideMissingVideo(video: HTMLVideoElement, asset: AssetRecord): void {
    video.hidden = true;
    const play = video.closest('.asset-media')?.querySelector<HTMLElement>('.video-play');
    if (play) play.hidden = true;
    showMissingAssetPlaceholder(video.parentElement, asset, video);
  }

  function noteStart(video: HTMLVideoElement, asset: AssetRecord): void {
    video.dataset.wantsPlay = 'true';
    // Details, the codec among them, may have arrived after the element was bound.
    const current = state.assets.items.find(({ path }) => path === asset.path) ?? asset;
    if (videoNeedsCompatiblePlayback(current)) switchToCopy(video, asset);
    else switchIfOnlyHeard(video, asset);
  }

  /** A file whose picture the player cannot decode still plays its sound, over a black box. */
  function switchIfOnlyHeard(video: HTMLVideoElement, asset: AssetRecord): void {
    const isOnlyHeard = video.readyState >= HTMLMediaElement.HAVE_METADATA && video.videoWidth === 0;
    if (isOnlyHeard && video.dataset.wantsPlay === 'true') switchToCopy(video, asset);
  }

  function switchToCopy(video: HTMLVideoElement, asset: AssetRecord): void {
    if (video.dataset.usingProxy === 'true') return;
    if (!video.paused) {
      video.dataset.proxyPauseRequested = 'true';
      video.pause();
    }
    void startVideoProxyFallback(video, asset);
  }

  /** Switches the element to the playback copy; it starts to play if it is still wanted then. */
  async function startVideoProxyFallback(video: HTMLVideoElement, asset: AssetRecord): Promise<void> {
    const { dataset } = video;
    if (!video.isConnected || !asset.path || dataset.sourcePath !== asset.path) return;
    if (dataset.proxyAttempted === 'true') return;
    const request = `${Date.now()}-${Math.random().toString(36).slice(2)}`;
    Object.assign(dataset, { proxyAttempted: 'true', proxyRequestId: request, sourcePath: asset.path });
    const isCurrent = () =>
      video.isConnected && dataset.proxyRequestId === request && dataset.sourcePath === asset.path;
    setVideoProxyStatus(video, ui('Preparing compatible playback…'));
    const answered = new AbortController();
    cancelWhenLeft(video, request, answered.signal);
    try {
      const url = await api.getVideoPlayback(asset.path, request);
      if (isCurrent()) await playCopy(video, url);
    } catch (error) {
      if (isCurrent()) showFailure(video, asset, errorText(error ?? '') || 'Unknown playback error');
    } finally {
      answered.abort();
    }
  }

  /** Whoever looks through films leaves no conversions behind; one that was to be played goes on. */
  function cancelWhenLeft(video: FallbackVideo, request: string, answered: AbortSignal): void {
    const cancel = () => {
      if (video.dataset.wantsPlay !== 'true') void api.cancelThumbnail(request).catch(() => {});
    };
    video.ferlanePlaybackEvents?.signal.addEventListener('abort', cancel, { signal: answered });
  }

  /** Binds the videos that a part of the page brought along. */
  function bindInsertedVideoFallbacks(root: Element): void {
    const videos = root instanceof HTMLVideoElement ? [root] : root.querySelectorAll('video');
    for (const video of videos) {
      if (video.closest('.showcase-thumb')) continue;
      const index = Number.parseInt(video.closest<HTMLElement>('.asset-card')?.dataset.assetIndex ?? '', 10);
      enableVideoProxyFallback(video, state.assets.items[Number.isInteger(index) ? index : state.selection.index]);
    }
  }

  return {
    setVideoProxyStatus,
    videoNeedsCompatiblePlayback,
    startVideoProxyFallback,
    enableVideoProxyFallback,
    bindInsertedVideoFallbacks,
  };
}

/** Takes the video out of the player: whatever plays or prepares it would hold on to its file. */
export function releaseVideo(video: FallbackVideo): void {
  video.ferlanePlaybackEvents?.abort();
  Object.assign(video.dataset, { fallbackBoundPath: '', proxyRequestId: '' });
  video.onerror = null;
  setVideoProxyStatus(video, '');
  video.pause();
  video.removeAttribute('src');
  video.load();
}

/** Shows a message over the video; an empty one takes it away. */
export function setVideoProxyStatus(video: HTMLVideoElement, message: string): void {
  const host = video.parentElement;
  if (!host) return;
  const present = host.querySelector(':scope > .video-playback-status');
  host.classList.toggle('has-playback-status', message !== '');
  if (!message) present?.remove();
  else if (present) present.textContent = message;
  else host.append(element('div', { className: 'video-playback-status', role: 'status' }, message));
}

export function videoNeedsCompatiblePlayback(asset: AssetRecord): boolean {
  return /prores/i.test(asset.technical?.codec ?? '');
}

function showFirstFrame(video: HTMLVideoElement): void {
  // The poster, which is less sharp, would stay until the video plays or is wound.
  if (video.videoWidth > 0 && video.paused) video.currentTime = 0;
  clearStatus(video);
}

/** The file's own first frame says nothing about the copy that is still being made. */
function clearStatus(video: HTMLVideoElement): void {
  const isWaitingForCopy = video.dataset.proxyAttempted === 'true' && video.dataset.usingProxy !== 'true';
  if (!isWaitingForCopy) setVideoProxyStatus(video, '');
}

async function playCopy(video: HTMLVideoElement, url: string): Promise<void> {
  const wantsPlay = video.dataset.wantsPlay === 'true';
  Object.assign(video.dataset, { usingProxy: 'true', proxyAttempted: 'false' });
  video.addEventListener('loadeddata', () => setVideoProxyStatus(video, ''), { once: true });
  video.preload = 'metadata';
  video.src = url;
  video.load();
  if (!wantsPlay) return;
  try {
    await video.play();
  } catch {
    if (video.dataset.wantsPlay === 'true') setVideoProxyStatus(video, ui('Playback is ready; press play to start'));
  }
}

/** The wish to play outlives a pause that the fallback asked for, and that of a file the browser cannot play. */
function notePause({ dataset, error }: HTMLVideoElement): void {
  if (error) return;
  if (dataset.proxyPauseRequested === undefined) dataset.wantsPlay = 'false';
  else delete dataset.proxyPauseRequested;
}

function showFailure(video: HTMLVideoElement, asset: AssetRecord, detail: string): void {
  console.warn(`Unable to prepare video playback for ${asset.name}: ${detail}`);
  video.title = detail;
  setVideoProxyStatus(video, ui`Playback conversion failed: ${detail}`);
}
