/*
 * Two workers take paths from one shared iterator, so no path is made twice and both move through
 * the list in order. Before each picture they give way to anyone who is waiting.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { extensionOf } from '../../platform/file-names.ts';
import type { MediaPreviews } from './media-previews.ts';
import type { ThumbnailQueue } from './thumbnail-queue.ts';

const WORKERS = 2;
const PIXELS = 480;
const PAUSE_MS = 50;
const extensions = new Set(['.jpg', '.jpeg', '.png', '.webp', '.tif', '.tiff']);

interface Dependencies extends Pick<MediaPreviews, 'getCachedMediaPreview'> {
  queue: Pick<ThumbnailQueue, 'hasInteractive'>;
  isShuttingDown(): boolean;
}

/** Makes thumbnails ahead of scrolling, in gallery order, whenever nobody waits for one. */
export function createPrewarm({ getCachedMediaPreview, queue, isShuttingDown }: Dependencies) {
  return async (paths: unknown[], signal: AbortSignal): Promise<number> => {
    const wanted = [...new Set(paths)].filter(
      (path): path is string => typeof path === 'string' && extensions.has(extensionOf(path)),
    );
    const rest = wanted.values();
    const isOver = () => signal.aborted || isShuttingDown();
    const work = async () => {
      while (!isOver()) {
        // Checks again every 50 ms; the unreferenced timer does not keep the process alive.
        while (queue.hasInteractive() && !isOver()) await wait(PAUSE_MS, undefined, { ref: false });
        const next = rest.next();
        // Asked again because the pause may have ended through an abort or shutdown.
        if (next.done || isOver()) return;
        await getCachedMediaPreview(next.value, PIXELS, { signal, background: true });
      }
    };
    await Promise.all(Array.from({ length: WORKERS }, work));
    // Counts the suitable, distinct paths, even when it stopped before making them all.
    return wanted.length;
  };
}
