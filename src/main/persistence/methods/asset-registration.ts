import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { AssetReader } from '../database/asset-reader.ts';
import type { AssetStore, LibraryContext } from '../database/asset-store.ts';
import { inOneCommit } from '../database/connection.ts';
import type { PathAliases } from '../database/path-aliases.ts';
import { assetParams } from '../database/row-mappers.ts';
import type { AssetRow } from '../database/rows.ts';
import type { AssetRecordOperations } from '../operations.ts';

/** Takes in what a scan has read. Metadata that the library holds wins over what the file says. */
export function createAssetRegistration(
  { db, statements }: LibraryContext,
  store: AssetStore,
  aliases: PathAliases,
  reader: AssetReader,
): Pick<AssetRecordOperations, 'registerAssets' | 'refreshTechnicalMetadata'> {
  const forget = [
    'asset_metadata',
    'asset_keywords',
    'asset_agency_metadata',
    'asset_fingerprints',
    'asset_path_aliases',
  ].map((table) => db.prepare<[assetId: string]>(`DELETE FROM ${table} WHERE asset_id = ?`));
  // What the agencies have of it stays there: the new file may not take its place.
  const disown = db.prepare<[assetId: string]>(`
    UPDATE agency_files SET job_id = -job_id
    WHERE state = 'there' AND part <> 'table' AND job_id IN (SELECT id FROM upload_jobs WHERE asset_id = ?)`);

  /**
   * Drops what belonged to the file that lay here before. The stored fingerprint told the two apart; once it is gone,
   * this was done, and what was stored since belongs to the new file. Half a photo has none, and is known by its mark.
   */
  const forgetFormerFile = ({ id, is_cut }: AssetRow): boolean => {
    if (!is_cut && !statements.getFingerprint.get(id)) return false;
    for (const statement of [disown, ...forget]) statement.run(id);
    return true;
  };

  const register = (asset: AssetRecord): AssetRecord => {
    const existing = aliases.recordOf(asset);
    const original = existing ? undefined : aliases.originalOf(asset);
    const isReset = Boolean(asset.replaced && existing && forgetFormerFile(existing));
    const id = existing?.id ?? store.newId(asset.path);
    store.write({ ...assetParams(asset), id }, existing);
    store.addFirstMetadata(id, original ? reader.details(original).metadata : asset.metadata);
    const registered = { ...asset, ...reader.readAsset(asset.path) };
    if (!isReset) return registered;
    return { ...registered, delivery: { metadataReady: false, agencies: {}, agencyMetadata: {} } };
  };

  const registerAssets = (assets: AssetRecord[]): AssetRecord[] => inOneCommit(db, () => assets.map(register));

  return {
    registerAssets,

    refreshTechnicalMetadata(sourcePath, { size, modified }, technical, technicalMetadataVersion) {
      const record = store.at(sourcePath);
      if (!record) return null;
      const asset: AssetRecord = {
        id: record.id,
        path: sourcePath,
        name: record.original_filename,
        type: record.extension,
        isVideo: record.media_kind === 'video',
        url: '',
        created: record.created_at ?? '',
        // Those of the file as it was last read whole: the next scan has to see that it has changed.
        size: record.file_size_bytes ?? 0,
        modified: record.modified_at ?? '',
        technical,
        ...(technicalMetadataVersion !== undefined && { technicalMetadataVersion }),
      };
      return { ...asset, ...registerAssets([asset])[0], size, modified };
    },
  };
}
