import type { AssetMetadata, AssetRecord, DeliveryState } from '../../../shared/records/asset.ts';
import { assetKey } from '../../runtime/keys.ts';
import type { WorkspaceState } from '../../state/workspace-state.ts';

/**
 * One asset as the page holds it, brought up to date by what a scan read. With `isChanged` (saved or
 * updated since the scan began) the page's metadata and delivery are the newer ones.
 */
export function mergeScannedAsset(current: AssetRecord, scanned: AssetRecord, isChanged = false): AssetRecord {
  const merged = { ...current, ...scanned };
  if (!scanned.replaced) delete merged.replaced;
  // A scan finds only what is there, perhaps again.
  if (!scanned.unavailable) delete merged.unavailable;
  if (isChanged) {
    merged.metadata = changedMetadata(current, scanned);
    merged.delivery = current.delivery ?? scanned.delivery ?? noDelivery();
  } else if (scanned.replaced) {
    // Another file stands here: nothing of the old one holds any more.
    merged.metadata = { ...scanned.metadata };
    merged.delivery = scanned.delivery ?? noDelivery();
    merged.technical = { ...scanned.technical };
    return merged;
  } else {
    merged.metadata = { ...current.metadata, ...scanned.metadata };
    merged.delivery = scanned.delivery ?? current.delivery ?? noDelivery();
  }
  merged.technical = { ...current.technical, ...scanned.technical };
  return merged;
}

/** The list that a finished scan answered, without losing what changed in the page while it ran. */
export function mergeScanResult(state: WorkspaceState, scanned: AssetRecord[]): AssetRecord[] {
  const { changedPaths } = state.scan;
  if (changedPaths.size === 0) return scanned;
  const current = new Map(state.assets.items.map((asset) => [assetKey(asset), asset]));
  return scanned.map((asset) => {
    const known = changedPaths.has(asset.path) ? current.get(assetKey(asset)) : undefined;
    return known ? mergeScannedAsset(known, asset, true) : asset;
  });
}

/** While the page has only part of an asset's details, the scan still supplies the missing fields. */
function changedMetadata(current: AssetRecord, scanned: AssetRecord): AssetMetadata {
  return current.detailsLoaded ? { ...current.metadata } : { ...scanned.metadata, ...current.metadata };
}

function noDelivery(): DeliveryState {
  return { metadataReady: false, agencies: {}, agencyMetadata: {} };
}
