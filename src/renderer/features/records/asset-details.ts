import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { type AssetKey, assetKey, pathKey } from '../../runtime/keys.ts';
import type { PageRecords } from './page-records.ts';

export interface AssetDetails {
  /** The asset's record with everything the library and the file know; rejects when it cannot be read. */
  load(path: string, known?: AssetRecord): Promise<AssetRecord>;
}

/** Reads missing details, once at a time for each file, into the record that the page holds. */
export function createAssetDetails(
  api: Pick<WorkspaceApi, 'inspectAsset'>,
  { take }: Pick<PageRecords, 'take'>,
): AssetDetails {
  const running = new Map<AssetKey, Promise<AssetRecord>>();

  async function read(path: string, _known: AssetRecord | undefined): Promise<AssetRecord> {
    const details = await api.inspectAsset(path);
    if (!details) throw new Error('The file could not be read.');
    return take(details);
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
