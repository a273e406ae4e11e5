import type { AssetMetadata, AssetRecord } from '../../../shared/records/asset.ts';
import { assetKey } from '../../runtime/keys.ts';
import type { WorkspaceState } from '../../state/workspace-state.ts';

/**
 * One asset as the page holds it, brought up to date by what a scan read. With `isChanged` (saved or
 * updated since the scan began) the page's metadata and delivery are the newer ones.
 */
export function mergeScannedAsset(current: AssetRecord, scanned: AssetRecord, isChanged = false): AssetRecord {
  const keepsPage = isChanged && !scanned.replaced;
  const merged: AssetRecord = {
    ...current,
    ...scanned,
    metadata: keepsPage ? changedMetadata(current, scanned) : scannedMetadata(current, scanned),
    technical: { ...current.technical, ...scanned.technical },
    delivery: (keepsPage && current.delivery) || scanned.delivery || (!scanned.replaced && current.delivery) || none(),
  };
  if (!scanned.replaced) delete merged.replaced;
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

function scannedMetadata(current: AssetRecord, scanned: AssetRecord): AssetMetadata {
  return scanned.replaced ? { ...scanned.metadata } : { ...current.metadata, ...scanned.metadata };
}

/** While the page has only part of an asset's details, the scan still supplies the missing fields. */
function changedMetadata(current: AssetRecord, scanned: AssetRecord): AssetMetadata {
  return current.detailsLoaded ? { ...current.metadata } : { ...scanned.metadata, ...current.metadata };
}

function none() {
  return { metadataReady: false, agencies: {}, agencyMetadata: {} };
}
