import type { DeliveryStatus } from '../../../shared/records/asset.ts';
import type { UploadItem } from '../../../shared/records/upload.ts';
import type { AssetReader } from '../database/asset-reader.ts';
import type { LibraryContext } from '../database/asset-store.ts';
import { inOneCommit } from '../database/connection.ts';
import type { AssetRow } from '../database/rows.ts';
import { OPEN_STAGES } from '../database/upload-jobs.ts';
import type { InsightsOperations, InsightsReconciliationAsset } from '../operations.ts';

interface DeliveryRow {
  asset_id: string;
  agency_id: string;
  delivery_status: DeliveryStatus;
  online_at: string | null;
  media_kind: AssetRow['media_kind'];
}

type ListedRow = Pick<
  AssetRow,
  | 'source_path'
  | 'original_filename'
  | 'media_kind'
  | 'file_size_bytes'
  | 'pixel_width'
  | 'pixel_height'
  | 'duration_seconds'
  | 'frame_rate'
> & { statuses_json: string };

const PENDING = `lower(delivery_status) IN ('uploaded', 'in review', 'in queue', 'queued', 'uploading')`;

/** What the companion app can say of a file that it has seen at an agency. */
const REPORTED: ReadonlySet<string> = new Set(['Uploaded', 'In review', 'To correct', 'Online', 'Rejected']);
/** What follows for a file that is no longer there. */
const OPEN: ReadonlySet<string> = new Set(['To upload', 'Metadata', 'Not eligible']);

/** Matches the library with the statuses that the companion statistics app reports. */
export function createInsights({ db }: LibraryContext, reader: AssetReader): InsightsOperations {
  const isWanted = 'source_path IN (SELECT value FROM json_each(?))';
  const lists = {
    all: db.prepare<string[], ListedRow>(listing('true')),
    pending: db.prepare<string[], ListedRow>(listing(PENDING)),
    wanted: db.prepare<string[], ListedRow>(listing('true', isWanted)),
    wantedPending: db.prepare<string[], ListedRow>(listing(PENDING, isWanted)),
  };
  // Nothing is sorted by file name: all files are looked through once, whatever the number of names. The plus signs
  // keep SQLite from reading all completed jobs for each file.
  const namesakes = db.prepare<[paths: string], UploadItem>(`
    WITH own AS MATERIALIZED (
      SELECT id, source_path, lower(original_filename) AS name, media_kind, file_size_bytes FROM assets
      WHERE ${isWanted}
    ), named AS MATERIALIZED (
      SELECT id, lower(original_filename) AS name, media_kind, file_size_bytes FROM assets
      WHERE lower(original_filename) IN (SELECT name FROM own)
    )
    SELECT DISTINCT own.source_path AS sourcePath, agencies.name AS agency
    FROM own JOIN named ON named.name = own.name AND named.media_kind = own.media_kind
      AND named.file_size_bytes <> own.file_size_bytes
    CROSS JOIN upload_jobs AS sent ON sent.asset_id = named.id AND +sent.stage = 'completed'
    CROSS JOIN agencies ON agencies.id = sent.agency_id
    WHERE NOT EXISTS (
      SELECT 1 FROM upload_jobs WHERE asset_id = own.id AND agency_id = sent.agency_id AND +stage = 'completed')`);
  const findDelivery = db.prepare<[sourcePath: string, agencyName: string], DeliveryRow>(`
    SELECT asset_id, agency_id, delivery_status, online_at, media_kind
    FROM assets JOIN asset_agency_metadata ON asset_id = assets.id JOIN agencies ON agencies.id = agency_id
    WHERE source_path = ? AND agencies.name = ?`);
  const hasOpenJob = db.prepare<DeliveryRow>(
    `SELECT 1 FROM upload_jobs WHERE asset_id = @asset_id AND agency_id = @agency_id AND stage IN ${OPEN_STAGES}`,
  );
  const isExcluded = db.prepare<{ agency_id: string; media_kind: string }>(`
    SELECT 1 FROM agency_inclusion
    WHERE agency_id = @agency_id
      AND NOT (enabled AND CASE @media_kind WHEN 'video' THEN include_videos ELSE include_photos END)`);
  const reopen = db.prepare<DeliveryRow>(`
    UPDATE asset_agency_metadata SET delivery_status = 'To upload', online_at = NULL
    WHERE asset_id = @asset_id AND agency_id = @agency_id`);
  const update = db.prepare<Omit<DeliveryRow, 'media_kind'> & { submitted_at: string | null }>(`
    UPDATE asset_agency_metadata SET delivery_status = @delivery_status,
      online_at = COALESCE(@online_at, online_at), morvessa_uploaded_at = COALESCE(@submitted_at, morvessa_uploaded_at)
    WHERE asset_id = @asset_id AND agency_id = @agency_id`);
  const insert = db.prepare<Record<'path' | 'agency' | 'status' | 'online_at' | 'submitted_at', string | null>>(`
    INSERT INTO asset_agency_metadata (asset_id, agency_id, delivery_status, online_at, morvessa_uploaded_at)
    SELECT assets.id, agencies.id, @status, @online_at, @submitted_at FROM assets, agencies
    WHERE source_path = @path AND agencies.name = @agency
    ON CONFLICT DO NOTHING`);
  const promote = db.prepare<[onlineAt: string | null, submittedAt: string | null, path: string, agency: string]>(`
    UPDATE asset_agency_metadata SET delivery_status = 'Online', online_at = COALESCE(?, online_at),
      morvessa_uploaded_at = COALESCE(?, morvessa_uploaded_at)
    WHERE asset_id = (SELECT id FROM assets WHERE source_path = ?)
      AND agency_id = (SELECT id FROM agencies WHERE name = ?) AND ${PENDING}`);

  /** The status of a file that the agency no longer has. */
  const statusOfGone = (sourcePath: string, agencyName: string, delivery: DeliveryRow): DeliveryStatus => {
    reopen.run(delivery);
    if (isExcluded.get(delivery)) return 'Not eligible';
    const shown = reader.readAsset(sourcePath)?.delivery?.agencies?.[agencyName];
    return shown && OPEN.has(shown) ? shown : 'To upload';
  };

  const addAgencyStatusFromInsights: InsightsOperations['addAgencyStatusFromInsights'] = (
    path,
    agency,
    status,
    onlineAt = null,
    submittedAt = null,
  ) => {
    if (!REPORTED.has(status)) return null;
    const online_at = status === 'Online' ? onlineAt : null;
    const { changes } = insert.run({ path, agency, status, online_at, submitted_at: submittedAt });
    return changes > 0 ? (status as DeliveryStatus) : null;
  };

  return {
    getAssetsForInsightsReconciliation({ allStatuses = false, paths } = {}) {
      const rows = paths
        ? lists[allStatuses ? 'wanted' : 'wantedPending'].all(JSON.stringify(paths))
        : lists[allStatuses ? 'all' : 'pending'].all();
      return rows.map(listedAsset).filter(({ agencies }) => allStatuses || agencies.length > 0);
    },

    getSentNamesakes: (paths) => namesakes.all(JSON.stringify(paths)),

    syncAgencyStatusFromInsights: (path, agency, reported, onlineAt = null, submittedAt = null) =>
      inOneCommit(db, () => {
        const delivery = findDelivery.get(path, agency);
        if (!delivery) return addAgencyStatusFromInsights(path, agency, reported, onlineAt, submittedAt);
        // The queue knows better: what is reported is about an earlier upload.
        if (hasOpenJob.get(delivery)) return null;
        const isGone = reported === 'Gone';
        if (isGone && delivery.delivery_status === 'Online') return null;
        const status = isGone ? statusOfGone(path, agency, delivery) : reported;
        if (!REPORTED.has(status) && !OPEN.has(status)) return null;
        update.run({
          ...delivery,
          delivery_status: status as DeliveryStatus,
          online_at: status === 'Online' ? onlineAt : null,
          submitted_at: submittedAt,
        });
        const clearedOnlineTime = isGone && delivery.online_at !== null;
        return status === delivery.delivery_status && !clearedOnlineTime ? null : (status as DeliveryStatus);
      }),

    addAgencyStatusFromInsights,

    promotePendingAgencyStatus: (path, agency, onlineAt = null, submittedAt = null) =>
      promote.run(onlineAt, submittedAt, path, agency).changes > 0,
  };
}

/** One row per asset: a row for each of its agencies would take several times as long. */
function listing(condition: string, isListed = 'true'): string {
  return `
    SELECT source_path, original_filename, media_kind, file_size_bytes, pixel_width, pixel_height, duration_seconds,
      frame_rate, (
        SELECT json_group_object(name, delivery_status)
        FROM asset_agency_metadata JOIN agencies ON agencies.id = agency_id
        WHERE asset_id = assets.id AND ${condition}
      ) AS statuses_json
    FROM assets WHERE ${isListed} ORDER BY source_path COLLATE NOCASE`;
}

function listedAsset(row: ListedRow): InsightsReconciliationAsset {
  const statuses: Record<string, DeliveryStatus> = JSON.parse(row.statuses_json);
  return {
    path: row.source_path,
    name: row.original_filename,
    isVideo: row.media_kind === 'video',
    fileSize: row.file_size_bytes ?? 0,
    width: row.pixel_width ?? 0,
    height: row.pixel_height ?? 0,
    duration: row.duration_seconds ?? 0,
    fps: row.frame_rate ?? 0,
    agencies: Object.entries(statuses).map(([name, status]) => ({ name, status })),
  };
}
