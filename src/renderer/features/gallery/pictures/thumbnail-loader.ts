import type { WorkspaceApi } from '../../../../shared/bridge/workspace.ts';
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { showImage } from './preview-images.ts';
import { compareRanks, rankThumbnail, type VerticalSpan } from './thumbnail-rank.ts';

interface ThumbnailLoaderOptions {
  api: Pick<WorkspaceApi, 'getThumbnail'> &
    Partial<Pick<WorkspaceApi, 'cancelThumbnail' | 'setThumbnailPriorityOrder' | 'getThumbnailPlaceholder'>>;
  /** The waiting jobs; the owner of the list may empty it. */
  queue: ThumbnailRequest[];
  getViewport(): VerticalSpan | null;
  getScrollTop?(): number;
  /** The size tier that fits an image where it stands now. */
  pixelsFor(image: HTMLImageElement, card: HTMLElement): number;
  /** Shows that there is no picture. */
  unavailable(image: HTMLImageElement, asset: AssetRecord): void;
  requestFrame?(run: () => void): number;
  cancelFrame?(frame: number): void;
  maxActive?: number;
  maxRetained?: number;
  maxRetainedBytes?: number;
}

/** One wish for a picture at one size. */
export interface ThumbnailRequest {
  state: ThumbnailState;
  pixels: number;
  id: string;
  cancelled: boolean;
  started: boolean;
  /** Ends the wait for the answer at once. */
  cancel(): void;
}

interface ThumbnailState {
  image: HTMLImageElement;
  asset: AssetRecord;
  card: HTMLElement;
  key: string;
  desired: number;
  /** The size tier on screen; 0 while nothing real is shown. */
  loaded: number;
  failures: number;
  job: ThumbnailRequest | null;
  retry: ReturnType<typeof setTimeout> | null;
  offscreen: boolean;
  askedForPlaceholder: boolean;
  /** Estimated size of the decoded picture while it is kept for scrolling back. */
  bytes: number;
}

export interface ThumbnailLoader {
  request(image: HTMLImageElement, asset: AssetRecord, card: HTMLElement): void;
  release(image: HTMLImageElement): void;
  prioritize(): void;
  drain(): void;
  decoded(image: HTMLImageElement): void;
  decodeFailed(image: HTMLImageElement): void;
  dispose(): void;
}

const MAX_FAILURES = 3;
const RETRY_DELAYS_MS = [400, 1200];
const BYTES_PER_PIXEL = 4;

/** Decides which pictures are asked for, at which size, in which order, and how many at once. */
export function createThumbnailLoader(options: ThumbnailLoaderOptions): ThumbnailLoader {
  const {
    api,
    queue,
    maxActive = 6,
    maxRetained = 64,
    maxRetainedBytes = 48 * 1024 * 1024,
    requestFrame = (run) => requestAnimationFrame(run),
    cancelFrame = (frame) => cancelAnimationFrame(frame),
  } = options;
  const states = new Map<HTMLImageElement, ThumbnailState>();
  /** Released pictures that still have their pixels, the oldest first. */
  const retained = new Set<ThumbnailState>();
  const idPrefix = `${Date.now()}-${Math.random().toString(36).slice(2)}`;
  let counter = 0;
  let active = 0;
  let frame: number | null = null;
  let scrollTop = 0;
  let isScrollingDown = true;
  let isDisposed = false;
  let sentOrder: string[] = [];

  const isValid = (state: ThumbnailState) => !isDisposed && state.image.isConnected && !state.offscreen;

  function request(image: HTMLImageElement, asset: AssetRecord, card: HTMLElement): void {
    if (isDisposed || !image.isConnected || !asset.path) return;
    prune();
    const state = stateFor(image, asset, card);
    if (state.offscreen) state.failures = 0;
    Object.assign(state, { offscreen: false, asset, card });
    retained.delete(state);
    state.desired = options.pixelsFor(image, card);
    if (state.job && !state.job.started) state.job.pixels = state.desired;
    ensureJob(state);
    showPlaceholder(state);
    prioritize();
  }

  function stateFor(image: HTMLImageElement, asset: AssetRecord, card: HTMLElement): ThumbnailState {
    const key = `${asset.path}:${asset.size ?? ''}:${asset.modified ?? ''}`;
    const known = states.get(image);
    if (known?.key === key) return known;
    if (known) {
      forget(known);
      // A file that was only written to (every saved title does that) shows its old picture until the new one is there.
      if (known.asset.path !== asset.path) dropPixels(known);
    }
    const state: ThumbnailState = {
      image,
      asset,
      card,
      key,
      desired: 0,
      loaded: 0,
      failures: 0,
      job: null,
      retry: null,
      offscreen: false,
      askedForPlaceholder: image.hasAttribute('src'),
      bytes: 0,
    };
    states.set(image, state);
    return state;
  }

  /** A job that never started and was thrown out of the queue with a new scan counts as none. */
  function hasJob({ job }: ThumbnailState): boolean {
    return job !== null && (job.started || queue.includes(job));
  }

  function ensureJob(state: ThumbnailState): void {
    if (!isValid(state) || hasJob(state) || state.retry || state.failures >= MAX_FAILURES) return;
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
    if (isDisposed || frame !== null) return;
    frame = requestFrame(() => {
      frame = null;
      drain();
    });
  }

  function drain(): void {
    if (isDisposed) return;
    noteScrolling();
    prune();
    const ranks = rankStates();
    reportOrder([...ranks.keys()]);
    const waiting = queue.filter((job) => !job.cancelled && isValid(job.state));
    const order = new Map([...ranks.keys()].map((state, position) => [state, position]));
    waiting.sort((a, b) => (order.get(a.state) ?? 0) - (order.get(b.state) ?? 0));
    const started = waiting.splice(0, Math.max(0, maxActive - active));
    queue.splice(0, queue.length, ...waiting);
    for (const job of started) void start(job);
  }

  function noteScrolling(): void {
    const now = options.getScrollTop?.() ?? 0;
    if (now !== scrollTop) isScrollingDown = now > scrollTop;
    scrollTop = now;
  }

  /** The pictures that are wanted now, the most urgent first. */
  function rankStates(): Map<ThumbnailState, [number, number]> {
    const viewport = options.getViewport();
    const ranked = [...states.values()]
      .filter(isValid)
      .map((state): [ThumbnailState, [number, number]] => [
        state,
        rankThumbnail(state.card.getBoundingClientRect(), viewport, isScrollingDown),
      ]);
    return new Map(ranked.sort(([, a], [, b]) => compareRanks(a, b)));
  }

  function reportOrder(wanted: ThumbnailState[]): void {
    const paths = [...new Set(wanted.map((state) => state.asset.path))];
    if (paths.length === sentOrder.length && paths.every((path, index) => path === sentOrder[index])) return;
    sentOrder = paths;
    void api.setThumbnailPriorityOrder?.(paths).catch(() => {});
  }

  async function start(job: ThumbnailRequest): Promise<void> {
    const { state } = job;
    job.started = true;
    active += 1;
    const cancelled = new Promise<null>((resolve) => {
      job.cancel = () => resolve(null);
    });
    const isCurrent = () => !job.cancelled && isValid(state) && state.job === job;
    try {
      const url = await Promise.race([cancelled, api.getThumbnail(state.asset.path, job.pixels, null, job.id)]);
      if (isCurrent()) accept(job, url);
    } catch {
      if (isCurrent()) fail(state);
    }
    active -= 1;
    if (state.job === job) {
      state.job = null;
      if (state.failures === 0) ensureJob(state);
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
    if (state.loaded > 0) {
      state.image.dataset.requestedPixels = String(state.loaded);
    } else {
      options.unavailable(state.image, state.asset);
      delete state.image.dataset.requestedPixels;
    }
    const delay = RETRY_DELAYS_MS[state.failures - 1];
    if (delay === undefined || !isValid(state)) return;
    if (state.retry) clearTimeout(state.retry);
    state.retry = setTimeout(() => {
      state.retry = null;
      ensureJob(state);
    }, delay);
  }

  function decoded(image: HTMLImageElement): void {
    const state = states.get(image);
    if (!state) return;
    state.failures = 0;
    ensureJob(state);
  }

  function decodeFailed(image: HTMLImageElement): void {
    const state = states.get(image);
    if (!state || state.offscreen) return;
    // Only the small picture inside the file was broken: the real one is still on its way.
    if (state.loaded === 0 && hasJob(state)) {
      image.removeAttribute('src');
      return;
    }
    state.loaded = 0;
    delete image.dataset.loadedPixels;
    fail(state);
  }

  function release(image: HTMLImageElement): void {
    const state = states.get(image);
    if (!state) return;
    state.offscreen = true;
    cancel(state);
    retained.delete(state);
    if (state.loaded > 0) {
      state.bytes = (image.naturalWidth * image.naturalHeight || state.loaded ** 2) * BYTES_PER_PIXEL;
      retained.add(state);
    } else {
      states.delete(image);
    }
    prune();
    prioritize();
  }

  function cancel(state: ThumbnailState): void {
    if (state.retry) clearTimeout(state.retry);
    state.retry = null;
    const { job } = state;
    if (!job) return;
    state.job = null;
    job.cancelled = true;
    job.cancel();
    if (job.started) void api.cancelThumbnail?.(job.id).catch(() => {});
  }

  function forget(state: ThumbnailState): void {
    cancel(state);
    retained.delete(state);
    states.delete(state.image);
  }

  function prune(): void {
    for (const state of states.values()) if (!state.image.isConnected) forget(state);
    let bytes = 0;
    for (const state of retained) bytes += state.bytes;
    for (const state of retained) {
      if (retained.size <= maxRetained && bytes <= maxRetainedBytes) return;
      bytes -= state.bytes;
      forget(state);
      dropPixels(state);
    }
  }

  /** Until its real picture arrives, a camera's JPEG shows the small one inside it. */
  function showPlaceholder(state: ThumbnailState): void {
    const isWanted = () => isValid(state) && state.loaded === 0 && !state.image.hidden;
    if (state.askedForPlaceholder || state.loaded > 0 || !/\.jpe?g$/i.test(state.asset.path)) return;
    state.askedForPlaceholder = true;
    void api
      .getThumbnailPlaceholder?.(state.asset.path)
      .then((url) => {
        if (url && isWanted() && states.get(state.image) === state) state.image.src = url;
      })
      .catch(() => {});
  }

  function dispose(): void {
    isDisposed = true;
    if (frame !== null) cancelFrame(frame);
    for (const state of states.values()) cancel(state);
    states.clear();
    retained.clear();
    queue.length = 0;
  }

  return { request, release, prioritize, drain, decoded, decodeFailed, dispose };
}

function dropPixels(state: ThumbnailState): void {
  const { image } = state;
  image.removeAttribute('src');
  delete image.dataset.loadedPixels;
  delete image.dataset.requestedPixels;
  Object.assign(state, { loaded: 0, askedForPlaceholder: false });
}
