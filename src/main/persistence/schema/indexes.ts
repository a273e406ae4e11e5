import type { Connection } from '../database/connection.ts';

/** Indexes that only make the library faster. They belong to no schema version, so older programs still open it. */
export function createIndexes(db: Connection): void {
  db.exec(`
    CREATE INDEX IF NOT EXISTS idx_assets_file_size ON assets (file_size_bytes);
    CREATE INDEX IF NOT EXISTS idx_asset_path_aliases_asset ON asset_path_aliases (asset_id);
    CREATE INDEX IF NOT EXISTS idx_ai_generation_history_credits ON ai_generation_history (credits);
    CREATE INDEX IF NOT EXISTS idx_ai_generation_history_path ON ai_generation_history (asset_path);
    CREATE INDEX IF NOT EXISTS idx_upload_jobs_asset_agency ON upload_jobs (asset_id, agency_id);
    CREATE INDEX IF NOT EXISTS idx_upload_jobs_fingerprint ON upload_jobs (fingerprint, agency_id);
    CREATE INDEX IF NOT EXISTS idx_upload_jobs_finished ON upload_jobs (stage, finished_at);
  `);
}
