import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import type { TransferClient, UploadCredentials } from '../../../integrations/transports/types.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import type { HashFile } from '../../../platform/hash-file.ts';
import type { AgencyConnections } from '../../agencies/types.ts';
import type { SendFile, SentFile } from './agency-files.ts';
import type { ClaimedUpload, Delivery } from './job-runner.ts';
import type { ActiveUploads } from './queue-state.ts';
import { isDreamstimeVector, isPaired } from './remote-target.ts';
import { failureCodeOf, UploadFailure } from './upload-failure.ts';
import type { UploadFile } from './upload-file.ts';
import type { UploadNews } from './upload-news.ts';
import { requireCompanion, vectorCompanion } from './vector-companion.ts';

const SAVED_EVERY_BYTES = 1_048_576;
const SAVED_EVERY_MS = 250;
const LOGGED_EVERY_PERCENT = 10;
const LOGGED_EVERY_MS = 30_000;

interface ServerDependencies {
  sendFile: SendFile;
  uploadCredentialsForAgency: AgencyConnections['uploadCredentialsForAgency'];
  hashFile: HashFile;
  getDatabase: GetDatabase;
  active: Pick<ActiveUploads, 'activeUploadClients' | 'noteServer'>;
  broadcastUploadUpdate: UploadNews['broadcastUploadUpdate'];
  /** The server has all of this job's file: only the name is missing. */
  noteSent(id: number): void;
}

/** Sends files to the agencies' servers. */
export function createServerDelivery(dependencies: ServerDependencies) {
  const { sendFile, hashFile, active } = dependencies;
  return {
    async signIn({ job, log }: ClaimedUpload): Promise<UploadCredentials> {
      const login = await dependencies.uploadCredentialsForAgency(job.agency, job.mediaKind).catch((error) => {
        if (error?.code === 'ENOENT') return null;
        // As with a locked keychain: no other file could go either.
        throw failureCodeOf(error) ? error : new UploadFailure(errorText(error), 'agency-connection');
      });
      if (!login?.username || !login.password) {
        const message = ui`Credentials required for ${job.agency}. Add and test them in Agency settings.`;
        throw new UploadFailure(message, 'credentials');
      }
      log('credentials.available', { credentialsPresent: true });
      return login;
    },

    async send(upload: ClaimedUpload, file: UploadFile, credentials: UploadCredentials): Promise<Delivery> {
      const { job, info, target, signal, log } = upload;
      const { path, size, fingerprint } = file;
      const { id, agency, mediaKind, filename } = job;
      const own: SentFile = {
        ...{ part: 'file', jobIds: [id], agency, mediaKind, filename, path, size, fingerprint, target },
        isRepeat: Boolean(job.allowDuplicateUpload),
      };
      const common = {
        credentials,
        signal,
        onClient: (client: TransferClient) => void active.activeUploadClients.set(id, client),
        onLog(event: string, details: Record<string, unknown>) {
          active.noteServer(id, event);
          log(event, details);
        },
      };
      const { keepLatest, ...progress } = createProgress(upload, size, dependencies);
      // Before a pause puts the job back.
      signal.addEventListener('abort', keepLatest, { once: true });
      // A vector and its picture are one delivery: it gets its name only when the picture has arrived.
      if (isPaired(job)) {
        requireCompanion(info);
        if (!isDreamstimeVector(job)) await sendFile(own, { ...common, ...progress, isHeld: true });
        if (upload.isStopped()) throw new UploadFailure(ui('Upload paused by user.'), 'paused');
        await sendFile(await vectorCompanion(upload, hashFile), common);
      }
      const onLog = (event: string, details: Record<string, unknown>) => {
        common.onLog(event, details);
        if (event === 'transfer.stream-complete') dependencies.noteSent(id);
      };
      return sendFile(own, { ...common, ...progress, onLog });
    },
  };
}

/** Stores what the server holds, for whoever looks at the queue. */
function createProgress(
  { job, log }: ClaimedUpload,
  size: number,
  { getDatabase, broadcastUploadUpdate }: ServerDependencies,
) {
  let latest = 0;
  let stored = { bytes: job.bytesSent, at: Date.now() };
  let logged = { percent: -1, at: 0 };

  const store = (bytes: number) => {
    if (bytes !== stored.bytes) getDatabase()?.updateUploadProgress(job.id, bytes);
    stored = { bytes, at: Date.now() };
    broadcastUploadUpdate();
  };
  /** Each time costs a commit: photos are often sent in less time than between two of them. */
  const isDue = (bytes: number) =>
    bytes - stored.bytes >= SAVED_EVERY_BYTES && Date.now() - stored.at >= SAVED_EVERY_MS;

  return {
    keepLatest(): void {
      if (latest > stored.bytes) store(latest);
    },
    onResume(bytes: number): void {
      log('transfer.offset-set', { bytes });
      store(bytes);
    },
    onProgress(bytes: number): void {
      latest = bytes;
      if (isDue(bytes)) store(bytes);
      const percent = size > 0 ? Math.min(100, Math.floor((bytes / size) * 100)) : 0;
      const isDone = percent === 100 && logged.percent < 100;
      const isNews = percent - logged.percent >= LOGGED_EVERY_PERCENT || Date.now() - logged.at >= LOGGED_EVERY_MS;
      if (!isDone && !isNews) return;
      log('transfer.progress', { percent, bytesSent: bytes, totalBytes: size });
      logged = { percent, at: Date.now() };
    },
  };
}
