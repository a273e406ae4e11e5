import type { AssetMetadata, AssetRecord } from '../../../shared/records/asset.ts';
import type { MetadataChange } from '../metadata/types.ts';
import { changeBetween } from './metadata-changes.ts';

/**
 * While an asset's details are missing, features still set fields of its record. This finds out which,
 * by comparing it with what was shown.
 */
export function createPageChanges() {
  const shown = new WeakMap<AssetRecord, AssetMetadata>();

  return {
    noteShown(asset: AssetRecord): void {
      shown.set(asset, structuredClone(asset.metadata ?? {}));
    },
    /** Nothing for a record that was never shown: a scan may have brought it since. */
    of(asset: AssetRecord): MetadataChange | null {
      const earlier = shown.get(asset);
      return earlier ? changeBetween(earlier, asset.metadata) : null;
    },
  };
}
