import type { LibraryContext } from '../database/asset-store.ts';
import { inOneCommit } from '../database/connection.ts';
import { IS_SUPERSEDED } from '../database/upload-jobs.ts';
import { agencyId } from '../helpers/agency-names.ts';
import type { AgencyFile, AgencyFileOperations, NameHolder, UnsettledFile } from '../operations.ts';

const COLUMNS = `
  file.job_id AS jobId, part, agencies.name AS agency, folder, file.name, is_direct AS isDirect, size, file.fingerprint,
  state`;
const TABLES = 'agency_files file JOIN agencies ON agencies.id = file.agency_id';

/** Its half lies under the final name, as some agencies take no other. */
const IS_HALF = `state IN ('sending', 'naming') AND is_direct`;

/** Nobody will go on with it. What has a temporary name is kept for as long as the user may still try again. */
const IS_LEFT = `(
  job.id IS NULL OR (is_direct AND job.stage = 'waiting' AND job.failure_code = 'folder-away')
  OR (job.stage = 'failed' AND (
    (is_direct OR state IN ('alone', 'removing'))
      AND NOT (@isRetrying AND job.failure_code IN ('transfer', 'agency-connection') AND job.retry_count < 3)
    OR job.failure_code = 'source-changed' OR ${IS_SUPERSEDED}))) IS TRUE`;

/** What the agencies have, as far as this program has sent it. */
export function createAgencyFiles({ db }: LibraryContext): AgencyFileOperations {
  const read = db.prepare<[jobId: number, part: string], AgencyFile>(
    `SELECT ${COLUMNS} FROM ${TABLES} WHERE file.job_id = ? AND part = ?`,
  );
  const write = db.prepare<Record<string, unknown>>(`
    INSERT OR REPLACE INTO agency_files
      (job_id, part, agency_id, folder, name, is_direct, size, fingerprint, state)
    VALUES (@jobId, @part, @agencyId, @folder, @name, @isDirect, @size, @fingerprint, @state)`);
  const takeOver = db.prepare<Record<string, unknown>>(`
    DELETE FROM agency_files
    WHERE agency_id = @agencyId AND name = @name COLLATE NOCASE AND folder IS @folder AND (${IS_HALF} OR state IN ('alone', 'removing'))`);
  const change = db.prepare<[state: string, jobId: number, part: string]>(
    'UPDATE agency_files SET state = ? WHERE job_id = ? AND part = ?',
  );
  const forget = db.prepare<[jobId: number, part: string]>('DELETE FROM agency_files WHERE job_id = ? AND part = ?');
  const readHolder = db.prepare<Record<string, unknown>, NameHolder>(`
    SELECT size, file.fingerprint, ${IS_HALF} AS isHalf, state = 'alone' AS isAlone, job.id IS NULL AS isRemoved,
      COALESCE(job.asset_id = (SELECT asset_id FROM upload_jobs WHERE id = @jobId), 0) AS isOfSameAsset,
      part = 'picture' AND state <> 'there' AS isUnsettledPicture,
      part = 'picture' AND state = 'there' AND NOT EXISTS (
        SELECT 1 FROM agency_files vector
        WHERE vector.job_id = file.job_id AND vector.part = 'file' AND vector.state = 'there') AS isAwaitingVector
    FROM agency_files file LEFT JOIN upload_jobs job ON job.id = file.job_id
    WHERE file.agency_id = @agencyId AND name = @name COLLATE NOCASE AND (folder IS NULL OR folder = @folder)
      AND file.job_id <> @jobId AND NOT (state = 'sending' AND NOT is_direct)
    ORDER BY file.number DESC LIMIT 1`);
  const findUndecided = db.prepare<[agencyId: string, fingerprint: string, exceptId: number]>(`
    SELECT 1 FROM upload_jobs job JOIN agency_files file ON file.job_id = job.id AND part = 'file'
    WHERE job.agency_id = ? AND job.fingerprint = ? AND job.id <> ? AND state = 'naming'`);
  const readUnsettled = db.prepare<{ isRetrying: number }, UnsettledFile>(`
    SELECT ${COLUMNS}, ${IS_LEFT} AS isLeft FROM ${TABLES} LEFT JOIN upload_jobs job ON job.id = file.job_id
    WHERE part <> 'table' AND state <> 'there'
      AND (${IS_LEFT} OR (state = 'naming' AND job.stage IN ('waiting', 'failed')))
    ORDER BY part`);

  return {
    getAgencyFile: (jobId, part) => read.get(jobId, part) ?? null,
    noteAgencyFiles: (files) =>
      inOneCommit(db, () => {
        const rows = files.map((file) => ({ ...file, agencyId: agencyId(file.agency) }));
        // What others had begun under the same name is written over, or belongs to this one too: nobody else clears it away.
        if (rows[0]) takeOver.run(rows[0]);
        for (const row of rows) write.run(row);
      }),
    changeAgencyFiles: (jobIds, part, state) =>
      inOneCommit(db, () => {
        for (const jobId of jobIds) {
          if (state) change.run(state, jobId, part);
          else forget.run(jobId, part);
        }
      }),
    getNameHolder: ({ jobId, agency, folder, name }) =>
      readHolder.get({ jobId, agencyId: agencyId(agency), folder, name }) ?? null,
    isArrivalUndecided: (agency, fingerprint, exceptId) =>
      findUndecided.get(agencyId(agency), fingerprint, exceptId) !== undefined,
    getUnsettledFiles: (isRetrying) => readUnsettled.all({ isRetrying: Number(isRetrying) }),
  };
}
