import { access } from 'node:fs/promises';
import type { DesktopWindow } from '../../../../desktop/types.ts';
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import type { FolderScanResult } from '../../../../shared/records/folder.ts';
import { errorText } from '../../../../shared/values.ts';
import type { Caller, WorkspaceGroup } from '../../../ipc/caller.ts';
import type { PageMessages } from '../../../ipc/page-messages.ts';
import { countUnreadableNames, getDirectSubfolders } from '../folder-listing.ts';
import type { createFolderScan } from './folder-scan.ts';
import { createScanEvents, type ScanContext } from './scan-context.ts';
import { createToldAssets } from './told-assets.ts';

interface DirectoryScan {
  windowId: number;
  requestId: string;
  cancelled: boolean;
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
}: DirectoryRequestDependencies): Pick<WorkspaceGroup<'assets'>, 'loadDirectory' | 'cancelDirectoryScan'> {
  const activeDirectoryScans = new Set<DirectoryScan>();
  return {
    async loadDirectory({ window }: Caller, directory, requestId, batchSize, sortMode, listens) {
      if (typeof directory !== 'string') return null;
      cancel(({ windowId }) => windowId === window.id);
      const job = { windowId: window.id, requestId, cancelled: false };
      activeDirectoryScans.add(job);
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
        await access(directory);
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
        return null;
      } finally {
        activeDirectoryScans.delete(job);
      }
    },
    cancelDirectoryScan: ({ window }, requestId) =>
      cancel((job) => job.windowId === window.id && job.requestId === requestId),
  };

  function cancel(isMeant: (job: DirectoryScan) => boolean): void {
    for (const job of activeDirectoryScans) if (isMeant(job)) job.cancelled = true;
  }
}
