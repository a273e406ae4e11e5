import { access } from 'node:fs/promises';
import { join } from 'node:path';
import type { DesktopWindow } from '../../../../desktop/types.ts';
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import type { FolderChange, FolderScanResult } from '../../../../shared/records/folder.ts';
import { errorText } from '../../../../shared/values.ts';
import type { Caller, WorkspaceGroup } from '../../../ipc/caller.ts';
import type { PageMessages } from '../../../ipc/page-messages.ts';
import { checkReadable, countUnreadableNames, getDirectSubfolders } from '../folder-listing.ts';
import type { createFolderScan } from './folder-scan.ts';
import { type FolderWatch, watchFolder } from './folder-watch.ts';
import { createScanEvents, type ScanContext } from './scan-context.ts';
import { createToldAssets } from './told-assets.ts';

/** Lives as long as the page shows the folder. */
interface DirectoryScan {
  windowId: number;
  requestId: string;
  cancelled: boolean;
  /** Follows what becomes of the folder. */
  watch?: FolderWatch;
}

interface DirectoryRequestDependencies extends ReturnType<typeof createFolderScan> {
  messages: PageMessages;
  /** Begins with the pictures that the page will ask for. */
  drawAhead?(window: DesktopWindow, paths: readonly string[]): void;
}

/** A page has one scan at a time: loading a folder cancels the scan before. */
export function createDirectoryRequests({
  messages,
  drawAhead,
  discoverMedia,
  readNews,
  findDeleted,
}: DirectoryRequestDependencies): Pick<WorkspaceGroup<'assets'>, 'loadDirectory' | 'cancelDirectoryScan'> {
  const activeDirectoryScans = new Set<DirectoryScan>();
  return {
    async loadDirectory({ window }: Caller, directory, requestId, batchSize, sortMode, listens) {
      if (typeof directory !== 'string') return null;
      cancel(({ windowId }) => windowId === window.id);
      const job: DirectoryScan = { windowId: window.id, requestId, cancelled: false };
      activeDirectoryScans.add(job);
      job.watch = follow(directory, window, job);
      const onFirstAssets = (records: readonly AssetRecord[]) =>
        drawAhead?.(
          window,
          records.map(({ path }) => path),
        );
      const told = createToldAssets();
      const events = createScanEvents(messages, window, { directory, requestId }, onFirstAssets, told.note);
      const scan: ScanContext = { events, window, isCancelled: () => job.cancelled, since: performance.now() };
      const cancelled = (assets: AssetRecord[]): FolderScanResult => ({
        directory,
        folders: [],
        assets,
        cancelled: true,
      });
      try {
        await checkReadable(directory);
        const { count, latest } = await discoverMedia(directory, scan, batchSize, sortMode);
        if (job.cancelled) return cancelled(listens ? [] : await latest());
        // Its disk may have gone meanwhile.
        await access(directory);
        events.progress('complete', count, count);
        const [folders, unreadableNames] = await Promise.all([
          getDirectSubfolders(directory),
          countUnreadableNames(directory),
        ]);
        const assets = await latest();
        job.watch.begin(assets);
        return {
          directory,
          folders,
          ...(listens ? told.newsIn(assets) : { assets }),
          ...(unreadableNames > 0 && { unreadableNames }),
        };
      } catch (error) {
        if (job.cancelled) return cancelled([]);
        console.warn(`Unable to load ${directory}: ${errorText(error)}`);
        events.progress('failed', 0, null);
        job.watch?.begin(null);
        return null;
      }
    },
    cancelDirectoryScan: ({ window }, requestId) =>
      cancel((job) => job.windowId === window.id && job.requestId === requestId),
  };

  function cancel(isMeant: (job: DirectoryScan) => boolean): void {
    for (const job of activeDirectoryScans) {
      if (!isMeant(job)) continue;
      job.cancelled = true;
      job.watch?.stop();
      activeDirectoryScans.delete(job);
    }
  }

  /** The page goes on hearing of the folder that it shows until it opens another one. */
  function follow(directory: string, window: DesktopWindow, job: DirectoryScan): FolderWatch {
    const { requestId } = job;
    const events = {
      count() {},
      progress() {},
      assets: (assets: readonly AssetRecord[]) => {
        if (assets.length > 0) messages.to(window, 'onScanAssets', { assets: [...assets], directory, requestId });
      },
    };
    const tell = (change: Pick<FolderChange, 'gone' | 'isAway'>) =>
      messages.to(window, 'onFolderChanged', { directory, requestId, ...change });
    const isOver = () => job.cancelled || window.isDestroyed();
    return watchFolder(directory, {
      readNews: (names, shown) =>
        readNews(directory, names, shown, { events, window, isCancelled: isOver, since: performance.now() }),
      async onGone(names) {
        const gone = await findDeleted(names.map((name) => join(directory, name)));
        if (gone.length > 0 && !isOver()) tell({ gone });
      },
      onAway: (isAway) => tell({ isAway }),
      isOver,
    });
  }
}
