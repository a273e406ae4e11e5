import type { AssetRecord } from '../../../../shared/records/asset.ts';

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

/** What is known of the picture of one card. */
export interface ThumbnailState {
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

/** One file as it was written last. */
export const thumbnailKey = ({ path, size, modified }: AssetRecord) => `${path}:${size ?? ''}:${modified ?? ''}`;

export const newThumbnailState = (image: HTMLImageElement, asset: AssetRecord, card: HTMLElement): ThumbnailState => ({
  image,
  asset,
  card,
  key: thumbnailKey(asset),
  desired: 0,
  loaded: 0,
  failures: 0,
  job: null,
  retry: null,
  offscreen: false,
  askedForPlaceholder: image.hasAttribute('src'),
  bytes: 0,
});

export function dropPixels(state: ThumbnailState): void {
  const { image } = state;
  image.removeAttribute('src');
  delete image.dataset.loadedPixels;
  delete image.dataset.requestedPixels;
  Object.assign(state, { loaded: 0, askedForPlaceholder: false });
}
