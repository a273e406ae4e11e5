import type { MovedUpload, UploadItem } from '../../../shared/records/upload.ts';
import { ui } from '../../../shared/ui.ts';
import type { AssetStore, LibraryContext } from '../database/asset-store.ts';
import { inOneCommit } from '../database/connection.ts';
import { IS_MARKED_AS_QUEUED, IS_SUPERSEDED, OPEN_STAGES, prepareTransition } from '../database/upload-jobs.ts';
import { agencyId } from '../helpers/agency-names.ts';
import type { AgencyRuleOperations, UploadRequestOperations } from '../operations.ts';
import { futureTime } from './upload-scheduling.ts';

const PLACE = `
  SELECT job.id, source_path AS sourcePath, agency.name AS agency, job.stage, job.failure_code AS failureCode
  FROM upload_jobs job JOIN assets asset ON asset.id = job.asset_id JOIN agencies agency ON agency.id = job.agency_id`;

type PlacedJob = MovedUpload & { stage: string; failureCode: string | null };

/** What the user, or the time, does with jobs that are not running. Whatever is refused changes nothing. */
export function createUploadRequests(
  { db, agencyNames }: LibraryContext,
  store: AssetStore,
  { enforceFilenameRuleStatus }: AgencyRuleOperations,
): UploadRequestOperations {
  const readJob = db.prepare<[id: number], PlacedJob>(`${PLACE} WHERE job.id = ?`);
  const readPlanned = db.prepare<[], PlacedJob>(`${PLACE} WHERE job.stage = 'planned' ORDER BY job.created_at, job.id`);
  const findSuperseding = db.prepare<[id: number]>(`SELECT 1 FROM upload_jobs job WHERE id = ? AND ${IS_SUPERSEDED}`);
  const isSuperseded = (id: number) => findSuperseding.get(id) !== undefined;
  const countDue = db
    .prepare<[now: string], number>(`SELECT count(*) FROM upload_jobs WHERE stage = 'planned' AND scheduled_at <= ?`)
    .pluck();

  const allowRepeat = db.prepare<{ id: number }>(`
    UPDATE upload_jobs AS job SET allow_duplicate_upload = 1, remote_filename = NULL
    WHERE id = @id AND failure_code = 'duplicate' AND EXISTS (
      SELECT 1 FROM asset_agency_metadata item
      WHERE item.asset_id = job.asset_id AND item.agency_id = job.agency_id AND item.allow_duplicate_upload = 1)`);
  const useUpPermission = db.prepare<{ id: number }>(`
    UPDATE asset_agency_metadata SET allow_duplicate_upload = 0
    WHERE (asset_id, agency_id) = (SELECT asset_id, agency_id FROM upload_jobs WHERE id = @id)`);
  const retry = prepareTransition(db, {
    which: 'id = @id',
    job: `stage = 'waiting', finished_at = NULL, error = NULL, failure_code = NULL, network_outage_since = NULL`,
    asset: `delivery_status = 'In queue', upload_note = NULL`,
  });
  const promote = prepareTransition(db, {
    which: `stage = 'planned' AND scheduled_at <= @now`,
    job: `stage = 'waiting'`,
    asset: `delivery_status = CASE WHEN delivery_status COLLATE NOCASE IN ('to upload', 'ready to upload')
      THEN 'In queue' ELSE delivery_status END`,
  });
  const startNow = prepareTransition(db, {
    which: 'id = @id',
    job: `stage = 'waiting', scheduled_at = NULL`,
    asset: `delivery_status = 'In queue'`,
  });
  const planAnew = db.prepare<[time: string, id: number]>(
    `UPDATE upload_jobs SET scheduled_at = ? WHERE id = ? AND stage = 'planned'`,
  );

  const clearNote = db.prepare<[assetId: string, agencyId: string]>(
    'UPDATE asset_agency_metadata SET upload_note = NULL WHERE asset_id = ? AND agency_id = ?',
  );
  const takeBack = db.prepare<[assetId: string, agencyId: string]>(`
    UPDATE asset_agency_metadata SET delivery_status = 'To upload', upload_note = NULL
    WHERE asset_id = ? AND agency_id = ? AND ${IS_MARKED_AS_QUEUED}`);
  const deleteJob = db.prepare<[id: number], { asset_id: string; agency_id: string }>(
    'DELETE FROM upload_jobs WHERE id = ? RETURNING asset_id, agency_id',
  );
  const findOpenJob = db.prepare<[assetId: string, agencyId: string]>(
    `SELECT 1 FROM upload_jobs WHERE asset_id = ? AND agency_id = ? AND stage IN ${OPEN_STAGES}`,
  );

  return {
    isUploadSuperseded: isSuperseded,

    retryUploadJob(id) {
      const job = readJob.get(id);
      if (job?.stage !== 'failed' || isSuperseded(id)) {
        throw new Error(ui('This failed upload is no longer available to retry.'));
      }
      const issue = enforceFilenameRuleStatus(job.sourcePath, job.agency);
      if (issue) throw new Error(ui`Cannot retry: filename does not meet ${job.agency} requirements. ${issue}`);
      inOneCommit(db, () => {
        if (allowRepeat.run({ id }).changes > 0) useUpPermission.run({ id });
        retry({ id });
      });
      return true;
    },

    // Asked every second: nothing due costs no commit.
    promoteDueUploadJobs: (now = new Date().toISOString()) => (countDue.get(now) ? promote({ now }) : 0),

    movePlannedUploadJobsToWaiting(jobIds) {
      const ids = jobIds === null ? null : wholeNumbers(jobIds, ui('Select one or more planned uploads.'));
      return inOneCommit(db, () => {
        const planned = readPlanned.all();
        const chosen = ids === null ? planned : planned.filter(({ id }) => ids.has(id));
        if (ids !== null && chosen.length < ids.size) {
          throw new Error(ui('One or more planned uploads are no longer available. Refresh the queue and try again.'));
        }
        return chosen.map(({ id, sourcePath, agency }): MovedUpload => {
          startNow({ id });
          return { id, sourcePath, agency };
        });
      });
    },

    reschedulePlannedUploadJobs(jobIds, time) {
      const ids = wholeNumbers(jobIds, ui('Select a planned upload batch.'));
      const scheduledAt = futureTime(time);
      inOneCommit(db, () => {
        for (const id of ids) {
          if (planAnew.run(scheduledAt, id).changes > 0) continue;
          throw new Error(ui('One or more uploads are no longer planned. Refresh the queue and try again.'));
        }
      });
      return ids.size;
    },

    removeUploadQueueItem: (entry) =>
      inOneCommit(db, () => (isJobId(entry?.id) ? removeJob(entry.id) : removeMark(entry))),
  };

  function removeJob(id: number): UploadItem {
    const job = readJob.get(id);
    if (!job || !['planned', 'waiting', 'failed'].includes(job.stage)) {
      throw new Error(ui('This upload is no longer waiting, planned, or failed.'));
    }
    const { sourcePath, agency, stage } = job;
    const row = deleteJob.get(id);
    if (row) (stage === 'failed' ? clearNote : takeBack).run(row.asset_id, row.agency_id);
    return { sourcePath, agency };
  }

  /** An asset can be marked as queued without having a job. */
  function removeMark({ sourcePath = '', agency = '' }: Partial<UploadItem> = {}): UploadItem {
    const asset = store.behind(sourcePath);
    if (!asset || !agencyNames.includes(agency)) throw new Error(ui('The queued upload could not be found.'));
    if (findOpenJob.get(asset.id, agencyId(agency))) {
      throw new Error(ui('This upload is already managed as a scheduled job.'));
    }
    if (takeBack.run(asset.id, agencyId(agency)).changes === 0) {
      throw new Error(ui('This upload is no longer in the queue.'));
    }
    return { sourcePath: asset.source_path, agency };
  }
}

/** Each number once; fails with `message` when there are none, or anything else among them. */
function wholeNumbers(values: unknown, message: string): Set<number> {
  const numbers = Array.isArray(values) ? values.map(Number) : [];
  if (numbers.length === 0 || !numbers.every(isJobId)) throw new Error(message);
  return new Set(numbers);
}

export const isJobId = (value: unknown): value is number => Number.isInteger(value) && Number(value) > 0;
