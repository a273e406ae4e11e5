import type { AssetMetadata, AssetRecord, DeliveryState } from '../../../shared/records/asset.ts';
import { sameValue } from '../../../shared/rules/field-values.ts';
import type { MetadataChange } from '../metadata/types.ts';
import { changeBetween } from './metadata-changes.ts';

type Agencies = NonNullable<DeliveryState['agencies']>;

interface PageChanges {
  metadata: MetadataChange | null;
  agencies: Agencies | null;
}

/**
 * While an asset's details are missing, features still set fields of its record. This finds out which,
 * by comparing it with what was shown.
 */
export function createPageChanges() {
  const shown = new WeakMap<AssetRecord, { metadata: AssetMetadata; agencies: Agencies }>();

  return {
    noteShown(asset: AssetRecord): void {
      const { metadata = {}, delivery } = asset;
      shown.set(asset, structuredClone({ metadata, agencies: delivery?.agencies ?? {} }));
    },
    /** Nothing for a record that was never shown: a scan may have brought it since. */
    of(asset: AssetRecord): PageChanges {
      const earlier = shown.get(asset);
      if (!earlier) return { metadata: null, agencies: null };
      const changed = Object.entries(asset.delivery?.agencies ?? {}).filter(
        ([agency, status]) => !sameValue(earlier.agencies[agency], status),
      );
      return {
        metadata: changeBetween(earlier.metadata, asset.metadata),
        agencies: changed.length > 0 ? Object.fromEntries(changed) : null,
      };
    },
  };
}
