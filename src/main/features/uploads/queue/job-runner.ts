import { dirname, parse } from 'node:path';
import { agencyNamed } from '../../../../shared/agencies/index.ts';
import type { ConnectionType } from '../../../../shared/records/agency.ts';
import type { PreflightInfo, UploadJob } from '../../../../shared/records/upload.ts';
import { isAgencyClosed } from '../../../../shared/rules/upload-retries.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import type { UploadLog } from '../../../diagnostics/upload-diagnostics.ts';
import type { Transfers } from '../../../integrations/transports/types.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import { exists } from '../../../platform/exists.ts';
import type { AgencyConnections } from '../../agencies/types.ts';
import type { AwayFolders } from './away-folders.ts';
import type { InternetOutage } from './internet-outage.ts';
import type { UploadOutcome } from './outcome-reporter.ts';
import type { ActiveUploads, QueueState } from './queue-state.ts';
import { type RemoteTarget, remoteNameOf, remoteTargetOf } from './remote-target.ts';
import type { RestingPlaces } from './resting-places.ts';
import type { SourceFile } from './source-files.ts';
import {
  failureCodeOf,
  failureOf,
  isConnectionFailure,
  isMissing,
  isServerFull,
  UploadFailure,
} from './upload-failure.ts';
import type { UploadNews } from './upload-news.ts';

interface RunnerDependencies {
  state: QueueState;
  active: ActiveUploads;
  news: UploadNews;
  resting: RestingPlaces;
  awayFolders: Pick<AwayFolders, 'hold'>;
  getDatabase: GetDatabase;
  uploadLog: UploadLog;
  discardUploadDiagnostic(jobId: number): void;
  isAccountAuthenticated(): boolean;
  isReadAhead(path: string): boolean;
  readSource(path: string, signal: AbortSignal): Promise<SourceFile>;
  handleInternetOutage: InternetOutage['handleInternetOutage'];
  recordAgencyConnectionResult: AgencyConnections['recordAgencyConnectionResult'];
  reportUploadOutcome(job: UploadJob, outcome: UploadOutcome): void;
  getReady?: Transfers['getReady'];
  checkUpload(job: UploadJob): Promise<PreflightInfo>;
  /** Removes what nobody will go on with from the agencies' servers. */
  clearLeftFiles(): Promise<void>;
  /** Resolves when the agency has everything that belongs to the file. */
  deliver(upload: ClaimedUpload): Promise<Delivery>;
}

/** One job from its checks to its end. */
interface UploadRun {
  job: UploadJob;
  signal: AbortSignal;
  /** A pause, a sign-out or the end of the program came since it began, even if all goes on again by now. */
  isStopped(): boolean;
  log(event: string, details?: Record<string, unknown>): void;
  /** Done when the run has ended, however it ends. */
  cleanUps: (() => Promise<unknown>)[];
}

/** A job that nobody else will send. */
export interface ClaimedUpload extends UploadRun {
  info: PreflightInfo;
  target: RemoteTarget;
  source: SourceFile;
}

export interface Delivery {
  bytesSent: number;
  recovered?: boolean;
  /** Absent for the agency's usual one. */
  connectionType?: ConnectionType;
}

/**
 * Sends one job's file to its agency. Whatever happens ends in the library: the job is completed, failed, or waits again.
 * Answers whether the job has changed.
 */
export function createJobRunner(dependencies: RunnerDependencies): (id: number) => Promise<boolean> {
  const { state, active, news, getDatabase, uploadLog } = dependencies;

  return async (id) => {
    const job = getDatabase()?.getUploadJob(id);
    if (job?.stage !== 'waiting' || state.uploadsPaused || !dependencies.isAccountAuthenticated()) return false;
    const run = begin(job);
    try {
      const delivery = await claimAndDeliver(run).catch((error) => settleFailure(run, error));
      if (delivery && delivery !== 'settled') complete(run, delivery);
      return delivery !== null;
    } finally {
      end(run);
    }
  };

  function begin(job: UploadJob): UploadRun {
    const controller = new AbortController();
    const generation = state.uploadPauseGeneration;
    active.activeUploadAbortControllers.set(job.id, controller);
    if (goesByBrowser(job.agency, getDatabase)) active.activeUploadMethods.set(job.id, 'browser');
    else dependencies.getReady?.();
    const { id: jobId, agency, filename, retryCount, fileSizeBytes } = job;
    const run: UploadRun = {
      job,
      signal: controller.signal,
      isStopped: () => state.uploadsPaused || state.uploadPauseGeneration !== generation || controller.signal.aborted,
      log: (event, details) => uploadLog('info', event, { jobId, agency, filename, ...details }),
      cleanUps: [],
    };
    run.log('job.started', { retryCount, expectedBytes: fileSizeBytes ?? 0 });
    return run;
  }

  /** Null when the job stays as it is, for a later pass. */
  async function claimAndDeliver(run: UploadRun): Promise<Delivery | 'settled' | null> {
    const { job, signal, log } = run;
    log('preflight.started');
    // Reading a whole file to find that it may not go would be in vain; one that is read already is checked below.
    if (!dependencies.isReadAhead(job.sourcePath)) await dependencies.checkUpload(job);
    const begun = nameBegun(job);
    const releases: (() => void)[] = [];
    const lock = (...things: string[]): boolean => {
      const release = active.lock(job.agency, things);
      if (release) releases.push(release);
      return release !== null;
    };
    if (!lock(begun ?? remoteNameOf(job), `#${job.id}`)) return null;
    try {
      const source = await dependencies.readSource(job.sourcePath, signal).catch((error) => holdWhileAway(job, error));
      if (source === 'settled') return source;
      if (source.size === 0) throw new UploadFailure(ui('This file is empty. Nothing was sent.'), 'eligibility');
      // By now the file may hold other words, or another picture.
      const info = await dependencies.checkUpload(job);
      const change = changeOf(job, info, source);
      if (change) {
        run.cleanUps.push(dependencies.clearLeftFiles);
        throw change;
      }
      // Of two files with the same content, the second one is refused once the first has arrived.
      if (!job.allowDuplicateUpload && !lock(source.fingerprint)) return null;
      if (!job.allowDuplicateUpload && getDatabase()?.isArrivalUndecided(job.agency, source.fingerprint, job.id)) {
        // Both may have one name, which this one keeps from all others until it ends.
        run.cleanUps.push(dependencies.clearLeftFiles);
        return null;
      }
      requireNewFile(job, source);
      const target = { ...remoteTargetOf(job, info), ...(begun && { remoteName: begun }) };
      if (run.isStopped() || !claim(run, info, target, source)) return null;
      return await dependencies.deliver({ ...run, info, target, source });
    } finally {
      for (const release of releases) release();
    }
  }

  /** The file may have been renamed since. A vector is named like its picture, which may have gone first. */
  function nameBegun({ id, filename }: UploadJob): string | undefined {
    const [file, picture] = (['file', 'picture'] as const).map((part) => getDatabase()?.getAgencyFile(id, part));
    return file?.name ?? (picture ? parse(picture.name).name + parse(filename).ext : undefined);
  }

  /** With its whole folder gone, a file waits for its disk and keeps its attempts. */
  async function holdWhileAway({ sourcePath }: UploadJob, error: unknown): Promise<'settled'> {
    const folder = dirname(sourcePath);
    if (!isMissing(error) || (await exists(folder))) throw error;
    dependencies.awayFolders.hold(folder);
    return 'settled';
  }

  function requireNewFile({ id, agency, allowDuplicateUpload }: UploadJob, { fingerprint }: SourceFile): void {
    if (allowDuplicateUpload || !getDatabase()?.hasCompletedUploadFingerprint(agency, fingerprint, id)) return;
    const message = ui`This exact file was already uploaded to ${agency}. Duplicate upload skipped.`;
    throw new UploadFailure(message, 'duplicate');
  }

  function claim(
    { job, log }: UploadRun,
    info: PreflightInfo,
    { remoteName }: RemoteTarget,
    { fingerprint }: SourceFile,
  ) {
    const metadataReady = info.delivery?.metadataReady === true;
    const warning = metadataReady ? '' : ui('Metadata incomplete — uploaded anyway by request.');
    const checks = { fileReadable: true, agencyIncluded: true, eligible: true };
    log('preflight.passed', { ...checks, metadataReady, metadataWarning: !metadataReady });
    if (!getDatabase()?.claimUploadJob(job.id, fingerprint, remoteName, warning)) return false;
    log('job.claimed', { remoteFilename: remoteName });
    news.broadcastUploadUpdate();
    return true;
  }

  /** Also after a pause: what the agency has is not sent again. */
  function complete({ job, log }: UploadRun, { bytesSent, recovered = false, connectionType }: Delivery): void {
    getDatabase()?.inOneCommit(() => {
      getDatabase()?.completeUploadJob(job.id, bytesSent);
      unharmed(() => dependencies.reportUploadOutcome(job, { outcome: 'completed' }));
      unharmed(() => dependencies.recordAgencyConnectionResult(job.agency, true, connectionType));
    });
    dependencies.resting.noteSuccess(job);
    log('job.completed', { bytesSent, recovered });
    tellPages(job);
  }

  async function settleFailure(run: UploadRun, error: unknown): Promise<'settled'> {
    const { job, isStopped, log } = run;
    const cause = errorText(error);
    console.warn(`Upload job ${job.id} (${job.agency}) failed:`, cause);
    const isPaused = () => isStopped() || failureCodeOf(error) === 'paused';
    const isParked =
      !isPaused() &&
      isConnectionFailure(error) &&
      (await dependencies.handleInternetOutage(job, error, () => !isPaused()));
    if (isParked) {
      uploadLog('warn', 'job.deferred-network', { jobId: job.id, agency: job.agency, filename: job.filename, cause });
    } else if (isPaused()) {
      const stored = getDatabase()?.getUploadJob(job.id);
      if (stored?.stage === 'uploading') {
        if (state.uploadsPaused && !state.isEnding) getDatabase()?.deferUploadForPause(job.id);
        else getDatabase()?.deferInterruptedUpload(job.id);
      }
      log('job.deferred-paused', { bytesSent: stored?.bytesSent ?? 0, cause });
    } else if (isServerFull(error)) {
      waitForPlace(job, error);
      log('job.deferred-server-full', { cause });
    } else {
      fail(run, error);
    }
    tellPages(job);
    return 'settled';
  }

  function waitForPlace(job: UploadJob, error: unknown): void {
    const others = [...active.activeUploadTasks.values()].filter(
      ({ id, agency, isSent }) => agency === job.agency && id !== job.id && !isSent,
    );
    dependencies.resting.noteFull(job, others.length);
    getDatabase()?.deferUploadForPlace(job.id, failureOf(error, job.agency).message);
  }

  function fail({ job }: UploadRun, error: unknown): void {
    const { message, failureCode } = failureOf(error, job.agency);
    getDatabase()?.failUploadJob(job.id, message, failureCode);
    if (isAgencyClosed(failureCode)) dependencies.resting.noteFailure(job);
    unharmed(() => dependencies.reportUploadOutcome(job, { outcome: 'failed', failureCode, error }));
    const details = { jobId: job.id, agency: job.agency, filename: job.filename, failureCode, message };
    uploadLog('error', 'job.failed', details);
  }

  function tellPages(job: UploadJob): void {
    news.broadcastUploadAssetState(job);
    news.broadcastUploadUpdate();
  }

  function end({ job, cleanUps }: UploadRun): void {
    active.activeUploadAbortControllers.delete(job.id);
    active.activeUploadClients.delete(job.id);
    active.activeUploadMethods.delete(job.id);
    dependencies.discardUploadDiagnostic(job.id);
    for (const cleanUp of cleanUps) {
      cleanUp().catch((error) =>
        console.warn(`Unable to remove temporary files of upload job ${job.id}:`, errorText(error)),
      );
    }
  }
}

function changeOf(
  { fingerprint }: UploadJob,
  { fileSizeBytes }: PreflightInfo,
  found: SourceFile,
): UploadFailure | null {
  if (fileSizeBytes && fileSizeBytes !== found.size) {
    return new UploadFailure(ui('Source file size changed since it was added to the queue.'), 'source-changed');
  }
  if (!fingerprint || fingerprint === found.fingerprint) return null;
  return new UploadFailure(
    ui(
      'Source file contents changed since the interrupted transfer. Remove and add it again to avoid resuming the wrong file.',
    ),
    'source-changed',
  );
}

/** Neither statistics nor the connection's state may change what becomes of an upload. */
function unharmed(step: () => unknown): void {
  try {
    step();
  } catch (error) {
    console.warn('Unable to note the outcome of an upload:', errorText(error));
  }
}

/** Some agencies take files only through their web sites, others as the user likes. */
export function goesByBrowser(agency: string, getDatabase: GetDatabase): boolean {
  const website = agencyNamed(agency)?.website;
  return website?.isOptional
    ? getDatabase()?.getPreference('uploads.adobeMethod') === 'browser'
    : website !== undefined;
}
