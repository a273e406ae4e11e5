import { statSync } from 'node:fs';
import { basename } from 'node:path';
import type { BatchCache } from './batch-cache.ts';
import { type AttachedFile, PageLeft, untilReceived } from './deliver.ts';
import type { PageTraffic } from './page-traffic.ts';
import type { UploadRun } from './upload-window.ts';

interface SendingFile extends AttachedFile {
  size: number;
  changedAt: number;
  isNoted: boolean;
}

interface StillSending {
  begin(run: UploadRun, files: AttachedFile[], batchNames: string[]): void;
  /** A part of a file has gone out. */
  note(traffic: PageTraffic): void;
  /** Waits until the page can be left. */
  finish(run: UploadRun): Promise<void>;
  /** The run has seen to its files; what the page still sends stays. */
  release(traffic: PageTraffic): void;
}

/** What the page was given last. It sends that whatever becomes of the run, and leaving it would cut the files off. */
export function createStillSending(cache: BatchCache): StillSending {
  let current: { url: string; files: SendingFile[]; batchNames: string[] } | null = null;

  return {
    begin: ({ page }, files, batchNames) => {
      const sending = files.map((file) => ({ ...file, ...versionOf(file.path), isNoted: false }));
      current = { url: page.window.url(), files: sending, batchNames };
      // A page that was loaded anew sends nothing any more.
      const stopListening = page.window.on('loaded', () => {
        current = null;
        stopListening();
      });
    },
    note: (traffic) => {
      const news = current?.files.filter(({ size, isNoted }) => !isNoted && traffic.hasSent(size)) ?? [];
      if (news.length === 0) return;
      for (const file of news) file.isNoted = true;
      const sent = news.map((file) => file.sent);
      cache.updateFiles(sent, { isSent: true });
    },
    finish: async ({ page, traffic, ending }) => {
      if (current && page.window.url() === current.url) {
        // A copy made for the upload may be gone by now; then the page cannot go on.
        const names = current.files.filter(isUnchanged).map(({ path }) => basename(path));
        const { batchNames } = current;
        await untilReceived({ page, traffic, ending }, { names, batchNames }).catch((error) => {
          if (!(error instanceof PageLeft)) throw error;
        });
      }
      current = null;
    },
    release: (traffic) => {
      if (Number.isFinite(traffic.quietSince())) current = null;
    },
  };
}

function isUnchanged({ path, size, changedAt }: SendingFile): boolean {
  const now = versionOf(path);
  return now.size === size && now.changedAt === changedAt;
}

function versionOf(path: string): Pick<SendingFile, 'size' | 'changedAt'> {
  const found = statSync(path, { throwIfNoEntry: false });
  return { size: found?.size ?? 0, changedAt: found?.mtimeMs ?? 0 };
}
