import type { FolderNode } from '../../../shared/records/folder.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import type { FolderParts, FoldersDependencies } from './dependencies.ts';
import { isSameOrInside } from './folder-paths.ts';
import { type FolderPlace, findFolder, findPlace, placeAmong } from './folder-search.ts';
import { currentChoice } from './shown-assets.ts';

type IsInside = (path: string) => boolean;

/** Takes a folder out of the library, with everything that depends on it, and offers the way back. */
export function createFolderRemoval(
  { state }: Pick<WorkspaceContext, 'state'>,
  deps: Pick<FoldersDependencies, 'showUndoToast'>,
  library: FolderParts,
): Pick<FolderParts, 'removeFolderFromLibrary'> {
  const { workspace } = state;

  async function removeFolderFromLibrary(directory: string, parentPath?: string): Promise<void> {
    const place = placeOf(directory, parentPath);
    if (!place) return;
    place.list.splice(place.index, 1);
    const isGone = !findFolder(workspace.addedFolders, directory);
    const isInside: IsInside = (path) => isGone && isSameOrInside(path, directory);
    const putBackQueued = takeOutOfQueue(isInside);
    const marked = [...workspace.toRevisePaths].filter(isInside);
    for (const key of marked) workspace.toRevisePaths.delete(key);
    const reopen = closeOpenFolder(isInside);
    library.renderFolderTree();
    await storeLists(marked.length > 0);
    library.followToReviseList();

    deps.showUndoToast(ui`Removed “${place.folder.name}” from the folder list`, async () => {
      putBack(place);
      putBackQueued();
      for (const key of marked) workspace.toRevisePaths.add(key);
      library.renderFolderTree();
      await storeLists(marked.length > 0);
      await reopen();
      library.renderFolderTree();
    });
  }

  function placeOf(directory: string, parentPath: string | undefined): FolderPlace | null {
    const parent = parentPath === undefined ? null : findFolder(workspace.addedFolders, parentPath);
    const place = parent && placeAmong(parent.children ?? [], directory, parent);
    return place ?? findPlace(workspace.addedFolders, directory);
  }

  function putBack({ folder, index, parent }: FolderPlace): void {
    const home = parent && findFolder(workspace.addedFolders, parent.path);
    if (home) home.children ??= [];
    insert(home?.children ?? workspace.addedFolders, index, folder);
  }

  function takeOutOfQueue(isInside: IsInside): () => void {
    const taken = [...workspace.workingFolders.entries()].filter(([, { path }]) => isInside(path));
    workspace.workingFolders = workspace.workingFolders.filter(({ path }) => !isInside(path));
    return () => {
      for (const [position, folder] of taken) insert(workspace.workingFolders, position, folder);
    };
  }

  /** Answers how to bring back what was shown; that does nothing once the user has opened something else. */
  function closeOpenFolder(isInside: IsInside): () => Promise<void> {
    const inView = library.folderInView() ?? workspace.currentDirectory;
    const closed = inView !== null && isInside(inView) ? inView : null;
    const wasRevising = workspace.showingToRevise;
    const selected = new Set<string>(currentChoice(state).keys);
    if (closed !== null) {
      if (wasRevising) Object.assign(workspace, { currentDirectory: null, currentFolders: [] });
      else library.closeFolder();
      void library.storeLastOpenedFolder(null);
    }

    return async () => {
      const isFree = workspace.currentDirectory === null;
      if (closed !== null && isFree && wasRevising) {
        workspace.currentDirectory = closed;
        await library.storeLastOpenedFolder(closed);
      }
      if (wasRevising) {
        if (isFree || workspace.showingToRevise) await library.openToReviseQueue();
      } else if (closed !== null && isFree && !workspace.showingToRevise) {
        await library.selectTreeFolder(closed, false, true, selected);
      }
    };
  }

  async function storeLists(hasMarks: boolean): Promise<void> {
    await library.storeAddedFolders();
    await library.storeWorkingFolders();
    if (hasMarks) await library.saveToRevisePaths();
  }

  return { removeFolderFromLibrary };
}

/** At its old position, or at the end of a list that has become shorter. */
function insert(list: FolderNode[], position: number, folder: FolderNode): void {
  if (!list.some(({ path }) => path === folder.path)) list.splice(position, 0, folder);
}
