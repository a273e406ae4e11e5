/*
 * Connects videos in the page with the gallery's playback functions. A mutation observer hands
 * over each element added below the body, and progress messages become a status text on the videos
 * they concern. Only later insertions are seen, so elements already in the page when watching
 * starts are not handed over.
 */
import type { VideoProxyProgress } from '../../shared/records/preview.ts';
import { ui } from '../../shared/ui.ts';
import type { GalleryController } from '../features/gallery/types.ts';
import type { WorkspaceContext } from '../runtime/context.ts';

type Playback = Pick<GalleryController, 'bindInsertedVideoFallbacks' | 'setVideoProxyStatus'>;

/** Prepares every video that enters the page, and tells its viewers how far its playback copy is. */
export function watchPlayback({ api }: WorkspaceContext, playback: Playback): void {
  new MutationObserver((records) => {
    for (const node of records.flatMap(({ addedNodes }) => [...addedNodes])) {
      if (node instanceof Element) playback.bindInsertedVideoFallbacks(node);
    }
  }).observe(document.body, { childList: true, subtree: true });

  api.onVideoProxyProgress((progress) => {
    for (const video of document.querySelectorAll('video')) {
      const { sourcePath, proxyRequestId } = video.dataset;
      // Path and request must both agree; a message for an earlier request leaves the video's
      // status alone.
      if (sourcePath !== progress.path || proxyRequestId !== progress.requestId) continue;
      playback.setVideoProxyStatus(video, progressText(progress));
    }
  });
}

function progressText({ phase, percent }: VideoProxyProgress): string {
  if (phase === 'starting') return ui('Preparing compatible playback…');
  if (phase === 'ready') return ui('Playback ready');
  // Tests the type, not the truth of the value, so 0 reads as "0%".
  return typeof percent === 'number' ? ui`Creating playback copy… ${percent}%` : ui('Creating playback copy…');
}
