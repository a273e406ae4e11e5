/*
 * Moves upload jobs from stage to stage and writes the matching status and note of the asset with
 * them. One table describes each move by the jobs it applies to and the columns it sets; the moves
 * are prepared once per library, and the methods run them with named values. A waiting job is
 * claimed, may then report progress, and ends as completed or failed or returns to waiting, where
 * it can be claimed again. Methods for a single job tell whether a row changed, those for several
 * return how many.
 */
import { ui } from '../../../shared/ui.ts';
import type { LibraryContext } from '../database/asset-store.ts';
import { inOneCommit } from '../database/connection.ts';
import { IS_MARKED_AS_QUEUED, JOB_TABLES, prepareTransition, type Transition } from '../database/upload-jobs.ts';
import { agencyId } from '../helpers/agency-names.ts';
import type { AgencyRuleOperations, UploadLifecycleOperations } from '../operations.ts';

const LONGEST_TEXT = 1000;
const OUTAGE_NOTE = ui('Waiting for internet connection; retrying for up to one hour.');
const OUTAGE_ERROR = ui('Internet connection unavailable; retrying for up to one hour.');
const PAUSE_NOTE = ui('Paused by user; safe resume will be attempted.');

const ONE = 'id = @id';
/**
 * The ids travel as one JSON array in one bound value, so the same prepared statement serves a
 * list of any length. An empty array matches no job.
 */
const MANY = 'id IN (SELECT value FROM json_each(@ids))';
/** The file may have been renamed since the job was claimed: what counts is what the agency has. */
const REMOTE_NAME = `COALESCE((SELECT name FROM agency_files WHERE job_id = @id AND part = 'file'), remote_filename)`;
const HELD_FOR_NETWORK = `stage = 'waiting' AND failure_code = 'network'`;

/** The status after a failure, unless something else has happened to the asset there meanwhile. */
const failed = (status: string) =>
  `upload_note = @error, delivery_status = CASE WHEN ${IS_MARKED_AS_QUEUED} THEN ${status} ELSE delivery_status END`;
/**
 * Code and texts are set between single quotes in the SQL, so they must be constants without an
 * apostrophe.
 */
const deferred = (code: string, error: string, note: string) => ({
  job: `stage = 'waiting', failure_code = '${code}', error = '${error}'`,
  asset: `delivery_status = 'In queue', upload_note = '${note}'`,
});
/**
 * Shared by the pause of one job, which is found by its id, and the pause of all jobs that are
 * uploading.
 */
const PAUSED = deferred('paused', PAUSE_NOTE, PAUSE_NOTE);
const INTERRUPTION_NOTE = ui('Transfer interrupted; safe resume will be attempted.');

/** Without its own change of an asset's status, none of these changes a job. */
const TRANSITIONS = {
  claim: {
    which: `id = @id AND stage = 'waiting'`,
    job: `stage = 'uploading', started_at = COALESCE(started_at, @now), error = NULL, failure_code = NULL,
      fingerprint = COALESCE(fingerprint, @fingerprint), remote_filename = COALESCE(remote_filename, @remoteFilename),
      metadata_warning = @warning, retry_count = retry_count + 1`,
    asset: `delivery_status = 'Uploading'`,
  },
  progress: { which: `id = @id AND stage = 'uploading'`, job: 'bytes_sent = @bytes' },
  complete: {
    which: ONE,
    job: `stage = 'completed', remote_filename = ${REMOTE_NAME}, bytes_sent = @bytes, finished_at = @now, error = NULL, failure_code = NULL,
      network_outage_since = NULL`,
    asset: `delivery_status = 'Uploaded', last_uploaded_at = @now, upload_note = NULL,
      remote_filename = (SELECT ${REMOTE_NAME} FROM upload_jobs WHERE id = @id)`,
  },
  fail: {
    which: ONE,
    // A claim has counted its attempt already. Without a count, a file whose disk is away would be retried for ever.
    job: `stage = 'failed', finished_at = @now, error = @error, failure_code = @code, network_outage_since = NULL,
      retry_count = retry_count + (stage = 'waiting' AND @code IN ('transfer', 'agency-connection'))`,
    asset: failed('@status'),
  },
  deferForNetwork: {
    which: ONE,
    job: `stage = 'waiting', failure_code = 'network', error = @error, network_outage_since = @since`,
    asset: `delivery_status = 'In queue', upload_note = '${OUTAGE_NOTE}'`,
  },
  holdForNetwork: {
    which: `stage = 'waiting'`,
    job: `failure_code = 'network', error = '${OUTAGE_ERROR}',
      network_outage_since = @since`,
    asset: `upload_note = '${OUTAGE_NOTE}'`,
  },
  release: {
    which: HELD_FOR_NETWORK,
    job: 'error = NULL, failure_code = NULL, network_outage_since = NULL',
    asset: 'upload_note = NULL',
  },
  failHeld: {
    which: HELD_FOR_NETWORK,
    job: `stage = 'failed', finished_at = @now, error = @error, failure_code = 'network-timeout',
      network_outage_since = NULL`,
    asset: failed(`'To upload'`),
  },
  putBack: {
    which: ONE,
    job: `stage = 'waiting', failure_code = NULL, error = @reason, retry_count = max(0, retry_count - 1)`,
    asset: `delivery_status = 'In queue', upload_note = @reason`,
  },
  holdForFolder: {
    which: `${MANY} AND stage = 'waiting'`,
    job: `failure_code = 'folder-away', error = @reason`,
    asset: 'upload_note = @reason',
  },
  releaseFolder: {
    which: `${MANY} AND failure_code = 'folder-away'`,
    job: 'failure_code = NULL, error = NULL',
    asset: 'upload_note = NULL',
  },
  pause: { which: ONE, ...PAUSED },
  pauseAll: { which: `stage = 'uploading'`, ...PAUSED },
  interrupt: { which: ONE, ...deferred('interrupted', INTERRUPTION_NOTE, INTERRUPTION_NOTE) },
  resetInterrupted: {
    which: `stage = 'uploading'`,
    ...deferred(
      'interrupted',
      ui('Transfer interrupted when Ferlane closed; safe resume will be attempted.'),
      INTERRUPTION_NOTE,
    ),
  },
} satisfies Record<string, Transition>;

/** From the claim of a waiting job to its end. The asset's status at the agency changes in the same commit. */
export function createUploadLifecycle(
  { db }: LibraryContext,
  { enforceFilenameRuleStatus }: AgencyRuleOperations,
): UploadLifecycleOperations {
  // The keys are kept, so to.claim runs the transition called claim. Each returns the number of
  // jobs it changed, which the methods below pass on or compare with 0.
  const to = Object.fromEntries(
    Object.entries(TRANSITIONS).map(([name, transition]) => [name, prepareTransition(db, transition)]),
  ) as Record<keyof typeof TRANSITIONS, ReturnType<typeof prepareTransition>>;
  // Finds the asset and agency behind a job, which the filename rule needs to judge a failure.
  const readPlace = db.prepare<[id: number], { sourcePath: string; agency: string }>(
    `SELECT source_path AS sourcePath, agency.name AS agency ${JOB_TABLES} WHERE job.id = ?`,
  );
  // The plus keeps SQLite from going through all that the agency has ever received: few files share a fingerprint.
  const findCompleted = db.prepare<[agencyId: string, fingerprint: string, exceptId: number]>(
    `SELECT 1 FROM upload_jobs WHERE agency_id = ? AND fingerprint = ? AND +stage = 'completed' AND id <> ?`,
  );
  // The row of the metadata table keeps its state: completing a job says something about its other
  // files only.
  const settleFiles = db.prepare<[id: number]>(
    `UPDATE agency_files SET state = 'there' WHERE job_id = ? AND part <> 'table'`,
  );

  return {
    // Only a waiting job can be claimed, so of two callers one gets false and must not send. Each
    // claim adds one to the retry count, while start time, fingerprint and remote name stay as the
    // first claim set them. An empty warning is stored as NULL.
    claimUploadJob: (id, fingerprint, remoteFilename, warning = '') =>
      to.claim({ id, fingerprint, remoteFilename, warning: warning || null, now: now() }) > 0,

    updateUploadProgress: (id, bytes) => to.progress({ id, bytes: wholeBytes(bytes) }) > 0,

    // The job, the asset and the file rows change in one commit, so that no completed job is left
    // with files in their former state.
    completeUploadJob: (id, bytes) =>
      inOneCommit(db, () => {
        settleFiles.run(id);
        return to.complete({ id, bytes: wholeBytes(bytes), now: now() }) > 0;
      }),

    // The default code is one of the two that count as an attempt when the job fails while still
    // waiting. False means that the id leads to no job.
    failUploadJob(id, error, code = 'transfer') {
      const place = readPlace.get(id);
      if (!place) return false;
      // A file whose name breaks a rule of the agency goes back to Metadata instead of "To
      // upload". The status is used only if the asset is still marked as queued there.
      const status = enforceFilenameRuleStatus(place.sourcePath, place.agency) ? 'Metadata' : 'To upload';
      return to.fail({ id, code, status, now: now(), error: shortened(error, ui('Upload failed')) }) > 0;
    },

    deferUploadForNetwork: (id, since, error) =>
      to.deferForNetwork({ id, since, error: shortened(error, ui('Internet connection unavailable; retrying.')) }) > 0,

    // Running transfers are not touched. They come back one by one through deferUploadForNetwork.
    markAllWaitingForNetwork: (since) => to.holdForNetwork({ since }),
    clearNetworkWaits: () => to.release(),

    failNetworkWaitingJobs: (error) =>
      to.failHeld({ now: now(), error: shortened(error, ui('Internet connection was unavailable for one hour.')) }),

    // Takes back the attempt that the claim has counted, never below 0: a job claimed for the
    // first time goes from 1 to 0 again.
    deferUploadForPlace: (id, reason) => to.putBack({ id, reason }) > 0,
    holdForFolder: (ids, reason) => to.holdForFolder({ ids: JSON.stringify(ids), reason }),
    // Releases only those of the given jobs that are held for their folder. Others in the list
    // keep their code and error.
    clearFolderWaits: (ids) => to.releaseFolder({ ids: JSON.stringify(ids) }),
    deferUploadForPause: (id) => to.pause({ id }) > 0,
    deferInterruptedUpload: (id) => to.interrupt({ id }) > 0,
    deferUploadingJobsForPause: () => to.pauseAll(),
    // Takes each job in stage uploading for a cut-off one, so it has to run before a new transfer
    // is claimed.
    resetInterruptedUploadJobs: () => to.resetInterrupted(),

    // The caller passes the id of the job it is checking, which would otherwise find itself once
    // completed.
    hasCompletedUploadFingerprint: (agency, fingerprint, exceptId) =>
      findCompleted.get(agencyId(agency), fingerprint, exceptId) !== undefined,
  };
}

/**
 * ISO times in UTC have one fixed form, so the statements can compare and sort them as plain text.
 */
export const now = (): string => new Date().toISOString();

/**
 * Gives 1234 for 1234.9 and 0 for -5. NaN also becomes 0 by way of the "or".
 */
const wholeBytes = (bytes: number): number => Math.max(0, Math.trunc(bytes) || 0);

/**
 * An empty text gets the standard one as well, not only a missing one.
 */
const shortened = (text: string | undefined, standard: string): string => (text || standard).slice(0, LONGEST_TEXT);
