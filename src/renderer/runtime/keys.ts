import type { AssetRecord } from '../../shared/records/asset.ts';

declare const brand: unique symbol;

/** An asset's place in `state.assets.items`. Void as soon as the list changes. */
export type AssetIndex = number & { [brand]: 'AssetIndex' };
/** What names an asset over all lists, windows and renders: its path, else its id, else its name. */
export type AssetKey = string & { [brand]: 'AssetKey' };

export const assetIndex = (index: number): AssetIndex => index as AssetIndex;
export const assetKey = (asset: Pick<AssetRecord, 'path' | 'id' | 'name'>): AssetKey =>
  (asset.path || asset.id || asset.name) as AssetKey;
/** A path that another window or the main process sent, as a key. */
export const pathKey = (path: string): AssetKey => path as AssetKey;
