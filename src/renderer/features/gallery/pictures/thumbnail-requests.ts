/*
 * Takes thumbnail jobs from wish to picture. ensure queues a job when a picture is wanted larger
 * than it is shown, drain sorts the queue in the next frame and fills the free places, and start
 * waits for the answer. accept then shows the picture, while fail counts and may set a timer that
 * leads back to ensure. A state holds one current job at most, and the answer of a job that is no
 * longer current is dropped. The queue belongs to the caller too, so it is read afresh each time.
 */
import type { WorkspaceApi } from '../../../../shared/bridge/workspace.ts';
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { showImage } from './preview-images.ts';
import type { ThumbnailRequest, ThumbnailState } from './thumbnail-state.ts';

interface Dependencies {
  api: Pick<WorkspaceApi, 'getThumbnail'> & Partial<Pick<WorkspaceApi, 'cancelThumbnail'>>;
  /** The waiting jobs; the owner of the list may empty it. */
  queue: ThumbnailRequest[];
  maxActive: number;
  isWanted(state: ThumbnailState): boolean;
  /** All that is wanted now, the most urgent first. */
  inOrder(): ThumbnailState[];
  /** Shows that there is no picture. */
  unavailable(image: HTMLImageElement, asset: AssetRecord): void;
  requestFrame(run: () => void): number;
  cancelFrame(frame: number): void;
}

const MAX_FAILURES = 3;
/**
 * Indexed by failures so far: 400 ms after the first, 1200 after the second, and no entry after
 * the third, which ends the attempts.
 */
const RETRY_DELAYS_MS = [400, 1200];

/** Asks for pictures, a few at once, and again where that failed. */
export function createThumbnailRequests(dependencies: Dependencies) {
  const { api, queue, maxActive, isWanted } = dependencies;
  const idPrefix = `${Date.now()}-${Math.random().toString(36).slice(2)}`;
  let counter = 0;
  let active = 0;
  let frame: number | null = null;
  let isDisposed = false;

  /** A job that never started and was thrown out of the queue with a new scan counts as none. */
  const isUnderWay = ({ job }: ThumbnailState) => job !== null && (job.started || queue.includes(job));

  function ensure(state: ThumbnailState): void {
    if (!isWanted(state) || isUnderWay(state) || state.retry || state.failures >= MAX_FAILURES) return;
    // A larger picture than desired will do: with 960 on screen and 480 wanted, nothing is asked.
    if (state.loaded >= state.desired) return;
    counter += 1;
    state.job = {
      state,
      pixels: state.desired,
      id: `${idPrefix}-${counter}`,
      cancelled: false,
      started: false,
      cancel: () => {},
    };
    state.image.dataset.requestedPixels = String(state.desired);
    queue.push(state.job);
    prioritize();
  }

  function prioritize(): void {
    if (isDisposed) return;
    // Calls within one frame share a single drain.
    frame ??= dependencies.requestFrame(() => {
      frame = null;
      drain();
    });
  }

  function drain(): void {
    if (isDisposed) return;
    const places = new Map(dependencies.inOrder().map((state, place) => [state, place]));
    const waiting = queue.filter((job) => !job.cancelled && isWanted(job.state));
    waiting.sort((a, b) => (places.get(a.state) ?? 0) - (places.get(b.state) ?? 0));
    // With 6 places and 4 taken, the first two jobs start and the others go on waiting.
    const started = waiting.splice(0, Math.max(0, maxActive - active));
    // Changed in place, because the owner holds the same list.
    queue.splice(0, queue.length, ...waiting);
    for (const job of started) void start(job);
  }

  async function start(job: ThumbnailRequest): Promise<void> {
    const { state } = job;
    job.started = true;
    active += 1;
    // Races against the api, so a cancelled job gives up its place without waiting for the answer.
    const cancelled = new Promise<null>((resolve) => {
      job.cancel = () => resolve(null);
    });
    const isCurrent = () => !job.cancelled && isWanted(state) && state.job === job;
    try {
      const url = await Promise.race([cancelled, api.getThumbnail(state.asset.path, job.pixels, null, job.id)]);
      if (isCurrent()) accept(job, url);
    } catch {
      if (isCurrent()) fail(state);
    }
    active -= 1;
    if (state.job === job) {
      state.job = null;
      // The desired size may have grown during the wait, which needs another job; after a failure
      // the timer decides instead.
      if (state.failures === 0) ensure(state);
    }
    prioritize();
  }

  function accept({ state, pixels }: ThumbnailRequest, url: string | null): void {
    if (!url) {
      fail(state);
      return;
    }
    if (pixels < state.loaded) return;
    const { image } = state;
    state.loaded = pixels;
    image.dataset.loadedPixels = String(pixels);
    showImage(image, url);
  }

  function fail(state: ThumbnailState): void {
    state.failures += 1;
    // A picture already on screen stays there when a sharper one fails.
    if (state.loaded > 0) {
      state.image.dataset.requestedPixels = String(state.loaded);
    } else {
      dependencies.unavailable(state.image, state.asset);
      delete state.image.dataset.requestedPixels;
    }
    const delay = RETRY_DELAYS_MS[state.failures - 1];
    if (delay === undefined || !isWanted(state)) return;
    if (state.retry) clearTimeout(state.retry);
    state.retry = setTimeout(() => {
      state.retry = null;
      ensure(state);
    }, delay);
  }

  return {
    isUnderWay,
    ensure,
    fail,
    prioritize,
    drain,
    cancel: (state: ThumbnailState) => {
      if (state.retry) clearTimeout(state.retry);
      state.retry = null;
      const { job } = state;
      if (!job) return;
      // Once start resumes it finds that the job is no longer the state's own, and only frees the
      // place.
      state.job = null;
      job.cancelled = true;
      job.cancel();
      // A job that never started was not sent, so there is nothing to cancel there.
      if (job.started) void api.cancelThumbnail?.(job.id).catch(() => {});
    },
    dispose: () => {
      isDisposed = true;
      if (frame !== null) dependencies.cancelFrame(frame);
      queue.length = 0;
    },
  };
}
