import { type Connection, inOneCommit } from './connection.ts';

/** What the statements on upload jobs have in common. */

/** A job in one of these still holds its asset and agency. */
export const OPEN_STAGES = `('planned', 'waiting', 'uploading')`;

export const JOB_TABLES = `
  FROM upload_jobs job
  JOIN assets asset ON asset.id = job.asset_id
  JOIN agencies agency ON agency.id = job.agency_id
  LEFT JOIN agency_inclusion inclusion ON inclusion.agency_id = job.agency_id`;

/** The fields of an `UploadJob`. */
export const JOB_COLUMNS = `
  job.id, job.stage, scheduled_at AS scheduledAt, batch_id AS batchId, job.created_at AS createdAt,
  started_at AS startedAt, finished_at AS finishedAt, bytes_sent AS bytesSent, job.error,
  failure_code AS failureCode, retry_count AS retryCount, fingerprint, remote_filename AS remoteFilename,
  metadata_warning AS metadataWarning, network_outage_since AS networkOutageSince,
  allow_duplicate_upload AS allowDuplicateUpload, without_sound AS withoutSound, source_path AS sourcePath, original_filename AS filename,
  media_kind AS mediaKind, file_size_bytes AS fileSizeBytes, agency.name AS agency`;

/** An agency without a stored choice takes everything. */
export const AGENCY_ENABLED = 'COALESCE(inclusion.enabled, 1)';
export const MEDIA_INCLUDED =
  "COALESCE(CASE asset.media_kind WHEN 'video' THEN include_videos ELSE include_photos END, 1)";
export const IS_INCLUDED = `${AGENCY_ENABLED} AND ${MEDIA_INCLUDED}`;

/** Jobs that are not listed; the kind of their files is looked up only where it matters. */
export const IS_EXCLUDED = `
  job.agency_id IN (SELECT agency_id FROM agency_inclusion WHERE NOT (enabled AND include_photos AND include_videos))
  AND NOT EXISTS (
    SELECT 1 FROM agency_inclusion inclusion JOIN assets asset ON asset.id = job.asset_id
    WHERE inclusion.agency_id = job.agency_id AND ${IS_INCLUDED})`;

/** What was queued for now comes before what was planned. */
export const STAGE_ORDER = 'scheduled_at, job.created_at, job.id';

/** Running jobs first. */
export const QUEUE_ORDER = `
  CASE job.stage WHEN 'uploading' THEN 0 WHEN 'waiting' THEN 1 WHEN 'planned' THEN 2 ELSE 3 END, ${STAGE_ORDER}`;

/** As the index on these statuses has it. */
export const IS_MARKED_AS_QUEUED = `delivery_status COLLATE NOCASE IN ('in queue', 'queued', 'uploading')`;

/** `{ job }` is set for all jobs that `which` names, `{ asset }` for their assets at the agency, in one commit. */
export interface Transition {
  which: string;
  job: string;
  asset?: string;
}

/** Answers how many jobs there were. Values are bound by name. */
export function prepareTransition(db: Connection, { which, job, asset }: Transition) {
  const changeJobs = db.prepare(`UPDATE upload_jobs SET ${job} WHERE ${which}`);
  const changeAssets =
    asset &&
    db.prepare(`
      UPDATE asset_agency_metadata SET ${asset}
      WHERE (asset_id, agency_id) IN (SELECT asset_id, agency_id FROM upload_jobs WHERE ${which})`);
  return (values: Record<string, unknown> = {}): number =>
    inOneCommit(db, () => {
      // First: the jobs may not match any more once they have changed.
      if (changeAssets) changeAssets.run(values);
      return changeJobs.run(values).changes;
    });
}

/** Another job of the same asset and agency is open, or has delivered the file since this one failed. */
export const IS_SUPERSEDED = `EXISTS (
  SELECT 1 FROM upload_jobs other
  WHERE other.asset_id = job.asset_id AND other.agency_id = job.agency_id AND other.id <> job.id AND (
    other.stage IN ${OPEN_STAGES}
    OR (other.stage = 'completed' AND (other.id > job.id OR other.finished_at >= job.finished_at))))`;
