/*
 * Puts the folder features together into one object. Each part is made by its own function, takes
 * the context and, where it needs other parts, the shared `library` record, and returns its
 * methods, which are then copied into that record. A call from one part to another thus goes
 * through `library` at the time of the call, and the order of the parts below does not matter for
 * it.
 */
import type { WorkspaceContext } from '../../runtime/context.ts';
import { createFolderAdding } from './add-folder.ts';
import type { FolderParts, FoldersDependencies } from './dependencies.ts';
import { createEditingQueue } from './editing-queue.ts';
import { createFolderAvailability } from './folder-availability.ts';
import { createFolderCounts } from './folder-counts.ts';
import { isSameOrInside } from './folder-paths.ts';
import { allFolders, findFolderList, findSubfolder } from './folder-search.ts';
import { createFolderStore } from './folder-store.ts';
import { createFolderTitles } from './folder-titles.ts';
import { createFolderTree } from './folder-tree.ts';
import { createFolderFollowing } from './follow-folder.ts';
import { createFolderOpening } from './open-folder.ts';
import { createMoveRefresh } from './refresh-after-move.ts';
import { createFolderRemoval } from './remove-folder.ts';
import { createScanRequests } from './scan-requests.ts';
import { createToReviseSaves } from './to-revise-saves.ts';
import { createToReviseView } from './to-revise-view.ts';
import type { FolderLibrary } from './types.ts';

/** The sidebar's folders, and everything that opens one. Making it changes nothing. */
export function createFoldersController(context: WorkspaceContext, deps: FoldersDependencies): FolderLibrary {
  const { workspace } = context.state;
  // The parts call each other through this record, which is complete before any of them runs.
  const library = {} as FolderParts;
  // Fills the very object that the parts have been given; a new one would leave them with an empty
  // record. It is filled after all of them are made, so a part must not read a method from it
  // while it is being made. If two parts returned the same name, the later one would win.
  return Object.assign(library, {
    // Passes on two arguments only, which keeps the search's own `parent` parameter from callers.
    findFolderList: (...[folders, directory]: Parameters<FolderLibrary['findFolderList']>) =>
      findFolderList(folders, directory),
    findSubfolder,
    isSameOrInside,
    allAddedFolders: () => allFolders(workspace.addedFolders),
    ...createScanRequests(context, deps),
    ...createFolderStore(context, deps),
    ...createFolderTitles(context, deps),
    ...createFolderCounts(context, deps, library),
    ...createFolderAvailability(context, library),
    ...createFolderTree(context, deps, library),
    ...createEditingQueue(context, deps, library),
    ...createFolderOpening(context, deps, library),
    ...createFolderAdding(context, deps, library),
    ...createFolderRemoval(context, deps, library),
    ...createMoveRefresh(context, deps, library),
    ...createFolderFollowing(context, deps, library),
    ...createToReviseSaves(context, deps),
    ...createToReviseView(context, deps, library),
  } satisfies FolderParts);
}
