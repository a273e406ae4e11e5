import type { AssetRecord } from '../../../shared/records/asset.ts';
import { type AssetIndex, type AssetKey, assetIndex, assetKey, pathKey } from '../../runtime/keys.ts';

/** Where these assets stand in the list; those that are not in it are left out. */
export function placesOf(items: readonly AssetRecord[], paths: readonly string[]): Map<AssetKey, AssetIndex> {
  const wanted = new Set(paths.map(pathKey));
  const found = new Map<AssetKey, AssetIndex>();
  for (const [place, asset] of items.entries()) {
    const key = assetKey(asset);
    if (wanted.has(key) && !found.has(key)) found.set(key, assetIndex(place));
  }
  return found;
}
