import type { FileMove } from '../../../shared/records/asset.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import type { FolderParts, FoldersDependencies } from './dependencies.ts';
import { isDirectlyIn } from './folder-paths.ts';
import { findFolder } from './folder-search.ts';
import { currentChoice, refreshAssets, replaceAssets } from './shown-assets.ts';

/** Brings gallery, tree and "To revise" in line with files that have moved to another folder. Never rejects. */
export function createMoveRefresh(
  { actions, state }: WorkspaceContext,
  deps: Pick<FoldersDependencies, 'finishDirectoryRender' | 'take'>,
  library: FolderParts,
): Pick<FolderParts, 'refreshAfterAssetMove' | 'reload'> {
  const { assets, workspace } = state;

  async function refreshAfterAssetMove(moved: FileMove[]): Promise<void> {
    library.forgetCounts();
    const isReopened = await library.remapToReviseAssetPaths(moved);
    const { currentDirectory } = workspace;
    // Whoever has opened another folder meanwhile stays there.
    const isInView = currentDirectory !== null && library.folderInView() === currentDirectory;
    if (!isReopened && isInView) {
      dropMoved(currentDirectory);
      await reload(currentDirectory);
    }
    library.renderFolderTree();
  }

  async function reload(directory: string): Promise<void> {
    const result = await library.readFolder(directory, library.startQuietScan(), 'Unable to reload the open folder:');
    if (result === 'superseded') return;
    library.endFolderLoading();
    if (!result) return;
    // Whoever has gone on to other assets meanwhile stays there.
    refreshAssets(state, result.assets.map(deps.take), directory);
    workspace.currentFolders = result.folders;
    const folder = findFolder(workspace.addedFolders, directory);
    if (folder) folder.children = result.folders;
    library.showDirectoryTitle(directory);
    deps.finishDirectoryRender();
    await library.storeAddedFolders();
  }

  /** What has left the folder leaves the gallery at once; the scan confirms it. */
  function dropMoved(directory: string): void {
    const left = assets.items.filter(({ path }) => isDirectlyIn(path, directory));
    if (left.length === assets.items.length) return;
    const { active } = currentChoice(state);
    replaceAssets(state, left, { keys: active === undefined ? [] : [active], active });
    actions.renderGrid();
    actions.renderInspector();
  }

  return { refreshAfterAssetMove, reload };
}
