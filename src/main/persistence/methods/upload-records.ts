/*
 * Answers what is in the upload queue and what has been sent, and records the permission to send a
 * file twice. Job lists and counts turn a filter into a condition with bound values, then leave
 * out the jobs of excluded agencies. Queue entries are read from the assets' statuses instead, so
 * they also show files that have no job. The change tracker made at the start is shared by the
 * list of queued uploads and the query for changes.
 */
import type { UploadJob, UploadJobFilter, UploadQueueItem } from '../../../shared/records/upload.ts';
import type { AssetStore, LibraryContext } from '../database/asset-store.ts';
import { readMany } from '../database/connection.ts';
import {
  IS_EXCLUDED,
  IS_INCLUDED,
  IS_MARKED_AS_QUEUED,
  JOB_COLUMNS,
  JOB_TABLES,
  OPEN_STAGES,
  QUEUE_ORDER,
  STAGE_ORDER,
} from '../database/upload-jobs.ts';
import { agencyId } from '../helpers/agency-names.ts';
import type { UploadRecordOperations } from '../operations.ts';
import { createQueuedUploads } from './queued-uploads.ts';
import { noteUploadChanges } from './upload-changes.ts';

/** What is queued, planned, running and sent. Jobs of agencies that are switched off are kept, but not listed. */
export function createUploadRecords({ db, agencyNames }: LibraryContext, store: AssetStore): UploadRecordOperations {
  const changes = noteUploadChanges(db);
  // Works only before a file is sent. With a status such as Uploaded no row matches, and the
  // caller gets false.
  const allowRepeat = db.prepare<[assetId: string, agencyId: string]>(`
    UPDATE asset_agency_metadata SET allow_duplicate_upload = 1
    WHERE asset_id = ? AND agency_id = ? AND delivery_status IN ('Metadata', 'To upload', 'Ready to upload')`);
  const readRetained = db
    .prepare<[], string>(`
      SELECT DISTINCT source_path FROM upload_jobs JOIN assets ON assets.id = asset_id WHERE stage IN ${OPEN_STAGES}`)
    .pluck();
  // Does not test for inclusion, so a job can be read by its id even while the lists hide it.
  const readJob = db.prepare<[id: number], UploadJob>(`SELECT ${JOB_COLUMNS} ${JOB_TABLES} WHERE job.id = ?`);
  const readItems = db.prepare<[], UploadQueueItem>(queueItems(IS_SHOWN));
  // Entries that are marked as queued although no open job stands behind them.
  const readOrphans = db.prepare<[], UploadQueueItem>(queueItems(`${IS_MARKED_AS_QUEUED} AND ${HAS_NO_OPEN_JOB}`));

  // Both counts bind the same values, so the condition for excluded jobs must not contain a
  // placeholder. With 10 matching jobs, 3 of them excluded, the result is 7.
  const count = (filter: UploadJobFilter): number => {
    const { where, values } = conditions(filter);
    const countWhere = (condition: string) => {
      const sql = `SELECT count(*) FROM upload_jobs job WHERE ${condition}`;
      const statement = db.prepare<unknown[], number>(sql).pluck();
      return statement.get(...values) ?? 0;
    };
    // Two counts in the indexes are many times faster than asking of each job whether it is listed.
    return countWhere(where) - countWhere(`${where} AND ${IS_EXCLUDED}`);
  };

  return {
    authorizeDuplicateUpload(sourcePath, agencyName) {
      // An agency that is not known is turned away here, before its id is looked up.
      if (typeof sourcePath !== 'string' || !agencyNames.includes(agencyName)) return false;
      const asset = store.behind(sourcePath);
      return asset !== undefined && allowRepeat.run(asset.id, agencyId(agencyName)).changes > 0;
    },

    getRetainedUploadSourcePaths: () => readRetained.all(),

    getUploadJob: (id) => readJob.get(id) ?? null,

    getUploadJobs(filter = {}) {
      const { where, values } = conditions(filter);
      const sql = `
        SELECT ${JOB_COLUMNS} ${JOB_TABLES} WHERE ${where} AND NOT (${IS_EXCLUDED})
        ORDER BY ${orderOf(filter)} LIMIT ? OFFSET ?`;
      const statement = db.prepare<unknown[], unknown[]>(sql);
      // SQLite reads a limit of -1 as no limit. Limit and offset come last, as their placeholders
      // follow those of the filter.
      return readMany<UploadJob>(statement, [...values, filter.limit ?? -1, filter.offset ?? 0]);
    },

    // The finished ones of a few days lie together in their index, those of all other days do not.
    countUploadJobs: ({ finishedOutside, ...filter } = {}) =>
      count(filter) - (finishedOutside ? count({ ...filter, finishedWithin: finishedOutside }) : 0),

    getQueuedUploads: createQueuedUploads(db, changes),
    getUploadChanges: (since) => ({ latest: changes.latest(), ids: changes.after(since) }),

    getUploadQueueItems: (filter = {}) => (filter.queuedWithoutJob ? readOrphans : readItems).all(),
  };
}

/** What comes from a page decides nothing but which values the statement compares with. */
function conditions({ ids, stages, sourcePath, finishedWithin, finishedOutside }: UploadJobFilter) {
  // Lets the parts be joined by AND even when no filter is given. The stages waiting and failed,
  // for example, give "TRUE AND job.stage IN (?,?)".
  const parts = ['TRUE'];
  const values: unknown[] = [];
  // Adds a condition together with its values, because the placeholders are filled by position and
  // both lists must keep the same order.
  const add = (condition: string, ...compared: unknown[]) => {
    parts.push(condition);
    values.push(...compared.map(String));
  };
  if (ids) add('job.id IN (SELECT value FROM json_each(?))', JSON.stringify(ids));
  // An empty list gives "IN ()", which SQLite accepts and which matches nothing. Leaving the
  // stages out drops the condition.
  if (stages) add(`job.stage IN (${stages.map(() => '?').join()})`, ...stages);
  if (sourcePath !== undefined) add('job.asset_id IN (SELECT id FROM assets WHERE source_path = ?)', sourcePath);
  // The start belongs to the range, the end does not, so adjoining ranges share no job. Jobs that
  // have not finished have NULL here and drop out.
  if (finishedWithin) add('finished_at >= ? AND finished_at < ?', finishedWithin.from, finishedWithin.before);
  if (finishedOutside) {
    // The exact opposite of the range above, unfinished jobs included. Together the two cover each
    // job once, so a count may subtract one from the total to get the other.
    add('(finished_at IS NULL OR finished_at < ? OR finished_at >= ?)', finishedOutside.from, finishedOutside.before);
  }
  return { where: parts.join(' AND '), values };
}

/** One stage lies in order in its index. */
function orderOf({ newestFirst, stages }: UploadJobFilter): string {
  // The id settles the order of jobs that finished at the same time. Unfinished ones come last, as
  // SQLite puts NULL at the end when descending.
  if (newestFirst) return 'finished_at DESC, job.id DESC';
  return stages?.length === 1 ? STAGE_ORDER : QUEUE_ORDER;
}

/**
 * The list is in lower case and compared without regard to case. A status that is not in it, such
 * as Metadata, keeps the entry out of the queue view.
 */
const IS_SHOWN = `delivery_status COLLATE NOCASE IN
  ('to upload', 'ready to upload', 'in queue', 'queued', 'uploading', 'uploaded', 'online')`;

/**
 * Refers to the row called "item", so it can only be used inside the statement that queueItems
 * builds.
 */
const HAS_NO_OPEN_JOB = `NOT EXISTS (
  SELECT 1 FROM upload_jobs job
  WHERE job.asset_id = item.asset_id AND job.agency_id = item.agency_id AND stage IN ${OPEN_STAGES})`;

/**
 * The condition may use the aliases item, asset, agency and inclusion. Running entries come first,
 * then queued ones, then those ready to be sent, and the rest last; within a group the latest
 * upload leads, and the filename decides between equals.
 */
const queueItems = (condition: string) => `
  SELECT source_path AS sourcePath, original_filename AS filename, media_kind AS mediaKind,
    file_size_bytes AS fileSizeBytes, agency.name AS agency, delivery_status AS status,
    last_uploaded_at AS lastUploadedAt, upload_note AS note
  FROM asset_agency_metadata item
  JOIN assets asset ON asset.id = item.asset_id
  JOIN agencies agency ON agency.id = item.agency_id
  LEFT JOIN agency_inclusion inclusion ON inclusion.agency_id = item.agency_id
  WHERE ${condition} AND ${IS_INCLUDED}
  ORDER BY CASE lower(delivery_status)
      WHEN 'uploading' THEN 0 WHEN 'in queue' THEN 1 WHEN 'queued' THEN 1
      WHEN 'to upload' THEN 2 WHEN 'ready to upload' THEN 2 ELSE 3 END,
    last_uploaded_at DESC, original_filename COLLATE NOCASE`;
