// Temporary: opens the folder that was open last, until the folder library is written.
import type { FolderNode, FolderScanResult } from '../../../shared/records/folder.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { assetIndex } from '../../runtime/keys.ts';
import type { ShellParts } from '../../shell/shell-parts.ts';

export function createFoldersController({ state }: WorkspaceContext, deps: ShellParts) {
  const { scan, selection, workspace } = state;
  const showDirectoryTitle = (directory: string) => {
    const title = deps.$('#folder-title');
    if (title) title.textContent = directory.split(/[\\/]/).at(-1) ?? directory;
  };
  const findSubfolder = (folders: FolderNode[], directory: string): FolderNode | null => {
    for (const folder of folders) {
      const found = folder.path === directory ? folder : findSubfolder(folder.children ?? [], directory);
      if (found) return found;
    }
    return null;
  };
  return {
    renderFavoritesBase: () => {},
    renderFolderTree: () => {},
    openFolder: async () => {},
    beginFolderLoading: () => {},
    endFolderLoading: () => {},
    findSubfolder,
    showDirectoryTitle,
    startScanRequest(): string {
      scan.activeScanRequest = String(Number(scan.activeScanRequest) + 1);
      Object.assign(scan, { scanComplete: false, scanHasVisibleAssets: false });
      state.paging.visibleLimit = deps.assetBatchSizeForViewport();
      return scan.activeScanRequest;
    },
    async applyDirectory(result: FolderScanResult): Promise<boolean> {
      const first = assetIndex(0);
      state.assets.items = result.assets;
      workspace.currentDirectory = result.directory;
      Object.assign(selection, { index: first, anchor: first, indexes: new Set([first]) });
      showDirectoryTitle(result.directory);
      deps.finishDirectoryRender();
      return true;
    },
  };
}
