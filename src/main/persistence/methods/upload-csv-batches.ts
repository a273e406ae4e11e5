/*
 * Reports, for each of two agencies, which completed jobs still lack an exported mark, and sets
 * that mark. A read first asks whether the agency is enabled and whether an open job remains, and
 * fetches the two job lists only when nothing is pending. The ids of the listed jobs are then
 * handed to the marking method, after which those jobs drop out of later reads. Reader and marker
 * are linked by nothing but one flag column per agency in upload_jobs.
 */
import type { LibraryContext } from '../database/asset-store.ts';
import { inOneCommit } from '../database/connection.ts';
import { IS_SUPERSEDED, OPEN_STAGES } from '../database/upload-jobs.ts';
import { agencyId } from '../helpers/agency-names.ts';
import type { AgencyFile, CsvBatchOperations, CsvUploadBatch } from '../operations.ts';
import { isJobId } from './upload-requests.ts';

/**
 * The values are put into the SQL text as column names, which cannot be bound, so they have to
 * stay fixed constants.
 */
const EXPORTED = {
  VideoHive: 'video_hive_csv_exported',
  Dreamstime: 'dreamstime_csv_exported',
} as const;

/** Which sent files the metadata tables of VideoHive and Dreamstime do not cover yet. */
export function createCsvBatches({ db }: LibraryContext): CsvBatchOperations {
  const videoHive = createBatch(db, 'VideoHive');
  const dreamstime = createBatch(db, 'Dreamstime');
  return {
    getVideoHiveCsvUploadBatch: videoHive.read,
    markVideoHiveCsvExported: videoHive.mark,
    getDreamstimeCsvUploadBatch: dreamstime.read,
    markDreamstimeCsvExported: dreamstime.mark,
  };
}

/**
 * Must stand in a statement that calls upload_jobs "job". The name is NULL when the job has no
 * file row for that part.
 */
const nameOfPart = (part: AgencyFile['part']) =>
  `(SELECT name FROM agency_files file WHERE file.job_id = job.id AND part = '${part}')`;

/** The agency's id is written into the statements: only so do the small indexes of unexported jobs serve them. */
function createBatch(db: LibraryContext['db'], agency: keyof typeof EXPORTED) {
  const isOurs = `job.agency_id = '${agencyId(agency)}'`;
  // An agency without a row in agency_inclusion counts as enabled. An agency that is not in the
  // table at all gives undefined, which the read turns into false.
  const readEnabled = db
    .prepare<[], number>(`
      SELECT COALESCE(enabled, 1) FROM agencies LEFT JOIN agency_inclusion ON agency_id = id
      WHERE id = '${agencyId(agency)}'`)
    .pluck();
  // IS NOT also holds for a NULL failure_code. With <> an ordinary waiting job would compare to
  // NULL and be overlooked.
  const findOpen = db.prepare(`SELECT 1 FROM upload_jobs job WHERE ${isOurs} AND stage IN ${OPEN_STAGES}
    AND failure_code IS NOT 'folder-away'`);
  // A job that failed with a count of 2 is still offered for a retry, one with 3 is not.
  const readRetryable = db.prepare<[], CsvUploadBatch['retryableFailedJobs'][number]>(`
    SELECT id, failure_code AS failureCode, retry_count AS retryCount FROM upload_jobs job
    WHERE ${isOurs} AND stage = 'failed' AND failure_code IN ('transfer', 'agency-connection') AND retry_count < 3
      AND NOT ${IS_SUPERSEDED}`);
  const readJobs = db.prepare<[], CsvUploadBatch['jobs'][number]>(`
    SELECT job.id, source_path AS sourcePath, original_filename AS filename, media_kind AS mediaKind,
      file_size_bytes AS fileSizeBytes, remote_filename AS remoteFilename,
      ${nameOfPart('picture')} AS pictureName, ${nameOfPart('table')} AS tableName
    FROM upload_jobs job JOIN assets ON assets.id = asset_id
    WHERE ${isOurs} AND stage = 'completed' AND ${EXPORTED[agency]} = 0 ORDER BY job.id`);
  // Agency and stage are tested again here, so an id of another agency or of an unfinished job
  // changes nothing and adds nothing to the count.
  const mark = db.prepare<[id: number]>(
    `UPDATE upload_jobs AS job SET ${EXPORTED[agency]} = 1 WHERE id = ? AND ${isOurs} AND stage = 'completed'`,
  );

  return {
    read: (): CsvUploadBatch => {
      const enabled = Boolean(readEnabled.get());
      const hasUnfinishedJobs = enabled && findOpen.get() !== undefined;
      // Thousands may be waiting for the last one: asked every second, they are read only when their time has come.
      const isReady = enabled && !hasUnfinishedJobs;
      return {
        enabled,
        hasUnfinishedJobs,
        retryableFailedJobs: isReady ? readRetryable.all() : [],
        jobs: isReady ? readJobs.all() : [],
      };
    },
    // Numbers are made before the Set, so that 7 and '7' become one entry and the job is counted
    // once. Text such as 'x' turns into NaN, which isJobId has to sort out.
    mark: (ids: readonly unknown[]): number =>
      inOneCommit(db, () =>
        [...new Set(ids.map(Number))].filter(isJobId).reduce((count, id) => count + mark.run(id).changes, 0),
      ),
  };
}
