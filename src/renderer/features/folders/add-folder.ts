import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import type { FolderParts, FoldersDependencies } from './dependencies.ts';
import { lastSegment } from './folder-paths.ts';
import { expandDownTo, findFolder } from './folder-search.ts';

/** Lets the user choose a folder, puts it into the library and opens it. */
export function createFolderAdding(
  { actions, api, state }: WorkspaceContext,
  deps: Pick<FoldersDependencies, 'folderTree' | 'inspectorPopout' | 'showMoveToast'>,
  library: FolderParts,
): Pick<FolderParts, 'openFolder'> {
  const { scan, workspace } = state;

  async function openFolder(): Promise<void> {
    // The detached inspector holds an older copy of the library's list, which must not be stored.
    if (deps.inspectorPopout) return;
    const directory = await chooseFolder();
    if (directory === null) return;
    library.bringLibraryForward();
    const isNew = !findFolder(workspace.addedFolders, directory);
    if (isNew) await addRoot(directory);
    else expandDownTo(directory, workspace);

    const goBack = rememberView();
    const request = library.startScanRequest();
    library.beginFolderLoading();
    library.announceFolder(directory);
    const reading = library.readFolder(directory, request, 'Unable to load selected folder:');
    library.renderFolderTree();
    reveal(directory);
    const result = await reading;
    workspace.folderScansPending.delete(directory);
    if (result === 'superseded') {
      library.ensureFolderAssetCounts();
    } else if (result) {
      // Without files of its own, its subfolders are what the user wants to see.
      if (result.assets.length === 0) workspace.expandedFolderPaths.add(directory);
      else workspace.expandedFolderPaths.delete(directory);
      await library.applyDirectory(result);
    } else {
      const found = await library.findState(directory);
      if (request !== scan.activeScanRequest) return;
      library.noteAvailability([directory], found !== 'away');
      deps.showMoveToast(found === 'locked' ? ui('You may not read this folder.') : ui('Unable to load folder'));
      await goBack();
    }
  }

  async function chooseFolder(): Promise<string | null> {
    try {
      return (await api.openDirectory(workspace.currentDirectory))?.directory ?? null;
    } catch (error) {
      console.warn('Unable to choose a folder:', error);
      return null;
    }
  }

  /** The folder is stored and shown before its scan, which may take long. */
  async function addRoot(directory: string): Promise<void> {
    workspace.addedFolders.push({ name: lastSegment(directory), path: directory, children: [] });
    workspace.folderScansPending.add(directory);
    await library.storeAddedFolders();
    library.noteAvailability([directory], true);
  }

  /** In a long tree a new folder would stand out of sight. */
  function reveal(directory: string): void {
    for (const button of deps.folderTree?.querySelectorAll<HTMLElement>('[data-folder-path]') ?? []) {
      if (button.dataset.folderPath === directory) button.scrollIntoView({ block: 'nearest' });
    }
  }

  /** Answers the way back to what is shown now, for a new folder that cannot be read. */
  function rememberView(): () => Promise<void> {
    const { activeScanRequest, scanHasVisibleAssets, scanComplete } = scan;
    const { currentDirectory, showingToRevise } = workspace;
    const folder = library.folderInView();

    return async () => {
      library.endFolderLoading();
      if (showingToRevise) {
        await library.openToReviseQueue();
      } else if (folder === null) {
        library.closeFolder();
      } else if (scanComplete && currentDirectory === workspace.currentDirectory) {
        Object.assign(scan, { activeScanRequest, scanHasVisibleAssets, scanComplete });
        library.showDirectoryTitle(folder);
        actions.renderGrid();
        actions.renderInspector();
      } else {
        await library.selectTreeFolder(folder, false, true);
      }
      library.renderFolderTree();
    };
  }

  return { openFolder };
}
