/*
 * Wires the upload queue to the database, the media services, the agency connections and the
 * worker scripts that transfer and hash files. The outcome reporter is built first, because the
 * queue hands it each result through `enqueue`; the caller gets both, since the reporter has to be
 * flushed from outside. The database comes as a getter and is looked up at each use.
 */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import type { UploadLog } from '../diagnostics/upload-diagnostics.ts';
import type { AccountService } from '../features/account/types.ts';
import type { AgencyConnections } from '../features/agencies/types.ts';
import { createAgencyCopies } from '../features/uploads/agency-copies.ts';
import { createOutcomeReporter } from '../features/uploads/queue/outcome-reporter.ts';
import { createUploadQueue, type UploadQueueDependencies } from '../features/uploads/queue/upload-queue.ts';
import { createTransferThread } from '../integrations/transports/transfer-thread.ts';
import type { GetDatabase } from '../persistence/operations.ts';
import { createWorkerClient } from '../platform/worker-client.ts';
import type { createMediaServices } from './media-services.ts';

const TRANSFERS = 'src/main/integrations/transports/transfers.worker.js';
const HASHES = 'src/main/platform/hash-file.worker.js';

interface Dependencies
  extends Pick<
    UploadQueueDependencies,
    | 'messages'
    | 'noteTrouble'
    | 'portals'
    | 'silentCopies'
    | 'getRecentFailedUploadDiagnostics'
    | 'discardUploadDiagnostic'
    | 'getGettyKeywordLibrary'
  > {
  appRoot: string;
  getDatabase: GetDatabase;
  uploadLog: UploadLog;
  account: Pick<AccountService, 'isAuthenticated' | 'isOnline' | 'reportUploadResult'>;
  media: ReturnType<typeof createMediaServices>;
  connections: AgencyConnections;
}

/** The upload queue with everything that it sends files by. */
export function createUploadServices(dependencies: Dependencies) {
  // `shared` keeps whatever is not named here, including `uploadLog`, and goes to the queue
  // unchanged. A new dependency of the queue therefore needs only its entry in the interface.
  const { appRoot, getDatabase, account, media, connections, ...shared } = dependencies;
  const outcomes = createOutcomeReporter({
    getDatabase,
    send: account.reportUploadResult,
    isOnline: account.isOnline,
    // Job 17 of installation "abc" becomes "abc:17". Job ids alone could repeat between
    // installations, and a stored installation id keeps the result the same for a job reported
    // again.
    operationIdFor: ({ id }) => `${installationId(getDatabase)}:${id}`,
    log: (_level, event, details) => console.warn('[upload statistics]', event, details),
  });
  const { assets, embedded, readTechnicalMetadata } = media;
  // Later entries win over earlier ones of the same name, so the spreads come first and the
  // explicit entries have the last word.
  const queue = createUploadQueue({
    ...shared,
    ...createTransferThread(() => new Worker(join(appRoot, TRANSFERS))),
    ...createAgencyCopies({ ...embedded, readTechnicalMetadata }),
    ...connections,
    getDatabase,
    readTechnicalMetadata,
    inspectAsset: assets.inspectAsset,
    settleWords: assets.settleWords,
    now: assets.now,
    tellStatuses: assets.tellStatuses,
    hashFile: createWorkerClient(join(appRoot, HASHES)),
    isAccountAuthenticated: account.isAuthenticated,
    reportUploadOutcome: outcomes.enqueue,
  });
  return { queue, outcomes };
}

/** Made when it is first needed. */
function installationId(getDatabase: GetDatabase): string {
  // A missing, empty or non-text value counts as not set. Without a database nothing can be saved,
  // and each call then returns a different id.
  const stored = getDatabase()?.getPreference('account.installationId');
  if (typeof stored === 'string' && stored !== '') return stored;
  const id = randomUUID();
  getDatabase()?.savePreference('account.installationId', id);
  return id;
}
