import type { FolderScanResult } from '../../../shared/records/folder.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { pathKey } from '../../runtime/keys.ts';
import { createAssetLookup } from '../records/asset-lookup.ts';
import type { FolderParts, FoldersDependencies } from './dependencies.ts';
import type { FolderReading } from './types.ts';

type Operations = Pick<
  FolderParts,
  | 'startScanRequest'
  | 'startQuietScan'
  | 'readFolder'
  | 'folderInView'
  | 'beginFolderLoading'
  | 'endFolderLoading'
  | 'keepFocus'
>;

/** Only the newest request may change the page: whoever waits for an answer compares ids afterwards. */
export function createScanRequests({ api, state }: WorkspaceContext, deps: FoldersDependencies): Operations {
  const { assets, paging, scan, workspace } = state;
  const findAsset = createAssetLookup(state);
  let counter = 0;
  let reading: { request: string; directory: string } | null = null;
  /** Where the user opened the folder, until there is something to go on with. */
  let openedFrom: Element | null = document.body;

  function startScanRequest(): string {
    if (scan.activeScanRequest) api.cancelDirectoryScan(scan.activeScanRequest);
    counter += 1;
    const request = String(counter);
    Object.assign(scan, { activeScanRequest: request, scanHasVisibleAssets: false, scanComplete: false });
    Object.assign(paging, { showMoreWaitingForScan: false, visibleLimit: deps.assetBatchSizeForViewport() });
    deps.thumbnailQueue.length = 0;
    void api.prewarmThumbnails([]).catch(() => {});
    return request;
  }

  function startQuietScan(): string {
    const { visibleLimit } = paging;
    const request = startScanRequest();
    scan.scanHasVisibleAssets = assets.items.length > 0;
    paging.visibleLimit = Math.max(visibleLimit, paging.visibleLimit);
    return request;
  }

  async function readFolder(directory: string, request: string, complaint: string): Promise<FolderReading> {
    const own = { request, directory };
    reading = own;
    const load = (listens: boolean) =>
      api.loadDirectory(directory, request, deps.assetBatchSizeForViewport(), workspace.sortMode, listens);
    const isOver = (result: FolderScanResult | null) => scan.activeScanRequest !== request || result?.cancelled;
    let result: FolderScanResult | null = null;
    try {
      const answer = await load(true);
      result = answer && !isOver(answer) ? (withHeardAssets(answer) ?? (await load(false))) : answer;
    } catch (error) {
      console.warn(complaint, error);
    }
    if (reading === own) reading = null;
    if (isOver(result)) return 'superseded';
    scan.scanComplete = true;
    return result;
  }

  /** The answer with the assets that the scan has told before; null when one of them is not here any more. */
  function withHeardAssets({ order, ...result }: FolderScanResult): FolderScanResult | null {
    if (!order) return result;
    const news = new Map(result.assets.map((asset) => [asset.path, asset]));
    const assets = order.flatMap((path) => news.get(path) ?? findAsset(pathKey(path)) ?? []);
    return assets.length === order.length ? { ...result, assets } : null;
  }

  function showLoading(isLoading: boolean): void {
    deps.folderLoading.hidden = !isLoading;
    for (const region of [deps.assetWorkspace, deps.$('.app-shell')]) {
      region?.classList.toggle('folder-is-loading', isLoading);
    }
  }

  /** Whoever has not gone elsewhere while the folder was read goes on with its assets. */
  function focusAssets(): void {
    if (!openedFrom || assets.items.length === 0) return;
    const { activeElement, body } = document;
    if (activeElement === openedFrom || activeElement === body) {
      deps.focusSelectedAsset();
      document.activeElement?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    }
    openedFrom = null;
  }

  return {
    startScanRequest,
    startQuietScan,
    readFolder,
    folderInView() {
      if (reading && reading.request === scan.activeScanRequest) return reading.directory;
      return workspace.showingToRevise ? null : workspace.currentDirectory;
    },
    beginFolderLoading() {
      // First, as the browser lays out whatever has changed before it scrolls.
      deps.assetWorkspace.scrollTop = 0;
      const progress = deps.folderLoading.querySelector('p');
      if (progress) progress.textContent = ui('Finding assets…');
      showLoading(true);
      deps.grid.replaceChildren();
      openedFrom = document.activeElement;
    },
    endFolderLoading() {
      showLoading(false);
      requestAnimationFrame(focusAssets);
    },
    keepFocus() {
      openedFrom = null;
    },
  };
}
