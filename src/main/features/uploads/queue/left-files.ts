import type { UploadJob } from '../../../../shared/records/upload.ts';
import { VIDEO_EXTENSIONS } from '../../../../shared/rules/media-types.ts';
import { errorText } from '../../../../shared/values.ts';
import type { UploadLog } from '../../../diagnostics/upload-diagnostics.ts';
import type { Transfers } from '../../../integrations/transports/types.ts';
import type { GetDatabase, UnsettledFile } from '../../../persistence/operations.ts';
import { extensionOf } from '../../../platform/file-names.ts';
import type { AgencyConnections } from '../../agencies/types.ts';
import { stageOf } from './agency-files.ts';
import { goesByBrowser } from './job-runner.ts';
import { readUploadSettings } from './processor-pass.ts';
import type { ActiveUploads } from './queue-state.ts';
import type { UploadNews } from './upload-news.ts';

const REST_MS = 60_000;

interface LeftFileDependencies {
  active: Pick<ActiveUploads, 'activeUploadClients' | 'lock'>;
  getDatabase: GetDatabase;
  uploadLog: UploadLog;
  uploadCredentialsForAgency: AgencyConnections['uploadCredentialsForAgency'];
  uploadToAgency: Transfers['uploadToAgency'];
  news: Pick<UploadNews, 'broadcastUploadUpdate' | 'broadcastUploadAssetState'>;
}

/**
 * Removes from the agencies what no job will go on with. Where the answer to the last step of an upload was lost, it
 * finds out what has become of the file: a job whose file did arrive is completed.
 */
export function createLeftFiles(dependencies: LeftFileDependencies): () => Promise<void> {
  const { active, getDatabase, uploadLog, uploadToAgency, news } = dependencies;
  const restUntil = new Map<string, number>();
  let clearing: Promise<void> | null = null;

  return () => {
    clearing ??= clearAll()
      .catch((error) => console.warn('Unable to clear away what was left at the agencies:', errorText(error)))
      .finally(() => {
        clearing = null;
      });
    return clearing;
  };

  async function clearAll(): Promise<void> {
    const tried = new Set<string>();
    for (;;) {
      const file = nextOf(tried);
      if (!file) return;
      const release = active.lock(file.agency, [`#${file.jobId}`, file.name]);
      if (!release) continue;
      try {
        await clear(file);
      } catch (error) {
        restUntil.set(file.agency, performance.now() + REST_MS);
        uploadLog('warn', 'remote.cleanup-failed', { agency: file.agency, message: errorText(error) });
      } finally {
        active.activeUploadClients.delete('cleanup');
        release();
      }
    }
  }

  /** More may have been left meanwhile. */
  function nextOf(tried: Set<string>): UnsettledFile | undefined {
    const library = getDatabase();
    const left = library?.getUnsettledFiles(readUploadSettings(library).retryFailed !== false) ?? [];
    const next = left.find(
      ({ jobId, part, agency }) =>
        !tried.has(`${jobId} ${part}`) &&
        performance.now() >= (restUntil.get(agency) ?? 0) &&
        !goesByBrowser(agency, getDatabase),
    );
    if (next) tried.add(`${next.jobId} ${next.part}`);
    return next;
  }

  async function clear(file: UnsettledFile): Promise<void> {
    const { jobId, part, agency, folder, name, size, fingerprint } = file;
    const mediaKind = VIDEO_EXTENSIONS.has(extensionOf(name)) ? 'video' : 'photo';
    const id = part === 'picture' ? `${jobId}-jpeg` : jobId;
    const { recovered } = await uploadToAgency({
      job: { id, agency, mediaKind, filename: name, sourcePath: '', fileSizeBytes: size, fingerprint },
      credentials: await dependencies.uploadCredentialsForAgency(agency, mediaKind),
      remoteName: name,
      remoteFolder: folder,
      known: { own: { stage: stageOf(file), size, isSame: true } },
      ending: file.isLeft && part === 'picture' ? 'clear' : 'settle',
      onClient: (client) => void active.activeUploadClients.set('cleanup', client),
      onProgress: () => {},
      onResume: () => {},
      onStage: (stage) => getDatabase()?.changeAgencyFiles([jobId], part, stage === 'gone' ? null : stage),
    });
    if (!recovered) return forgetSuperseded(jobId);
    getDatabase()?.changeAgencyFiles([jobId], part, part === 'picture' && !file.isLeft ? 'alone' : 'there');
    const job = getDatabase()?.getUploadJob(jobId);
    if (part === 'file' && job && job.stage !== 'completed') complete(job, size);
  }

  /** A failed job that the user has sent anew was only kept until this was known. */
  function forgetSuperseded(id: number): void {
    const library = getDatabase();
    if (library?.getUploadJob(id)?.stage === 'failed' && library.isUploadSuperseded(id))
      library.removeUploadQueueItem({ id });
  }

  function complete(job: UploadJob, bytesSent: number): void {
    const library = getDatabase();
    const { id, sourcePath, agency, filename } = job;
    const isRepeat = (other: UploadJob) => other.id !== id && other.agency === agency && !other.allowDuplicateUpload;
    library?.inOneCommit(() => {
      // Whoever has sent it once more meanwhile need not wait for a refusal.
      const repeats = library.getUploadJobs({ sourcePath, stages: ['waiting', 'planned'] }).filter(isRepeat);
      for (const repeat of repeats) library.removeUploadQueueItem(repeat);
      library.completeUploadJob(id, bytesSent);
    });
    uploadLog('info', 'job.completed', { jobId: id, agency, filename, bytesSent, recovered: true });
    news.broadcastUploadAssetState(job);
    news.broadcastUploadUpdate();
  }
}
