import type { WorkspaceApi } from '../../../../shared/bridge/workspace.ts';
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { createThumbnailOrder } from './thumbnail-order.ts';
import type { VerticalSpan } from './thumbnail-rank.ts';
import { createThumbnailRequests } from './thumbnail-requests.ts';
import {
  dropPixels,
  newThumbnailState,
  type ThumbnailRequest,
  type ThumbnailState,
  thumbnailKey,
} from './thumbnail-state.ts';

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

export interface ThumbnailLoader {
  request(image: HTMLImageElement, asset: AssetRecord, card: HTMLElement): void;
  release(image: HTMLImageElement): void;
  prioritize(): void;
  drain(): void;
  decoded(image: HTMLImageElement): void;
  decodeFailed(image: HTMLImageElement): void;
  dispose(): void;
}

const BYTES_PER_PIXEL = 4;

/** Decides which pictures are asked for, at which size, in which order, and how many at once. */
export function createThumbnailLoader(options: ThumbnailLoaderOptions): ThumbnailLoader {
  const { api, maxRetained = 64, maxRetainedBytes = 48 * 1024 * 1024 } = options;
  const states = new Map<HTMLImageElement, ThumbnailState>();
  /** Released pictures that still have their pixels, the oldest first. */
  const retained = new Set<ThumbnailState>();
  let isDisposed = false;
  const isWanted = (state: ThumbnailState) => !isDisposed && state.image.isConnected && !state.offscreen;
  const order = createThumbnailOrder(options);
  const requests = createThumbnailRequests({
    maxActive: 6,
    requestFrame: (run) => requestAnimationFrame(run),
    cancelFrame: (frame) => cancelAnimationFrame(frame),
    ...options,
    isWanted,
    inOrder: () => {
      prune();
      return order([...states.values()].filter(isWanted));
    },
  });

  function stateFor(image: HTMLImageElement, asset: AssetRecord, card: HTMLElement): ThumbnailState {
    const known = states.get(image);
    if (known?.key === thumbnailKey(asset)) return known;
    if (known) {
      forget(known);
      // A file that was only written to (every saved title does that) shows its old picture until the new one is there.
      if (known.asset.path !== asset.path) dropPixels(known);
    }
    const state = newThumbnailState(image, asset, card);
    states.set(image, state);
    return state;
  }

  function forget(state: ThumbnailState): void {
    requests.cancel(state);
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
    const isMissing = () => isWanted(state) && state.loaded === 0 && !state.image.hidden;
    if (state.askedForPlaceholder || state.loaded > 0 || !/\.jpe?g$/i.test(state.asset.path)) return;
    state.askedForPlaceholder = true;
    void api
      .getThumbnailPlaceholder?.(state.asset.path)
      .then((url) => {
        if (url && isMissing() && states.get(state.image) === state) state.image.src = url;
      })
      .catch(() => {});
  }

  return {
    request: (image, asset, card) => {
      if (isDisposed || !image.isConnected || !asset.path) return;
      prune();
      const state = stateFor(image, asset, card);
      if (state.offscreen) state.failures = 0;
      Object.assign(state, { offscreen: false, asset, card });
      retained.delete(state);
      state.desired = options.pixelsFor(image, card);
      if (state.job && !state.job.started) state.job.pixels = state.desired;
      requests.ensure(state);
      showPlaceholder(state);
      requests.prioritize();
    },
    release: (image) => {
      const state = states.get(image);
      if (!state) return;
      state.offscreen = true;
      requests.cancel(state);
      retained.delete(state);
      if (state.loaded > 0) {
        state.bytes = (image.naturalWidth * image.naturalHeight || state.loaded ** 2) * BYTES_PER_PIXEL;
        retained.add(state);
      } else {
        states.delete(image);
      }
      prune();
      requests.prioritize();
    },
    prioritize: requests.prioritize,
    drain: requests.drain,
    decoded: (image) => {
      const state = states.get(image);
      if (!state) return;
      state.failures = 0;
      requests.ensure(state);
    },
    decodeFailed: (image) => {
      const state = states.get(image);
      if (!state || state.offscreen) return;
      // Only the small picture inside the file was broken: the real one is still on its way.
      if (state.loaded === 0 && requests.isUnderWay(state)) {
        image.removeAttribute('src');
        return;
      }
      state.loaded = 0;
      delete image.dataset.loadedPixels;
      requests.fail(state);
    },
    dispose: () => {
      isDisposed = true;
      for (const state of states.values()) requests.cancel(state);
      requests.dispose();
      states.clear();
      retained.clear();
    },
  };
}
