import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { type AssetKey, assetKey, pathKey } from '../../runtime/keys.ts';
import type { FindAsset } from './asset-lookup.ts';
import type { UnsavedEdits } from './unsaved-edits.ts';

export interface AssetDetails {
  /** The asset's record with everything the library and the file know; rejects when it cannot be read. */
  load(path: string, known?: AssetRecord): Promise<AssetRecord>;
}

/** Reads missing details, once at a time for each file, into the record that the page holds. */
export function createAssetDetails(
  api: Pick<WorkspaceApi, 'inspectAsset'>,
  findAsset: FindAsset,
  edits: Pick<UnsavedEdits, 'layOver' | 'layOverAgain' | 'follow'>,
): AssetDetails {
  const running = new Map<AssetKey, Promise<AssetRecord>>();

  async function read(path: string, known: AssetRecord | undefined): Promise<AssetRecord> {
    const details = await api.inspectAsset(path);
    if (!details) throw new Error('The file could not be read.');
    const [asked, key] = [pathKey(path), assetKey(details)];
    // The file may have been renamed or moved meanwhile.
    if (key !== asked) edits.follow(asked, key);
    const asset = findAsset(key) ?? findAsset(asked) ?? known ?? details;
    if (asset.detailsLoaded === false) edits.layOverAgain(withDetails(asset, details));
    else edits.layOver(asset);
    return asset;
  }

  return {
    load(path, known) {
      const key = known ? assetKey(known) : pathKey(path);
      const reading = running.get(key) ?? read(path, known).finally(() => running.delete(key));
      running.set(key, reading);
      return reading;
    },
  };
}

/** In place: whoever is about to save this record must see its details. */
function withDetails(asset: AssetRecord, details: AssetRecord): AssetRecord {
  return Object.assign(asset, details, {
    metadata: { ...asset.metadata, ...details.metadata },
    technical: { ...asset.technical, ...details.technical },
    detailsLoaded: true,
  });
}
