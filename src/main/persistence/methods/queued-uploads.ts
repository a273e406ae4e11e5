import type { Connection } from '../database/connection.ts';
import { AGENCY_ENABLED, STAGE_ORDER } from '../database/upload-jobs.ts';
import type { QueuedUpload, UploadRecordOperations } from '../operations.ts';
import type { UploadChanges } from './upload-changes.ts';

/**
 * The queue looks every second, and whenever an upload has ended: thousands of waiting jobs are read once, and after that
 * only those that have changed.
 */
export function createQueuedUploads(
  db: Connection,
  changes: UploadChanges,
): UploadRecordOperations['getQueuedUploads'] {
  const readAgencies = db.prepare<[], AgencyChoice>(`
    SELECT id, name, ${AGENCY_ENABLED} AS enabled, COALESCE(include_photos, 1) AS photo, COALESCE(include_videos, 1) AS video
    FROM agencies LEFT JOIN agency_inclusion inclusion ON agency_id = id`);
  // Thousands of rows: read bare, and in the order of their index, they take a fifth of the time.
  const readStage = db.prepare<[stage: string], QueuedRow>(`${JOBS} WHERE stage = ? ORDER BY ${STAGE_ORDER}`).raw();
  const readJob = db.prepare<[id: number], QueuedRow>(`${JOBS} WHERE job.id = ? AND stage IN ${LISTED}`).raw();

  const createReader = (agencies: readonly AgencyChoice[]) => {
    const choices = new Map(agencies.map((agency) => [agency.id, agency]));
    return (row: QueuedRow): QueuedUpload[] => {
      const [
        id,
        stage,
        failureCode,
        retryCount,
        finishedAt,
        withoutSound,
        agencyId,
        sourcePath,
        mediaKind,
        fileSizeBytes,
      ] = row;
      const agency = choices.get(agencyId);
      if (!agency?.enabled || !agency[mediaKind]) return [];
      const file = { sourcePath, mediaKind, fileSizeBytes, agency: agency.name };
      return [{ id, stage, failureCode, retryCount, finishedAt, withoutSound, ...file }];
    };
  };

  let jobs: readonly QueuedUpload[] = [];
  let seen = -1;
  return () => {
    const latest = changes.latest();
    if (latest === seen) return jobs;
    const changed = changes.after(seen);
    const toJobs = createReader(readAgencies.all());
    const readChanged = (ids: number[]) => new Map(ids.map((id) => [id, readJob.all(id).flatMap(toJobs)[0]]));
    jobs =
      (changed && changed.length < MANY && replaceChanged(jobs, readChanged(changed))) ||
      STAGES.flatMap((stage) => readStage.all(stage).flatMap(toJobs));
    seen = latest;
    return jobs;
  };
}

/** Null when a job has joined the waiting ones: it has its place in their order. */
function replaceChanged(
  jobs: readonly QueuedUpload[],
  changed: Map<number, QueuedUpload | undefined>,
): QueuedUpload[] | null {
  const kept: QueuedUpload[] = [];
  for (const job of jobs) {
    const now = changed.has(job.id) ? changed.get(job.id) : job;
    changed.delete(job.id);
    if (now?.stage === 'waiting' && job.stage !== 'waiting') return null;
    if (now) kept.push(now);
  }
  return [...changed.values()].some(Boolean) ? null : kept;
}

/** Then one reading of all is faster. */
const MANY = 100;

const STAGES = ['uploading', 'waiting', 'failed'] as const;
const LISTED = `('uploading', 'waiting', 'failed')`;

const JOBS = `
  SELECT job.id, stage, failure_code, retry_count, finished_at, without_sound, agency_id, source_path, media_kind,
    file_size_bytes
  FROM upload_jobs job CROSS JOIN assets asset ON asset.id = asset_id`;

interface AgencyChoice extends Record<QueuedUpload['mediaKind'], number> {
  id: string;
  name: string;
  enabled: number;
}

type QueuedRow = [
  id: number,
  stage: QueuedUpload['stage'],
  failureCode: QueuedUpload['failureCode'],
  retryCount: number,
  finishedAt: string | null,
  withoutSound: QueuedUpload['withoutSound'],
  agencyId: string,
  sourcePath: string,
  mediaKind: QueuedUpload['mediaKind'],
  fileSizeBytes: number | null,
];
