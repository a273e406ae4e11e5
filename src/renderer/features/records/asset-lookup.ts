import type { AssetRecord } from '../../../shared/records/asset.ts';
import { type AssetIndex, type AssetKey, assetIndex, assetKey } from '../../runtime/keys.ts';
import type { WorkspaceState } from '../../state/workspace-state.ts';

/** The record that the page's list holds for a key now. */
export type FindAsset = (key: AssetKey) => AssetRecord | undefined;

export function createAssetLookup(state: Pick<WorkspaceState, 'assets'>): FindAsset {
  const placeOf = createAssetPlaces(state);
  return (key) => {
    const place = placeOf(key);
    return place === undefined ? undefined : state.assets.items[place];
  };
}

/**
 * Where the page's list holds the asset with a key. Places are remembered, so that thousands of look-ups in a long
 * list stay cheap, also while a scan adds to its end.
 */
export function createAssetPlaces({ assets }: Pick<WorkspaceState, 'assets'>) {
  let list: AssetRecord[] = [];
  let places = new Map<AssetKey, AssetIndex>();
  let known = 0;

  function follow(): void {
    const { items } = assets;
    if (items !== list || items.length < known) {
      list = items;
      places = new Map();
      known = 0;
    }
    for (; known < items.length; known += 1) places.set(assetKey(items[known] as AssetRecord), assetIndex(known));
  }

  return (key: AssetKey): AssetIndex | undefined => {
    follow();
    const place = places.get(key);
    const asset = place === undefined ? undefined : assets.items[place];
    if (!asset || assetKey(asset) === key) return place;
    // Somebody has put another asset there.
    known = Number.POSITIVE_INFINITY;
    follow();
    return places.get(key);
  };
}
