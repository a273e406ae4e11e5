import { basename } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type {
  ListedUploadJob,
  PreflightResult,
  UploadFailureDiagnostic,
  UploadItem,
  UploadJob,
  UploadJobFilter,
  UploadStage,
} from '../../../../shared/records/upload.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import type { Transfers } from '../../../integrations/transports/types.ts';
import type { Caller, WorkspaceGroup } from '../../../ipc/caller.ts';
import type { GetDatabase, Library } from '../../../persistence/operations.ts';
import { settledWithin } from '../../../platform/settled-within.ts';
import type { ActiveUploads, QueueState } from './queue-state.ts';
import type { RestingPlaces } from './resting-places.ts';
import { createScheduling, type SchedulingDependencies } from './schedule-uploads.ts';
import type { UploadNews } from './upload-news.ts';

const STOP_MS = 3000;
/** Each commit waits for the disk; in between, others have their turn. */
const REMOVED_AT_ONCE = 500;
const UNFINISHED: UploadStage[] = ['uploading', 'waiting', 'planned', 'failed'];

interface HandlerDependencies extends Omit<SchedulingDependencies, 'requireLibrary'> {
  state: QueueState;
  active: ActiveUploads;
  news: UploadNews;
  resting: RestingPlaces;
  getDatabase: GetDatabase;
  getRecentFailedUploadDiagnostics(): UploadFailureDiagnostic[];
  /** Where the file is by now that the caller's page names by this path. */
  now(caller: Caller, path: string): string;
  preflightItem(item: UploadItem): Promise<PreflightResult>;
  cleanupUnusedSilentVideoCopies(): Promise<void>;
  /** Uploads will follow soon: what takes a moment to start does so meanwhile. */
  getReady?: Transfers['getReady'];
  /** Removes what nobody will go on with from the agencies' servers. */
  clearLeftFiles(): Promise<void>;
  processUploadQueue(): Promise<void>;
}

/** What the pages ask of the queue. A refusal reaches them as it was thrown, and the upload log too. */
export function createUploadHandlers(dependencies: HandlerDependencies): WorkspaceGroup<'uploads'> {
  const {
    state,
    active,
    news,
    resting,
    getDatabase,
    uploadLog,
    unconnectedAgencies,
    processUploadQueue,
    clearLeftFiles,
  } = dependencies;

  const requireLibrary = (): Library => {
    const library = getDatabase();
    if (!library) throw new Error(ui('The library database is unavailable.'));
    return library;
  };

  /** Asked with an open library; logs what it refuses. */
  const logged = async <Result>(event: string, details: Record<string, unknown>, work: () => Result) => {
    try {
      return await work();
    } catch (error) {
      uploadLog('warn', event, { ...details, reason: errorText(error) });
      throw error;
    }
  };

  const listJobs = (filter?: UploadJobFilter): ListedUploadJob[] => {
    const withMethod = (job: UploadJob): ListedUploadJob =>
      Object.assign(job, { uploadMethod: active.activeUploadMethods.get(job.id) ?? null });
    return (getDatabase()?.getUploadJobs(filter) ?? []).map(withMethod);
  };

  const scheduleUploads = createScheduling({ ...dependencies, requireLibrary });

  return {
    getUploadQueueItems: (_caller, filter) => getDatabase()?.getUploadQueueItems(filter) ?? [],

    getUploadJobs: (_caller, filter) => {
      if (!state.uploadsPaused) getDatabase()?.promoteDueUploadJobs();
      return listJobs(filter);
    },
    getUploadQueueChanges: (_caller, since) => {
      if (!state.uploadsPaused) getDatabase()?.promoteDueUploadJobs();
      const { latest, ids } = getDatabase()?.getUploadChanges(Number(since)) ?? { latest: -1, ids: null };
      if (!ids) return { latest, isWhole: true, jobs: listJobs({ stages: UNFINISHED }), gone: [] };
      const changed = ids.length > 0 ? listJobs({ stages: UNFINISHED, ids }) : [];
      const listed = new Set(changed.map(({ id }) => id));
      const running = listJobs({ stages: ['uploading'] }).filter(({ id }) => !listed.has(id));
      return { latest, isWhole: false, jobs: [...running, ...changed], gone: ids.filter((id) => !listed.has(id)) };
    },
    countUploadJobs: (_caller, filter) => getDatabase()?.countUploadJobs(filter) ?? 0,

    getRecentFailedUploadDiagnostics: dependencies.getRecentFailedUploadDiagnostics,
    preflightUploadItem: (_caller, item) => dependencies.preflightItem(item),
    getUnconnectedAgencies: (_caller, { sourcePath, agencies }) => unconnectedAgencies(String(sourcePath), agencies),

    getUploadsPaused: () => state.uploadsPaused,

    setUploadsPaused: async (_caller, paused) => {
      const hasChanged = state.uploadsPaused !== Boolean(paused);
      const activeTransfers = active.activeUploadClients.size;
      state.uploadsPaused = Boolean(paused);
      getDatabase()?.savePreference('uploads.paused', state.uploadsPaused);
      if (state.uploadsPaused) await stopUploads();
      if (hasChanged) uploadLog('info', state.uploadsPaused ? 'queue.paused' : 'queue.resumed', { activeTransfers });
      return state.uploadsPaused;
    },

    scheduleUploadJobs: async (caller, { files, ...plan }) => {
      if (!plan.scheduledAt && !state.uploadsPaused) dependencies.getReady?.();
      const named = files.map((file) => ({ ...file, sourcePath: dependencies.now(caller, file.sourcePath) }));
      const scheduled = await scheduleUploads({ files: named, ...plan });
      resting.wake(named.flatMap(({ agencies }) => agencies));
      tell(named);
      return scheduled;
    },

    runPlannedUploadsNow: async (_caller, input) => {
      const library = requireLibrary();
      const { all = false, jobIds, jobId } = input ?? {};
      const chosen = all === true ? null : Array.isArray(jobIds) ? jobIds : [Number(jobId)];
      return logged('queue.planned-items-start-now-rejected', { jobId: jobId ?? null, all: all === true }, () => {
        const moved = library.movePlannedUploadJobsToWaiting(chosen);
        const ids = moved.map(({ id }) => id);
        uploadLog('info', 'queue.planned-items-started-now', { count: moved.length, jobIds: ids });
        resting.wake(moved.map(({ agency }) => agency));
        tell(moved);
        void processUploadQueue();
        return moved;
      });
    },

    reschedulePlannedUploadBatch: (_caller, { jobIds, scheduledAt }) => {
      const count = requireLibrary().reschedulePlannedUploadJobs(jobIds, scheduledAt);
      uploadLog('info', 'queue.planned-batch-rescheduled', { count, scheduledAt, jobIds });
      news.broadcastUploadUpdate();
      return { count, scheduledAt };
    },

    removeUploadQueueItem: async (_caller, entry) => {
      requireLibrary();
      const jobId = entry?.id ?? null;
      return logged('queue.remove-rejected', { jobId, agency: entry?.agency ?? null }, async () => {
        await endOf(jobId);
        const removed = requireLibrary().removeUploadQueueItem(entry);
        // Not waited for, nor told: the server may be away, and each pass tries again.
        clearLeftFiles().catch(() => {});
        const { sourcePath, agency } = removed;
        uploadLog('info', 'queue.item-removed', { filename: basename(sourcePath), agency, jobId });
        tell([removed]);
        await dependencies.cleanupUnusedSilentVideoCopies();
        return removed;
      });
    },

    removeUploadQueueItems: async (_caller, entries) => {
      const removed: UploadItem[] = [];
      for (const { id = null } of entries) await endOf(id);
      for (let start = 0; start < entries.length; start += REMOVED_AT_ONCE) {
        const library = requireLibrary();
        library.inOneCommit(() => {
          for (const entry of entries.slice(start, start + REMOVED_AT_ONCE)) {
            try {
              removed.push(library.removeUploadQueueItem(entry));
            } catch (error) {
              const details = { jobId: entry.id ?? null, agency: entry.agency ?? null, reason: errorText(error) };
              uploadLog('warn', 'queue.remove-rejected', details);
            }
          }
        });
        await nextTurn();
      }
      clearLeftFiles().catch(() => {});
      uploadLog('info', 'queue.items-removed', { count: removed.length });
      tell(removed);
      await dependencies.cleanupUnusedSilentVideoCopies();
      return removed.length;
    },

    retryUploadJob: async (_caller, id) => {
      const library = requireLibrary();
      const jobId = Number(id);
      return logged('queue.retry-rejected', { jobId }, () => {
        const job = library.getUploadJob(jobId);
        library.retryUploadJob(jobId);
        uploadLog('info', 'queue.retry-requested', { jobId, agency: job?.agency, filename: job?.filename });
        if (job) resting.wake([job.agency]);
        if (job) tell([job]);
        return true as const;
      });
    },

    tryAgencyAtOnce: (_caller, agency) => {
      resting.wake([agency]);
      void processUploadQueue();
    },
  };

  /** A job that was paused a moment ago may just be getting its final name on the server. */
  async function endOf(jobId: number | null): Promise<void> {
    const task = jobId === null ? undefined : active.activeUploadTasks.get(jobId);
    const code = task && getDatabase()?.getUploadJob(task.id)?.failureCode;
    if (code === 'paused' || code === 'interrupted') await settledWithin(active.pending(), STOP_MS);
  }

  async function stopUploads(): Promise<void> {
    // First: whoever is stopped must see that it was a pause.
    state.uploadPauseGeneration++;
    active.stop();
    const running = getDatabase()?.getUploadJobs({ stages: ['uploading'] }) ?? [];
    if (getDatabase()?.deferUploadingJobsForPause()) tell(running);
    await settledWithin(active.pending(), STOP_MS);
  }

  function tell(items: readonly Pick<UploadItem, 'sourcePath'>[]): void {
    void news.broadcastUploadAssetStates(items);
    if (items.length > 0) news.broadcastUploadUpdate();
  }
}
