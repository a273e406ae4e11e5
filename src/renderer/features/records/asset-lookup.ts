import type { AssetRecord } from '../../../shared/records/asset.ts';
import { type AssetKey, assetKey } from '../../runtime/keys.ts';
import type { WorkspaceState } from '../../state/workspace-state.ts';

/** The record that the page's list holds for a key now. */
export type FindAsset = (key: AssetKey) => AssetRecord | undefined;

/** Remembers places, so that thousands of look-ups in a long list stay cheap. */
export function createAssetLookup(state: Pick<WorkspaceState, 'assets'>): FindAsset {
  let places = new Map<AssetKey, number>();

  const at = (place: number | undefined, key: AssetKey) => {
    const asset = place === undefined ? undefined : state.assets.items[place];
    return asset && assetKey(asset) === key ? asset : undefined;
  };

  return (key) => {
    const known = at(places.get(key), key);
    if (known) return known;
    const asset = state.assets.items.find((item) => assetKey(item) === key);
    if (asset) places = new Map(state.assets.items.map((item, place) => [assetKey(item), place]));
    return asset;
  };
}
