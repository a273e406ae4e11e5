import { dirname } from 'node:path';
import { ui } from '../../../../shared/ui.ts';
import type { GetDatabase, QueuedUpload } from '../../../persistence/operations.ts';
import { exists } from '../../../platform/exists.ts';
import type { UploadNews } from './upload-news.ts';

const LOOK_EVERY_MS = 15_000;

interface Dependencies {
  getDatabase: GetDatabase;
  news: Pick<UploadNews, 'broadcastUploadUpdate'>;
}

export type AwayFolders = ReturnType<typeof createAwayFolders>;

/** Files whose folder is away, as with an unplugged disk, wait for it apart from all others. */
export function createAwayFolders({ getDatabase, news }: Dependencies) {
  let isLooking = false;
  let lookedAt = Number.NEGATIVE_INFINITY;

  const waitingJobs = (isWanted: (job: QueuedUpload) => boolean) =>
    getDatabase()
      ?.getQueuedUploads()
      .filter((job) => job.stage === 'waiting' && isWanted(job)) ?? [];
  const idsOf = (jobs: QueuedUpload[]) => jobs.map(({ id }) => id);

  return {
    hold(folder: string): void {
      const ids = idsOf(waitingJobs(({ sourcePath }) => dirname(sourcePath) === folder));
      getDatabase()?.holdForFolder(ids, ui('The folder of this file is not available. The upload waits for it.'));
      news.broadcastUploadUpdate();
    },
    /** Not waited for: a network disk may take minutes to say that it is away. */
    async lookForThem(): Promise<void> {
      if (isLooking || performance.now() - lookedAt < LOOK_EVERY_MS) return;
      const held = waitingJobs(({ failureCode }) => failureCode === 'folder-away');
      if (held.length === 0) return;
      isLooking = true;
      const release = async (folder: string) => {
        if (!(await exists(folder))) return;
        getDatabase()?.clearFolderWaits(idsOf(held.filter(({ sourcePath }) => dirname(sourcePath) === folder)));
        news.broadcastUploadUpdate();
      };
      const folders = new Set(held.map(({ sourcePath }) => dirname(sourcePath)));
      await Promise.all([...folders].map(release)).finally(() => {
        lookedAt = performance.now();
        isLooking = false;
      });
    },
  };
}
