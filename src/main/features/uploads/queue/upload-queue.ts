import type { Stats } from 'node:fs';
import type { AssetRecord, TechnicalMetadata } from '../../../../shared/records/asset.ts';
import type { UploadFailureDiagnostic, UploadJob } from '../../../../shared/records/upload.ts';
import type { UploadLog } from '../../../diagnostics/upload-diagnostics.ts';
import type { Transfers } from '../../../integrations/transports/types.ts';
import type { Caller, WorkspaceGroup } from '../../../ipc/caller.ts';
import type { PageMessages } from '../../../ipc/page-messages.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import type { HashFile } from '../../../platform/hash-file.ts';
import type { AgencyConnections } from '../../agencies/types.ts';
import type { Portals } from '../../portals/types.ts';
import type { AgencyCopies } from '../agency-copies.ts';
import type { SilentCopies } from '../silent-copies.ts';
import { createFileSender } from './agency-files.ts';
import { createAwayFolders } from './away-folders.ts';
import { createUploadCheck, type GettyKeywordLibrary } from './check-upload.ts';
import { createAgencyConnectionCheck } from './connection-check.ts';
import { createCsvBatches } from './csv-batches.ts';
import { createDelivery } from './deliver-upload.ts';
import { createInternetOutage } from './internet-outage.ts';
import { createJobRunner } from './job-runner.ts';
import { createLeftFiles } from './left-files.ts';
import { createNetworkCheck } from './network-check.ts';
import type { UploadOutcome } from './outcome-reporter.ts';
import { createPortalDeliveries } from './portal-delivery.ts';
import { createItemPreflight } from './preflight-item.ts';
import { createProcessorPass } from './processor-pass.ts';
import { createActiveUploads, createQueueState } from './queue-state.ts';
import { createRestingPlaces } from './resting-places.ts';
import { createServerDelivery } from './server-delivery.ts';
import { createSourceFiles } from './source-files.ts';
import { prepareUploadFile } from './upload-file.ts';
import { createUploadHandlers } from './upload-handlers.ts';
import { createUploadNews } from './upload-news.ts';

export interface UploadQueueDependencies extends AgencyConnections, Transfers, AgencyCopies {
  getDatabase: GetDatabase;
  messages: Pick<PageMessages, 'toAll'>;
  uploadLog: UploadLog;
  /** Hears what kept the queue from going on, and stands in no job: the library may be unable to take anything. */
  noteTrouble(error: unknown): void;
  getRecentFailedUploadDiagnostics(): UploadFailureDiagnostic[];
  discardUploadDiagnostic(jobId: number): void;
  portals: Portals;
  silentCopies: Pick<SilentCopies, 'createSilentVideoUploadCopy' | 'cleanupUnusedSilentVideoCopies'>;
  inspectAsset(path: string): Promise<AssetRecord | null>;
  settleWords(path: string): Promise<Stats>;
  /** Where the file is by now that the caller's page names by this path. */
  now(caller: Caller, path: string): string;
  /** Tells all windows what has become of a file at its agencies. */
  tellStatuses(path: string): void;
  readTechnicalMetadata(path: string): Promise<TechnicalMetadata>;
  /** Null until the keyword services exist. */
  getGettyKeywordLibrary(): GettyKeywordLibrary | null;
  hashFile: HashFile;
  isAccountAuthenticated(): boolean;
  reportUploadOutcome(job: UploadJob, outcome: UploadOutcome): void;
  internetAvailable?(): Promise<boolean>;
}

export interface UploadQueue {
  handlers: WorkspaceGroup<'uploads'>;
  /** One look at the queue: starts what may start. */
  processUploadQueue(): Promise<void>;
  /** What the program knew of a pause and an outage when it ended. */
  restoreState(isPaused: boolean, outageSince: string | null): void;
  /** Ends the uploads without changing the user's choice: the next start goes on with them. */
  pauseForShutdown(): void;
  /** Nobody is signed in any more. */
  lockForAccount(): void;
  isPaused(): boolean;
  /** Whether an upload to this agency's server has signed in, as soon as that is known; false when there is none. */
  isUploadingTo(agency: string): Promise<boolean>;
  /** The user has entered a login anew: what waits for an agency need not wait any longer. */
  tryAtOnce(): void;
  pendingUploads(): Promise<unknown>[];
}

/** Sends queued files to their agencies: a few at a time, each once, through pauses, outages and restarts. */
export function createUploadQueue(dependencies: UploadQueueDependencies): UploadQueue {
  const { getDatabase, uploadLog, hashFile, inspectAsset, isAccountAuthenticated, silentCopies } = dependencies;
  const { uploadToAgency, uploadCredentialsForAgency, getReady } = dependencies;
  const state = createQueueState();
  const active = createActiveUploads();
  const news = createUploadNews(dependencies);
  const resting = createRestingPlaces();
  const awayFolders = createAwayFolders({ getDatabase, news });
  const { broadcastUploadUpdate } = news;

  const outage = createInternetOutage({
    internetAvailable: createNetworkCheck(dependencies),
    ...dependencies,
    state,
    news,
  });
  const sources = createSourceFiles(dependencies);
  const clearLeftFiles = createLeftFiles({ ...dependencies, active, news });
  const sendFile = createFileSender({ getDatabase, uploadToAgency, clearLeftFiles });
  const server = createServerDelivery({
    sendFile,
    uploadCredentialsForAgency,
    hashFile,
    getDatabase,
    active,
    broadcastUploadUpdate,
    noteSent(id) {
      active.noteSent(id);
      // First, the server waits for answers.
      setImmediate(() => void processUploadQueue());
    },
  });
  const runUploadJob = createJobRunner({
    ...dependencies,
    state,
    active,
    news,
    resting,
    awayFolders,
    isReadAhead: sources.isReadAhead,
    readSource: sources.readSource,
    handleInternetOutage: outage.handleInternetOutage,
    checkUpload: createUploadCheck(dependencies),
    clearLeftFiles,
    deliver: createDelivery({
      getDatabase,
      server,
      portals: createPortalDeliveries(dependencies),
      prepareFile: (upload) => prepareUploadFile(upload, { ...dependencies, ...silentCopies }),
    }),
  });
  const csvBatches = createCsvBatches({
    active,
    getDatabase,
    uploadLog,
    isAccountAuthenticated,
    uploadCredentialsForAgency,
    sendFile,
    hashFile,
    broadcastUploadUpdate,
  });
  const processUploadQueue = createProcessorPass({
    ...dependencies,
    state,
    active,
    outage,
    resting,
    awayFolders,
    readAhead: sources.readAhead,
    runUploadJob,
    otherSteps: [csvBatches.uploadCompletedVideoHiveCsv, csvBatches.uploadCompletedDreamstimeCsv, clearLeftFiles],
  });

  return {
    handlers: createUploadHandlers({
      ...dependencies,
      state,
      active,
      news,
      resting,
      getReady,
      cleanupUnusedSilentVideoCopies: silentCopies.cleanupUnusedSilentVideoCopies,
      processUploadQueue,
      clearLeftFiles,
      preflightItem: createItemPreflight({ ...dependencies, inspectAsset }),
      unconnectedAgencies: createAgencyConnectionCheck(getDatabase, uploadCredentialsForAgency),
    }),
    processUploadQueue,
    restoreState(isPaused, outageSince) {
      state.uploadsPaused = isPaused;
      state.internetOutageSince = outageSince;
    },
    pauseForShutdown() {
      state.uploadsPaused = true;
      state.isEnding = true;
      active.stop();
    },
    lockForAccount() {
      state.uploadPauseGeneration++;
      active.stop();
    },
    isPaused: () => state.uploadsPaused,
    isUploadingTo: active.isUploadingTo,
    tryAtOnce: () => resting.wake(),
    pendingUploads: active.pending,
  };
}
