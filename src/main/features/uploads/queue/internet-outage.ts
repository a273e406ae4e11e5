import type { UploadJob } from '../../../../shared/records/upload.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import type { UploadLog } from '../../../diagnostics/upload-diagnostics.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import type { QueueState } from './queue-state.ts';
import type { UploadNews } from './upload-news.ts';

const PROBE_MS = 15_000;
const HOUR_MS = 3_600_000;
/** A longer pause between two probes means that the computer slept. */
const WATCHED_MS = 60_000;
const PREFERENCE = 'uploads.network-outage-since';

interface OutageDependencies {
  state: QueueState;
  getDatabase: GetDatabase;
  uploadLog: UploadLog;
  news: Pick<UploadNews, 'broadcastUploadUpdate' | 'broadcastUploadAssetStates'>;
  internetAvailable(): Promise<boolean>;
}

export type InternetOutage = ReturnType<typeof createInternetOutage>;

/** Holds the queue while the internet is away, for at most an hour. */
export function createInternetOutage(dependencies: OutageDependencies) {
  const { state, getDatabase, uploadLog, internetAvailable } = dependencies;
  const { broadcastUploadUpdate, broadcastUploadAssetStates } = dependencies.news;
  let probe: Promise<boolean> | null = null;
  let lastProbeAt = 0;

  return { probeInternet, handleInternetOutage, isOver };

  /** Whoever asks meanwhile shares the answer. */
  function probeInternet(): Promise<boolean> {
    probe ??= internetAvailable().finally(() => {
      probe = null;
    });
    lastProbeAt = Date.now();
    return probe;
  }

  /**
   * A job has failed with a network error: true when the internet is to blame, and the job waits until it is back
   * together with all others.
   */
  async function handleInternetOutage(
    { id, agency, filename }: Pick<UploadJob, 'id' | 'agency' | 'filename'>,
    error: unknown,
    isStillWanted: () => boolean,
  ): Promise<boolean> {
    if (await probeInternet()) return false;
    if (!isStillWanted()) return false;
    const cause = errorText(error) || 'Transfer network error';
    uploadLog('warn', 'network.connection-unavailable', { jobId: id, agency, filename, cause });
    const since = state.internetOutageSince ?? startOutage();
    const reason = ui('Internet connection unavailable; probing for recovery for up to one hour.');
    getDatabase()?.deferUploadForNetwork(id, since, reason);
    broadcastUploadUpdate();
    return true;
  }

  function startOutage(): string {
    const since = new Date().toISOString();
    state.internetOutageSince = since;
    uploadLog('warn', 'network.probing-started', { since, timeoutMs: HOUR_MS });
    getDatabase()?.savePreference(PREFERENCE, since);
    getDatabase()?.markAllWaitingForNetwork(since);
    return since;
  }

  function endOutage(): void {
    state.internetOutageSince = null;
    getDatabase()?.savePreference(PREFERENCE, null);
  }

  /** Asked before every pass: false while the queue has to wait. */
  async function isOver(): Promise<boolean> {
    const since = state.internetOutageSince;
    if (!since) return true;
    // As after sleep, nobody knows how long it was when the clock was set back.
    const unwatchedMs = Math.abs(Date.now() - lastProbeAt);
    if (unwatchedMs < PROBE_MS) return false;
    const ageMs = Date.now() - Date.parse(since);
    if (await probeInternet()) {
      endOutage();
      uploadLog('info', 'network.connection-restored', { previousOutageSince: since });
      getDatabase()?.clearNetworkWaits();
      broadcastUploadUpdate();
      return true;
    }
    // After sleep the network needs a moment, and nobody has looked for it during the hour.
    if (ageMs < HOUR_MS || unwatchedMs > WATCHED_MS) return false;
    endOutage();
    failHeldJobs();
    return true;
  }

  function failHeldJobs(): void {
    const library = getDatabase();
    const held = library?.getUploadJobs({ stages: ['waiting'] }).filter(({ failureCode }) => failureCode === 'network');
    library?.failNetworkWaitingJobs(
      ui('Internet connection was unavailable for one hour. These files failed and can be retried.'),
    );
    if (!held?.length) return;
    void broadcastUploadAssetStates(held);
    broadcastUploadUpdate();
  }
}
