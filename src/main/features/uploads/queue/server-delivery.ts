import type { PreflightInfo, UploadJob } from '../../../../shared/records/upload.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import type { TransferOptions, Transfers, UploadCredentials } from '../../../integrations/transports/types.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import type { HashFile } from '../../../platform/hash-file.ts';
import { createLastReading } from '../../../platform/last-reading.ts';
import type { AgencyConnections } from '../../agencies/types.ts';
import { type ClaimedUpload, type Delivery, goesByBrowser } from './job-runner.ts';
import type { ActiveUploads } from './queue-state.ts';
import { isDreamstimeVector, isPaired, remoteTargetOf } from './remote-target.ts';
import { failureCodeOf, UploadFailure } from './upload-failure.ts';
import type { UploadFile } from './upload-file.ts';
import type { UploadNews } from './upload-news.ts';
import { requireCompanion, uploadVectorCompanion } from './vector-companion.ts';

const SAVED_EVERY_BYTES = 1_048_576;
const SAVED_EVERY_MS = 250;
const LOGGED_EVERY_PERCENT = 10;
const LOGGED_EVERY_MS = 30_000;

interface ServerDependencies {
  uploadToAgency: Transfers['uploadToAgency'];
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
  const { uploadToAgency, hashFile, active } = dependencies;

  /**
   * The user has allowed to send this photo once more, not to write over another one: cameras begin to count anew, and
   * two shoots have files of the same name.
   */
  const mayReplace = ({ id, allowDuplicateUpload }: UploadJob, remoteName: string): boolean =>
    Boolean(allowDuplicateUpload) && !dependencies.getDatabase()?.isNameOfOtherUpload(id, remoteName);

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

    /** What the server holds of a file that nobody will go on with would lie there for ever. */
    async removePartial(job: UploadJob, info: Pick<PreflightInfo, 'metadata'>): Promise<void> {
      if (job.bytesSent === 0 || goesByBrowser(job.agency, dependencies.getDatabase)) return;
      await uploadToAgency({
        ...remoteTargetOf(job, info),
        job: { ...job, fileSizeBytes: 0, isGivenUp: true },
        credentials: await dependencies.uploadCredentialsForAgency(job.agency, job.mediaKind),
        fingerprint: '',
        onClient: () => {},
        onProgress: () => {},
        onResume: () => {},
        verifySource: async () => {},
      });
    },

    async send(upload: ClaimedUpload, file: UploadFile, credentials: UploadCredentials): Promise<Delivery> {
      const { job, info, target, signal, log } = upload;
      const common = {
        credentials,
        onClient: (client: { close(): void }) => void active.activeUploadClients.set(job.id, client),
        onLog: (event: string, details: Record<string, unknown>) => {
          active.noteServer(job.id, event);
          log(event, details);
        },
      };
      const sendCompanion = () => uploadVectorCompanion(upload, common, { uploadToAgency, hashFile });
      const comesFirst = isDreamstimeVector(job);
      const isFollowed = isPaired(job) && !comesFirst;
      if (isFollowed) requireCompanion(info);
      if (comesFirst) await sendCompanion();
      const { keepLatest, ...progress } = createProgress(upload, file.size, dependencies);
      // Before a pause puts the job back.
      signal.addEventListener('abort', keepLatest, { once: true });
      const result = await uploadToAgency({
        ...common,
        ...target,
        job: {
          ...job,
          sourcePath: file.path,
          fileSizeBytes: file.size,
          fingerprint: file.fingerprint,
          allowDuplicateUpload: mayReplace(job, target.remoteName) ? 1 : 0,
          // Job numbers repeat in every library: what lies there from before the first byte is another job's.
          resetPartial: file.copy !== null || job.bytesSent === 0,
        },
        fingerprint: file.fingerprint,
        isMade: file.copy !== null,
        signal,
        onLog(event, details) {
          common.onLog(event, details);
          // The picture of a vector still has to follow.
          if (event === 'transfer.stream-complete' && !isFollowed) dependencies.noteSent(job.id);
        },
        ...createVerification(upload, file, hashFile),
        ...progress,
      }).catch((error) => {
        keepLatest();
        throw error;
      });
      if (isFollowed) {
        if (upload.isStopped()) throw new UploadFailure(ui('Upload paused by user.'), 'paused');
        await sendCompanion();
      }
      return result;
    },
  };
}

/** Nothing gets its name that is not the file which was checked. Of a copy, the source must be the same as well. */
function createVerification(
  { job, source }: ClaimedUpload,
  file: UploadFile,
  hashFile: HashFile,
): Pick<TransferOptions, 'onRead' | 'verifySource'> {
  const ofSource = file.copy && createLastReading(job.sourcePath, hashFile);
  return {
    onRead: () => ofSource?.begin(),
    async verifySource(sent) {
      if ((ofSource ? await ofSource.fingerprint() : sent) !== source.fingerprint) {
        const message = ui('Source file changed during transfer. The remote partial file was not finalized.');
        throw new UploadFailure(message, 'source-changed');
      }
      if (sent !== file.fingerprint) {
        throw new UploadFailure(ui('The temporary upload copy or package changed during transfer.'), 'source-changed');
      }
    },
  };
}

/** Stores what the server holds: by it, the next attempt knows its own file there. */
function createProgress(
  { job, log }: ClaimedUpload,
  size: number,
  { getDatabase, broadcastUploadUpdate }: ServerDependencies,
) {
  let stored = { bytes: job.bytesSent, at: Date.now() };
  let latest = 0;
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
    /** Without it, nobody would know the few bytes at the server for this job's own. */
    keepLatest(): void {
      if (latest > stored.bytes) store(latest);
    },
    onResume(bytes: number): void {
      log('transfer.offset-set', { bytes });
      store(bytes);
    },
    onProgress(bytes: number, mustBeStored = false): void {
      latest = bytes;
      if (mustBeStored || isDue(bytes)) store(bytes);
      const percent = size > 0 ? Math.min(100, Math.floor((bytes / size) * 100)) : 0;
      const isDone = percent === 100 && logged.percent < 100;
      const isNews = percent - logged.percent >= LOGGED_EVERY_PERCENT || Date.now() - logged.at >= LOGGED_EVERY_MS;
      if (!isDone && !isNews) return;
      log('transfer.progress', { percent, bytesSent: bytes, totalBytes: size });
      logged = { percent, at: Date.now() };
    },
  };
}
