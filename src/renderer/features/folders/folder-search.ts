import type { FolderNode } from '../../../shared/records/folder.ts';
import type { WorkspaceState } from '../../state/workspace-state.ts';

/** Where a folder stands: `list` is the very array that holds it. */
export interface FolderPlace {
  list: FolderNode[];
  index: number;
  folder: FolderNode;
  parent: FolderNode | null;
}

/** The first match in tree order. */
export function findFolderList(
  folders: FolderNode[],
  directory: string,
  parent: FolderNode | null = null,
): FolderPlace | null {
  for (const [index, folder] of folders.entries()) {
    if (folder.path === directory) return { list: folders, index, folder, parent };
    const place = findFolderList(folder.children ?? [], directory, folder);
    if (place) return place;
  }
  return null;
}

export function findSubfolder(folders: FolderNode[], directory: string): FolderNode | null {
  return findFolderList(folders, directory)?.folder ?? null;
}

/** A folder may stand in the library by itself and below another one too: then it is meant by itself. */
export function findPlace(roots: FolderNode[], directory: string): FolderPlace | null {
  return placeAmong(roots, directory, null) ?? findFolderList(roots, directory);
}

export function findFolder(roots: FolderNode[], directory: string): FolderNode | null {
  return findPlace(roots, directory)?.folder ?? null;
}

/** Opens the folders around this one, so that the tree shows it. */
export function expandDownTo(directory: string, workspace: WorkspaceState['workspace']): void {
  const parent = findPlace(workspace.addedFolders, directory)?.parent;
  if (!parent) return;
  workspace.expandedFolderPaths.add(parent.path);
  expandDownTo(parent.path, workspace);
}

/** Looks in this one list only. */
export function placeAmong(list: FolderNode[], directory: string, parent: FolderNode | null): FolderPlace | null {
  const index = list.findIndex(({ path }) => path === directory);
  const folder = list[index];
  return folder ? { list, index, folder, parent } : null;
}

/** Every folder in tree order, each before its subfolders. */
export function allFolders(folders: readonly FolderNode[]): FolderNode[] {
  return folders.flatMap((folder) => [folder, ...allFolders(folder.children ?? [])]);
}
