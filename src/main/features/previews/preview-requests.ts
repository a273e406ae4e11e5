import type { DesktopWindow } from '../../../desktop/types.ts';
import type { WorkspaceGroup } from '../../ipc/caller.ts';
import type { MediaPreviews } from './media-previews.ts';
import type { createPlaceholders } from './placeholders.ts';
import type { createPrewarm } from './prewarm.ts';
import type { ThumbnailQueue } from './thumbnail-queue.ts';

const PREVIEW_SIZES = [240, 480, 960, 1600, 2400, 3200];
const LARGEST_SIZE = 3200;
/** From this size on it is the one picture of the inspector or the showcase. */
const DISPLAY_SIZE = 1600;
const CARD_SIZE = 480;
/** Two are decoded while the next two are looked at. */
const AHEAD_AT_ONCE = 4;
const MAX_PREWARM = 50_000;
const MAX_REQUEST_ID = 160;

interface Dependencies extends Pick<MediaPreviews, 'getCachedMediaPreview'> {
  getEmbeddedPlaceholder: ReturnType<typeof createPlaceholders>;
  prewarmThumbnails: ReturnType<typeof createPrewarm>;
  queue: Pick<ThumbnailQueue, 'setPriorityOrder'>;
}

type Served =
  | 'getThumbnail'
  | 'cancelThumbnail'
  | 'getThumbnailPlaceholder'
  | 'setThumbnailPriorityOrder'
  | 'getDisplayPreview'
  | 'prewarmThumbnails';

interface PreviewRequests extends Pick<WorkspaceGroup<'previews'>, Served> {
  /**
   * Begins with the pictures of assets that a page has just been sent: drawing their cards takes it a while. As soon
   * as it asks by itself, its own wishes count alone.
   */
  drawAhead(window: DesktopWindow, paths: readonly string[]): void;
}

/** What the pages ask for pictures; a request ends with its window. */
export function createPreviewRequests(dependencies: Dependencies): PreviewRequests {
  const { getCachedMediaPreview, getEmbeddedPlaceholder, prewarmThumbnails, queue } = dependencies;
  const thumbnails = createAbortables();
  const prewarms = createAbortables();
  const ahead = createAbortables();
  /** As the cards on the screen were last. */
  let cardSize = CARD_SIZE;
  const setOrder = (paths: unknown) => {
    queue.setPriorityOrder(Array.isArray(paths) ? paths : []);
    return true;
  };

  return {
    getThumbnail: async ({ window }, path, size, priority, requestId) => {
      if (Array.isArray(priority)) setOrder(priority);
      const pixels = previewSize(size, CARD_SIZE);
      if (pixels < DISPLAY_SIZE) cardSize = pixels;
      const find = (signal?: AbortSignal) => getCachedMediaPreview(path, pixels, { signal, interactive: true });
      return isRequestId(requestId) ? thumbnails.run(window, requestId, find) : find();
    },
    cancelThumbnail: ({ window }, requestId) => {
      if (isRequestId(requestId)) thumbnails.abort(window, requestId);
      return true;
    },
    getThumbnailPlaceholder: (_caller, path) => getEmbeddedPlaceholder(path),
    setThumbnailPriorityOrder: ({ window }, paths) => {
      ahead.abort(window, '');
      return setOrder(paths);
    },
    getDisplayPreview: (_caller, path, size) =>
      getCachedMediaPreview(path, previewSize(size, DISPLAY_SIZE), { interactive: true }),
    prewarmThumbnails: ({ window }, paths) => {
      prewarms.abort(window, '');
      if (!Array.isArray(paths) || paths.length === 0 || paths.length > MAX_PREWARM) return false;
      prewarms.run(window, '', (signal) => prewarmThumbnails(paths, signal)).catch(() => {});
      return true;
    },
    drawAhead: (window, paths) => {
      const rest = paths.values();
      const draw = async (signal: AbortSignal) => {
        for (const path of rest) {
          if (signal.aborted) return;
          await getCachedMediaPreview(path, cardSize, { signal, interactive: true });
        }
      };
      const drawAll = (signal: AbortSignal) => Promise.all(Array.from({ length: AHEAD_AT_ONCE }, () => draw(signal)));
      void ahead.run(window, '', drawAll);
    },
  };
}

/** A page's wish, rounded up to a size that is kept. */
function previewSize(requested: unknown, minimum: number): number {
  const wanted = Math.max(minimum, Number(requested) || 0);
  return PREVIEW_SIZES.find((size) => size >= wanted) ?? LARGEST_SIZE;
}

const isRequestId = (id: unknown): id is string => typeof id === 'string' && id.length <= MAX_REQUEST_ID;

/** Work that ends with its window, is cancelled by name, or gives way to a newer one of that name. */
function createAbortables() {
  const running = new Map<string, AbortController>();
  const keyOf = (window: DesktopWindow, id: string) => `${window.id}:${id}`;
  return {
    abort: (window: DesktopWindow, id: string) => running.get(keyOf(window, id))?.abort(),
    run: async <T>(window: DesktopWindow, id: string, work: (signal: AbortSignal) => Promise<T>): Promise<T> => {
      const key = keyOf(window, id);
      const controller = new AbortController();
      running.get(key)?.abort();
      running.set(key, controller);
      const stop = window.on('closed', () => controller.abort());
      try {
        return await work(controller.signal);
      } finally {
        stop();
        if (running.get(key) === controller) running.delete(key);
      }
    },
  };
}
