import type { AssetStore, LibraryContext } from '../database/asset-store.ts';
import { inOneCommit } from '../database/connection.ts';
import { agencyId } from '../helpers/agency-names.ts';
import type { UploadRecordOperations } from '../operations.ts';

/** What other parts of the program need of the upload records. */
export function createUploadRecords({ db, agencyNames }: LibraryContext, store: AssetStore): UploadRecordOperations {
  const allowRepeat = db.prepare<[assetId: string, agencyId: string]>(`
    UPDATE asset_agency_metadata SET allow_duplicate_upload = 1
    WHERE asset_id = ? AND agency_id = ? AND delivery_status IN ('Metadata', 'To upload', 'Ready to upload')`);
  const readRetained = db
    .prepare<[], string>(`
      SELECT DISTINCT source_path FROM upload_jobs JOIN assets ON assets.id = asset_id
      WHERE stage IN ('planned', 'waiting', 'uploading')`)
    .pluck();
  const resetStatuses = db.prepare(`
    UPDATE asset_agency_metadata SET delivery_status = 'In queue',
      upload_note = 'Transfer interrupted; safe resume will be attempted.'
    WHERE (asset_id, agency_id) IN (SELECT asset_id, agency_id FROM upload_jobs WHERE stage = 'uploading')`);
  const resetJobs = db.prepare(`
    UPDATE upload_jobs SET stage = 'waiting', failure_code = 'interrupted',
      error = 'Transfer interrupted when Ferlane closed; safe resume will be attempted.'
    WHERE stage = 'uploading'`);

  return {
    authorizeDuplicateUpload(sourcePath, agencyName) {
      if (typeof sourcePath !== 'string' || !agencyNames.includes(agencyName)) return false;
      const asset = store.behind(sourcePath);
      return asset !== undefined && allowRepeat.run(asset.id, agencyId(agencyName)).changes > 0;
    },

    getRetainedUploadSourcePaths: () => readRetained.all(),

    resetInterruptedUploadJobs: () =>
      inOneCommit(db, () => {
        resetStatuses.run();
        return resetJobs.run().changes;
      }),
  };
}
