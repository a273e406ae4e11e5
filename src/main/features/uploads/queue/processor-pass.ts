import { adobeStock } from '../../../../shared/agencies/adobe-stock.ts';
import { amazingAerials } from '../../../../shared/agencies/amazing-aerials.ts';
import { gettyImages } from '../../../../shared/agencies/getty-images.ts';
import type { UploadSettings } from '../../../../shared/records/upload.ts';
import { isRetriedByItself } from '../../../../shared/rules/upload-retries.ts';
import { errorText, isRecord } from '../../../../shared/values.ts';
import type { UploadLog } from '../../../diagnostics/upload-diagnostics.ts';
import type { Transfers } from '../../../integrations/transports/types.ts';
import type { GetDatabase, Library, QueuedUpload } from '../../../persistence/operations.ts';
import type { PortalUploaders } from '../../portals/types.ts';
import type { AwayFolders } from './away-folders.ts';
import type { InternetOutage } from './internet-outage.ts';
import { nextUploads } from './next-uploads.ts';
import type { ActiveUploads, QueueState, UploadTask } from './queue-state.ts';
import type { RestingPlaces } from './resting-places.ts';

const FIRST_RETRY_MS = 15_000;
const LATEST_RETRY_MS = 300_000;

interface PassDependencies {
  state: QueueState;
  active: ActiveUploads;
  outage: InternetOutage;
  resting: RestingPlaces;
  awayFolders: Pick<AwayFolders, 'lookForThem'>;
  getDatabase: GetDatabase;
  uploadLog: UploadLog;
  noteTrouble(error: unknown): void;
  isAccountAuthenticated(): boolean;
  setUploadSpeedLimit: Transfers['setUploadSpeedLimit'];
  portals: Pick<
    PortalUploaders,
    'closeAdobeBrowserIfIdle' | 'closeGettyBrowserIfIdle' | 'closeAmazingAerialBrowserIfIdle'
  >;
  /** Makes files ready whose turn comes soon. */
  readAhead(paths: readonly string[]): void;
  /** True when the job has changed: then others may start. */
  runUploadJob(id: number): Promise<boolean>;
  /** Those that send metadata tables, and clear away what was left; each decides itself whether its time has come. */
  otherSteps: readonly (() => Promise<void>)[];
}

/** Looks at the queue and starts what may start. Run every second, and whenever an upload has ended. */
export function createProcessorPass(dependencies: PassDependencies): () => Promise<void> {
  const { state, active, outage, getDatabase, uploadLog, isAccountAuthenticated, portals } = dependencies;
  /** Refused retries, so that each is logged once. */
  const refused = new Set<number>();
  let isRunning = false;
  let isWantedAgain = false;
  /** A job has been left as it was, for another one to end. */
  let isJobHeldUp = false;

  return processUploadQueue;

  async function processUploadQueue(): Promise<void> {
    const library = getDatabase();
    if (!isAccountAuthenticated() || !library) return;
    if (isRunning) {
      isWantedAgain = true;
      return;
    }
    tellPortals(library.getQueuedUploads());
    if (state.uploadsPaused) return;
    isRunning = true;
    try {
      const count = library.promoteDueUploadJobs();
      if (count > 0) uploadLog('info', 'queue.planned-items-due', { count });
      if (await outage.isOver()) startUploads();
    } catch (error) {
      reportFailure(error);
    } finally {
      isRunning = false;
    }
    if (isWantedAgain) {
      isWantedAgain = false;
      await processUploadQueue();
    }
  }

  /** Their hidden windows close when nothing of theirs is left. */
  function tellPortals(jobs: readonly QueuedUpload[]): void {
    const agencies = new Set(jobs.map(({ agency }) => agency));
    portals.closeAdobeBrowserIfIdle(agencies.has(adobeStock.name));
    portals.closeGettyBrowserIfIdle(agencies.has(gettyImages.name));
    portals.closeAmazingAerialBrowserIfIdle(agencies.has(amazingAerials.name));
  }

  function startUploads(): void {
    const library = getDatabase();
    // The internet may have been looked for meanwhile.
    if (!library || !isAccountAuthenticated() || state.uploadsPaused) return;
    const settings = readUploadSettings(library);
    dependencies.setUploadSpeedLimit(settings.speedLimitMbps);
    putBackOrphans(library);
    if (settings.retryFailed !== false) retryFailed(library);
    const conditions = {
      settings,
      adobeByBrowser: library.getPreference('uploads.adobeMethod') === 'browser',
      isResting: dependencies.resting.isServerResting,
      placesFor: dependencies.resting.placesFor,
    };
    const { now, soon } = nextUploads(library.getQueuedUploads(), active.activeUploadTasks, conditions);
    for (const job of now) start(job);
    dependencies.readAhead(soon.map(({ sourcePath }) => sourcePath));
    dependencies.awayFolders.lookForThem().catch(reportFailure);
    // Not waited for: a table may take minutes, and photos could go out meanwhile.
    for (const step of dependencies.otherSteps) step().catch(reportFailure);
  }

  function start({ id, agency, mediaKind }: QueuedUpload): void {
    const task: UploadTask = { id, agency, mediaKind };
    active.activeUploadTasks.set(id, task);
    const run = async () => {
      try {
        return await dependencies.runUploadJob(id);
      } finally {
        active.activeUploadTasks.delete(id);
      }
    };
    const goOn = (hasChanged: boolean) => {
      // It would be tried again at once, for ever.
      if (!hasChanged) isJobHeldUp = true;
      // The next one has started when all of this one was sent.
      else if (!task.isSent || isJobHeldUp) {
        isJobHeldUp = false;
        void processUploadQueue();
      }
    };
    active.follow(run().then(goOn, reportFailure));
  }

  /** What ended without a word, as on a full disk, is not running any more. */
  function putBackOrphans(library: Library): void {
    for (const { id, stage } of library.getQueuedUploads()) {
      if (stage === 'uploading' && !active.activeUploadTasks.has(id)) library.deferInterruptedUpload(id);
    }
  }

  function reportFailure(error: unknown): void {
    console.warn('Upload queue processing error:', errorText(error));
    dependencies.noteTrouble(error);
  }

  function retryFailed(library: Library): void {
    for (const job of library.getQueuedUploads()) {
      const delayMs = retryDelay(job);
      if (delayMs === null || library.isUploadSuperseded(job.id)) continue;
      const details = { jobId: job.id, agency: job.agency };
      try {
        library.retryUploadJob(job.id);
        refused.delete(job.id);
        uploadLog('info', 'queue.automatic-retry', { ...details, retryCount: job.retryCount, delayMs });
      } catch (error) {
        if (refused.has(job.id)) continue;
        refused.add(job.id);
        uploadLog('warn', 'queue.automatic-retry-rejected', { ...details, reason: errorText(error) });
      }
    }
  }
}

/** How long a failed job has waited for its next attempt; null when there is none, or none yet. */
function retryDelay(job: QueuedUpload): number | null {
  const { retryCount, finishedAt } = job;
  if (!isRetriedByItself(job) || !finishedAt) return null;
  const delayMs = Math.min(LATEST_RETRY_MS, FIRST_RETRY_MS * 2 ** Math.max(0, retryCount - 1));
  const waitedMs = Date.now() - Date.parse(finishedAt);
  // The clock may have been set back since.
  return waitedMs >= delayMs || waitedMs < 0 ? delayMs : null;
}

/** As stored: fields may be missing. */
export function readUploadSettings(library: Pick<Library, 'getPreference'>): Partial<UploadSettings> {
  const stored = library.getPreference('uploads.settings');
  return isRecord(stored) ? stored : {};
}
