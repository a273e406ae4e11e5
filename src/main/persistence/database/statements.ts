import { historicalStatuses } from '../helpers/agency-names.ts';
import type { Connection } from './connection.ts';
import type {
  AgencyColumns,
  AgencyRow,
  AliasRow,
  AssetColumns,
  AssetRow,
  FingerprintRow,
  MetadataRow,
} from './rows.ts';

export type Statements = ReturnType<typeof prepareStatements>;

/** The statements behind every asset read and write, compiled once per connection. */
export function prepareStatements(db: Connection) {
  return {
    getAsset: db.prepare<[sourcePath: string], AssetRow>('SELECT * FROM assets WHERE source_path = ?'),
    getAssetById: db.prepare<[id: string], AssetRow>('SELECT * FROM assets WHERE id = ?'),
    getAlias: db.prepare<[aliasPath: string], AliasRow & Pick<AssetRow, 'source_path' | 'original_filename'>>(`
      SELECT alias.*, assets.source_path, assets.original_filename
      FROM asset_path_aliases alias JOIN assets ON assets.id = alias.asset_id
      WHERE alias_path = ?`),
    getFingerprint: db.prepare<[assetId: string], FingerprintRow>(
      'SELECT * FROM asset_fingerprints WHERE asset_id = ?',
    ),
    upsertFingerprint: db.prepare<Record<keyof FingerprintRow, string | number | null>>(`
      INSERT INTO asset_fingerprints (asset_id, fingerprint, version, file_size_bytes, modified_at)
      VALUES (@asset_id, @fingerprint, @version, @file_size_bytes, @modified_at)
      ON CONFLICT DO UPDATE SET fingerprint = excluded.fingerprint, version = excluded.version,
        file_size_bytes = excluded.file_size_bytes, modified_at = excluded.modified_at`),
    getMetadata: db.prepare<[assetId: string], MetadataRow>('SELECT * FROM asset_metadata WHERE asset_id = ?'),
    getKeywords: db
      .prepare<[assetId: string], string>('SELECT keyword FROM asset_keywords WHERE asset_id = ? ORDER BY position')
      .pluck(),
    getAgencies: db.prepare<[assetId: string], AgencyRow>(`
      SELECT name, agency_id, category_1, category_2, delivery_status, last_uploaded_at, online_at,
        morvessa_uploaded_at, remote_filename, upload_note
      FROM asset_agency_metadata JOIN agencies ON agencies.id = agency_id
      WHERE asset_id = ?`),
    insertAsset: db.prepare<AssetColumns & { scanned_at: string }>(INSERT_ASSET),
    insertMetadata: db.prepare<MetadataRow>(`${INSERT_METADATA} ON CONFLICT DO NOTHING`),
    upsertMetadata: db.prepare<MetadataRow>(
      `${INSERT_METADATA} ON CONFLICT DO UPDATE SET ${replaced(METADATA_COLUMNS.slice(1))}`,
    ),
    deleteKeywords: db.prepare<[assetId: string]>('DELETE FROM asset_keywords WHERE asset_id = ?'),
    insertKeyword: db.prepare<[assetId: string, position: number, keyword: string]>(
      'INSERT INTO asset_keywords (asset_id, position, keyword) VALUES (?, ?, ?)',
    ),
    insertAssetFolder: db.prepare<[assetId: string, folderPath: string]>(
      'INSERT INTO asset_folders (asset_id, folder_path) VALUES (?, ?) ON CONFLICT DO NOTHING',
    ),
    getAgencyName: db.prepare<[agencyId: string], string>('SELECT name FROM agencies WHERE id = ?').pluck(),
    holdBack: db.prepare<[assetId: string, agencyId: string]>(HOLD_BACK),
    upsertAgency: db.prepare<AgencyColumns>(UPSERT_AGENCY),
    setAgency: db.prepare<AgencyColumns>(SET_AGENCY),
  };
}

const ASSET_COLUMNS: readonly (keyof AssetColumns | 'scanned_at')[] = [
  'id',
  'source_path',
  'original_filename',
  'extension',
  'media_kind',
  'file_size_bytes',
  'modified_at',
  'created_at',
  'pixel_width',
  'pixel_height',
  'duration_seconds',
  'orientation',
  'frame_rate',
  'video_codec',
  'color_space',
  'captured_at',
  'capture_date_source',
  'camera_model',
  'latitude',
  'longitude',
  'raw_metadata_json',
  'technical_metadata_version',
  'scanned_at',
  'has_audio',
  'audio_silent',
  'is_damaged',
  'is_cut',
];

const METADATA_COLUMNS: readonly (keyof MetadataRow)[] = [
  'asset_id',
  'title',
  'description',
  'location',
  'category',
  'category_2',
  'ai_generated',
  'editorial',
  'releases',
  'price_usd',
  'shot_speed',
  'editorial_prefix',
  'metadata_ready',
  'extra_json',
  'updated_at',
];

/** What a write does not know stays, some of it only while the file is the same. */
export const KEPT_ASSET_COLUMNS: Partial<Record<string, string>> = {
  created_at: 'COALESCE(excluded.created_at, created_at)',
  raw_metadata_json: 'COALESCE(excluded.raw_metadata_json, raw_metadata_json)',
  has_audio: 'COALESCE(excluded.has_audio, has_audio)',
  audio_silent: keptForSameFile('audio_silent'),
  is_damaged: keptForSameFile('is_damaged'),
  is_cut: keptForSameFile('is_cut'),
};

function keptForSameFile(column: string): string {
  return `COALESCE(excluded.${column}, CASE
    WHEN file_size_bytes IS excluded.file_size_bytes AND modified_at IS excluded.modified_at THEN ${column} END)`;
}

const INSERT_ASSET = `
  INSERT INTO assets (${ASSET_COLUMNS.join(', ')}) VALUES (${named(ASSET_COLUMNS)})
  ON CONFLICT (id) DO UPDATE SET ${replaced(ASSET_COLUMNS.slice(1), KEPT_ASSET_COLUMNS)}`;

const INSERT_METADATA = `
  INSERT INTO asset_metadata (${METADATA_COLUMNS.join(', ')}) VALUES (${named(METADATA_COLUMNS)})`;

const AGENCY_COLUMNS: readonly (keyof AgencyColumns)[] = [
  'asset_id',
  'agency_id',
  'category_1',
  'category_2',
  'delivery_status',
  'last_uploaded_at',
  'online_at',
  'morvessa_uploaded_at',
  'remote_filename',
  'upload_note',
];

const INSERT_AGENCY = `INSERT INTO asset_agency_metadata (${AGENCY_COLUMNS}) VALUES (${named(AGENCY_COLUMNS)})`;

const SET_AGENCY = `${INSERT_AGENCY} ON CONFLICT DO UPDATE SET ${replaced(AGENCY_COLUMNS.slice(2))}`;

const UPSERT_AGENCY = `
  ${INSERT_AGENCY}
  ON CONFLICT DO UPDATE SET
    ${replaced(['category_1', 'category_2', 'delivery_status', 'last_uploaded_at', 'remote_filename', 'upload_note'])},
    online_at = COALESCE(excluded.online_at, online_at),
    morvessa_uploaded_at = COALESCE(excluded.morvessa_uploaded_at, morvessa_uploaded_at)`;

/** Stores "Metadata" unless something has happened to the upload already. */
const HOLD_BACK = `
  INSERT INTO asset_agency_metadata (asset_id, agency_id, delivery_status) VALUES (?, ?, 'Metadata')
  ON CONFLICT DO UPDATE SET delivery_status = 'Metadata'
  WHERE delivery_status NOT IN (${[...historicalStatuses].map((status) => `'${status}'`).join(', ')})`;

function named(columns: readonly string[]): string {
  return columns.map((column) => `@${column}`).join(', ');
}

function replaced(columns: readonly string[], exceptions: Partial<Record<string, string>> = {}): string {
  return columns.map((column) => `${column} = ${exceptions[column] ?? `excluded.${column}`}`).join(', ');
}
