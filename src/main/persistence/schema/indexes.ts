/*
 * Runs one batch of CREATE INDEX statements that can be repeated at will, since an index whose
 * name exists is passed over. The tables and columns they name must be there first, so the call
 * belongs after the migrations.
 */
import type { Connection } from '../database/connection.ts';
import { IS_MARKED_AS_QUEUED } from '../database/upload-jobs.ts';

/** Indexes that only make the library faster. They belong to no schema version, so older programs still open it. */
export function createIndexes(db: Connection): void {
  // IF NOT EXISTS compares names only, so a changed column list or WHERE needs a new name or a
  // drop first. SQLite uses a partial index only when the query's own conditions imply the index's
  // WHERE.
  db.exec(`
    CREATE INDEX IF NOT EXISTS idx_assets_file_size ON assets (file_size_bytes);
    CREATE INDEX IF NOT EXISTS idx_assets_path_time ON assets (source_path, modified_at);
    CREATE INDEX IF NOT EXISTS idx_asset_path_aliases_asset ON asset_path_aliases (asset_id);
    CREATE INDEX IF NOT EXISTS idx_asset_fingerprints_fingerprint ON asset_fingerprints (fingerprint);
    CREATE INDEX IF NOT EXISTS idx_ai_generation_history_path ON ai_generation_history (asset_path);
    CREATE INDEX IF NOT EXISTS idx_upload_jobs_asset_agency ON upload_jobs (asset_id, agency_id);
    CREATE INDEX IF NOT EXISTS idx_upload_jobs_fingerprint ON upload_jobs (fingerprint, agency_id);
    CREATE INDEX IF NOT EXISTS idx_upload_jobs_history ON upload_jobs (stage, finished_at, agency_id);
    CREATE INDEX IF NOT EXISTS idx_upload_jobs_agency_stage ON upload_jobs (agency_id, stage);
    CREATE INDEX IF NOT EXISTS idx_upload_jobs_video_hive_csv ON upload_jobs (id)
      WHERE agency_id = 'videohive' AND stage = 'completed' AND video_hive_csv_exported = 0;
    CREATE INDEX IF NOT EXISTS idx_upload_jobs_dreamstime_csv ON upload_jobs (id)
      WHERE agency_id = 'dreamstime' AND stage = 'completed' AND dreamstime_csv_exported = 0;
    CREATE INDEX IF NOT EXISTS idx_asset_agency_queued ON asset_agency_metadata (asset_id, agency_id)
      WHERE ${IS_MARKED_AS_QUEUED};
  `);
}
