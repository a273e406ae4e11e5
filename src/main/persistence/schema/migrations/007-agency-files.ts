import type { Connection } from '../../database/connection.ts';

/**
 * What lies at the agencies, and under which names. The rows outlive their jobs, as the files do. The newest one of a
 * name stands for the file that lies there. Of uploads from before, the folder is not known.
 */
export function agencyFiles(db: Connection): void {
  db.exec(`
    CREATE TABLE agency_files (
      number INTEGER PRIMARY KEY,
      job_id INTEGER NOT NULL,
      part TEXT NOT NULL CHECK (part IN ('file', 'picture', 'table')),
      agency_id TEXT NOT NULL REFERENCES agencies (id),
      folder TEXT,
      name TEXT NOT NULL,
      is_direct INTEGER NOT NULL DEFAULT 0,
      size INTEGER NOT NULL,
      fingerprint TEXT NOT NULL,
      state TEXT NOT NULL CHECK (state IN ('sending', 'naming', 'alone', 'removing', 'there')),
      UNIQUE (job_id, part)
    );
    CREATE INDEX idx_agency_files_name ON agency_files (agency_id, name COLLATE NOCASE);
    CREATE INDEX idx_agency_files_unfinished ON agency_files (state) WHERE state <> 'there';

    INSERT INTO agency_files (job_id, part, agency_id, name, is_direct, size, fingerprint, state)
    SELECT job.id, 'file', agency_id, remote_filename,
      agency_id IN ('pond5', 'dreamstime', 'depositphotos') OR (agency_id = '123rf' AND media_kind = 'video'),
      CASE stage WHEN 'completed' THEN bytes_sent ELSE COALESCE(file_size_bytes, bytes_sent) END,
      COALESCE(fingerprint, ''),
      CASE WHEN stage = 'completed' THEN 'there' WHEN bytes_sent = file_size_bytes THEN 'naming' ELSE 'sending' END
    FROM upload_jobs job JOIN assets ON assets.id = asset_id
    WHERE remote_filename IS NOT NULL AND (stage = 'completed' OR bytes_sent > 0)
    ORDER BY finished_at IS NULL, finished_at, job.id`);
}
