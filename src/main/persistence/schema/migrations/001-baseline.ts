/*
 * Builds the first schema version in a way that serves an empty file and an unversioned library
 * alike. The CREATE statements make whole tables where none exist; because they leave an existing
 * table as it is, later steps add the columns it lacks. Two of those steps first note whether a
 * marker column is missing, as that is their sign of an older table and it is gone once the
 * columns are added. In a new library the tables come complete, so nothing is added and no row is
 * rewritten.
 */
import type { Connection } from '../../database/connection.ts';
import { addColumns, hasColumn } from '../columns.ts';

/** Creates what is missing, then completes the tables of libraries from before schema versions. */
export function baseline(db: Connection): void {
  // Tables go first because everything below needs them. For a missing table, hasColumn finds no
  // columns and returns false, and the ALTER TABLE that follows would fail.
  db.exec(TABLES);
  // Runs before the missing columns are added, so INDEXES may name only columns that older tables
  // have too. An index on batch_id, for instance, would fail here on a table still without it.
  db.exec(INDEXES);
  completeAgencyMetadata(db);
  completeUploadJobs(db);
  // Both columns allow NULL, which is what the existing rows then hold.
  addColumns(db, 'assets', { created_at: 'TEXT', technical_metadata_version: 'INTEGER' });
  // SQLite adds a NOT NULL column only with a default other than NULL. The 1 leaves agencies that
  // already have a row enabled.
  addColumns(db, 'agency_inclusion', { enabled: 'INTEGER NOT NULL DEFAULT 1' });
}

function completeAgencyMetadata(db: Connection): void {
  // Must be read before addColumns creates this very column. Asked afterwards, the answer would be
  // false for every library and the old times would stay.
  const heldNoticeTimes = !hasColumn(db, 'asset_agency_metadata', 'morvessa_uploaded_at');
  addColumns(db, 'asset_agency_metadata', {
    allow_duplicate_upload: 'INTEGER NOT NULL DEFAULT 0',
    online_at: 'TEXT',
    morvessa_uploaded_at: 'TEXT',
  });
  // Libraries of that age kept the time at which the program noticed a publication, not the publication's own.
  if (heldNoticeTimes) db.exec('UPDATE asset_agency_metadata SET online_at = NULL');
}

function completeUploadJobs(db: Connection): void {
  // A table just created from TABLES has the column, so this is true only for an older one, and
  // has to be settled before the call below.
  const predatesVideoHiveCsv = !hasColumn(db, 'upload_jobs', 'video_hive_csv_exported');
  // Each column is checked by itself, so a table that has some of them gets just the rest. The
  // definitions must match those in TABLES, or old and new libraries would differ.
  addColumns(db, 'upload_jobs', {
    failure_code: 'TEXT',
    retry_count: 'INTEGER NOT NULL DEFAULT 0',
    fingerprint: 'TEXT',
    remote_filename: 'TEXT',
    network_outage_since: 'TEXT',
    metadata_warning: 'TEXT',
    allow_duplicate_upload: 'INTEGER NOT NULL DEFAULT 0',
    batch_id: 'TEXT',
    video_hive_csv_exported: 'INTEGER NOT NULL DEFAULT 0',
    dreamstime_csv_exported: 'INTEGER NOT NULL DEFAULT 0',
  });
  // The new column gives every existing row 0, which would put finished videohive jobs into the
  // set still to be exported. A completed job therefore goes from 0 to 1, while a waiting one
  // keeps 0 and counts once it completes.
  if (predatesVideoHiveCsv) db.exec(`UPDATE upload_jobs SET video_hive_csv_exported = 1 WHERE stage = 'completed'`);
}

/**
 * A change here does not reach libraries already at this version, so a later column needs its own
 * migration, as credits has. The cascades work only with foreign_keys on, which initializeSchema
 * sets before migrating. AUTOINCREMENT keeps the id of a deleted upload job from being given out
 * again; agency_files relies on that, as its rows outlive the jobs and are unique by job_id and
 * part.
 */
const TABLES = `
  CREATE TABLE IF NOT EXISTS depositphotos_preview_cache (
    source_path TEXT PRIMARY KEY,
    preview_path TEXT NOT NULL,
    file_size INTEGER NOT NULL,
    modified_ms REAL NOT NULL,
    technical_json TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS assets (
    id TEXT PRIMARY KEY,
    source_path TEXT NOT NULL UNIQUE,
    original_filename TEXT NOT NULL,
    extension TEXT NOT NULL,
    media_kind TEXT NOT NULL CHECK (media_kind IN ('photo', 'video')),
    file_size_bytes INTEGER,
    modified_at TEXT,
    created_at TEXT,
    pixel_width INTEGER,
    pixel_height INTEGER,
    duration_seconds REAL,
    orientation TEXT,
    frame_rate REAL,
    video_codec TEXT,
    color_space TEXT,
    captured_at TEXT,
    capture_date_source TEXT,
    camera_model TEXT,
    latitude REAL,
    longitude REAL,
    raw_metadata_json TEXT,
    technical_metadata_version INTEGER,
    scanned_at TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS asset_metadata (
    asset_id TEXT PRIMARY KEY REFERENCES assets (id) ON DELETE CASCADE,
    title TEXT NOT NULL DEFAULT '',
    description TEXT NOT NULL DEFAULT '',
    location TEXT NOT NULL DEFAULT '',
    category TEXT NOT NULL DEFAULT '',
    category_2 TEXT NOT NULL DEFAULT '',
    ai_generated INTEGER NOT NULL DEFAULT 0,
    editorial INTEGER NOT NULL DEFAULT 0,
    releases TEXT NOT NULL DEFAULT '',
    price_usd REAL,
    shot_speed TEXT NOT NULL DEFAULT '',
    editorial_prefix TEXT NOT NULL DEFAULT '',
    metadata_ready INTEGER NOT NULL DEFAULT 0,
    extra_json TEXT NOT NULL DEFAULT '{}',
    updated_at TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS asset_keywords (
    asset_id TEXT NOT NULL REFERENCES assets (id) ON DELETE CASCADE,
    position INTEGER NOT NULL,
    keyword TEXT NOT NULL,
    PRIMARY KEY (asset_id, position)
  );
  CREATE TABLE IF NOT EXISTS asset_fingerprints (
    asset_id TEXT PRIMARY KEY REFERENCES assets (id) ON DELETE CASCADE,
    fingerprint TEXT NOT NULL,
    version INTEGER NOT NULL,
    file_size_bytes INTEGER NOT NULL,
    modified_at TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS asset_path_aliases (
    alias_path TEXT PRIMARY KEY,
    asset_id TEXT NOT NULL REFERENCES assets (id) ON DELETE CASCADE,
    file_size_bytes INTEGER NOT NULL,
    modified_at TEXT NOT NULL,
    fingerprint TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS asset_fingerprint_exclusions (
    path_a TEXT NOT NULL,
    path_b TEXT NOT NULL,
    fingerprint TEXT NOT NULL,
    created_at TEXT NOT NULL,
    PRIMARY KEY (path_a, path_b, fingerprint)
  );
  CREATE TABLE IF NOT EXISTS agencies (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL UNIQUE
  );
  CREATE TABLE IF NOT EXISTS asset_agency_metadata (
    asset_id TEXT NOT NULL REFERENCES assets (id) ON DELETE CASCADE,
    agency_id TEXT NOT NULL REFERENCES agencies (id),
    category_1 TEXT NOT NULL DEFAULT '',
    category_2 TEXT NOT NULL DEFAULT '',
    delivery_status TEXT NOT NULL DEFAULT 'Not submitted',
    last_uploaded_at TEXT,
    online_at TEXT,
    morvessa_uploaded_at TEXT,
    remote_filename TEXT,
    upload_note TEXT,
    allow_duplicate_upload INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (asset_id, agency_id)
  );
  CREATE TABLE IF NOT EXISTS agency_inclusion (
    agency_id TEXT PRIMARY KEY REFERENCES agencies (id),
    enabled INTEGER NOT NULL DEFAULT 1,
    include_photos INTEGER NOT NULL DEFAULT 1,
    include_videos INTEGER NOT NULL DEFAULT 1
  );
  CREATE TABLE IF NOT EXISTS upload_jobs (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    asset_id TEXT NOT NULL REFERENCES assets (id) ON DELETE CASCADE,
    agency_id TEXT NOT NULL REFERENCES agencies (id),
    stage TEXT NOT NULL CHECK (stage IN ('planned', 'waiting', 'uploading', 'completed', 'failed')),
    scheduled_at TEXT,
    batch_id TEXT,
    created_at TEXT NOT NULL,
    started_at TEXT,
    finished_at TEXT,
    bytes_sent INTEGER NOT NULL DEFAULT 0,
    error TEXT,
    failure_code TEXT,
    retry_count INTEGER NOT NULL DEFAULT 0,
    fingerprint TEXT,
    remote_filename TEXT,
    network_outage_since TEXT,
    metadata_warning TEXT,
    allow_duplicate_upload INTEGER NOT NULL DEFAULT 0,
    video_hive_csv_exported INTEGER NOT NULL DEFAULT 0,
    dreamstime_csv_exported INTEGER NOT NULL DEFAULT 0
  );
  CREATE TABLE IF NOT EXISTS folders (
    path TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    parent_path TEXT REFERENCES folders (path) ON DELETE SET NULL,
    available INTEGER,
    updated_at TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS asset_folders (
    asset_id TEXT NOT NULL REFERENCES assets (id) ON DELETE CASCADE,
    folder_path TEXT NOT NULL REFERENCES folders (path) ON DELETE CASCADE,
    PRIMARY KEY (asset_id, folder_path)
  );
  CREATE TABLE IF NOT EXISTS folder_collections (
    collection TEXT NOT NULL CHECK (collection IN ('added', 'favorite', 'working')),
    folder_path TEXT NOT NULL REFERENCES folders (path) ON DELETE CASCADE,
    position INTEGER NOT NULL,
    PRIMARY KEY (collection, folder_path)
  );
  CREATE TABLE IF NOT EXISTS app_preferences (
    key TEXT PRIMARY KEY,
    value_json TEXT NOT NULL,
    updated_at TEXT NOT NULL
  );
  CREATE TABLE IF NOT EXISTS ai_generation_history (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    generated_at TEXT NOT NULL,
    asset_name TEXT NOT NULL,
    asset_path TEXT NOT NULL DEFAULT '',
    media_type TEXT NOT NULL DEFAULT '',
    model TEXT NOT NULL,
    settings_json TEXT NOT NULL,
    output_json TEXT NOT NULL,
    input_tokens INTEGER NOT NULL DEFAULT 0,
    cached_input_tokens INTEGER NOT NULL DEFAULT 0,
    output_tokens INTEGER NOT NULL DEFAULT 0,
    total_tokens INTEGER NOT NULL DEFAULT 0,
    estimated_cost_usd REAL NOT NULL DEFAULT 0
  );
  CREATE TABLE IF NOT EXISTS upload_failure_history (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    failed_at TEXT NOT NULL,
    agency TEXT NOT NULL DEFAULT '',
    started_at TEXT,
    payload_json TEXT NOT NULL
  );
`;

/**
 * Column order matters: with stage fixed, the jobs come out by scheduled_at and then created_at
 * without a sort, those with a NULL schedule first. In the failure history, id settles the order
 * of equal times.
 */
const INDEXES = `
  CREATE INDEX IF NOT EXISTS idx_upload_failure_history_date ON upload_failure_history (failed_at DESC, id DESC);
  CREATE INDEX IF NOT EXISTS idx_assets_media_kind ON assets (media_kind);
  CREATE INDEX IF NOT EXISTS idx_asset_agency_status ON asset_agency_metadata (agency_id, delivery_status);
  CREATE INDEX IF NOT EXISTS idx_upload_jobs_stage_schedule ON upload_jobs (stage, scheduled_at, created_at);
  CREATE INDEX IF NOT EXISTS idx_ai_generation_history_date ON ai_generation_history (generated_at DESC);
`;
