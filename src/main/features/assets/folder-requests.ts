import type { DesktopDialogs } from '../../../desktop/types.ts';
import type { FolderAssetCount, FolderAvailability, FolderNode } from '../../../shared/records/folder.ts';
import { errorCode } from '../../../shared/values.ts';
import type { WorkspaceGroup } from '../../ipc/caller.ts';
import type { FolderCollection, GetDatabase } from '../../persistence/operations.ts';
import { exists } from '../../platform/exists.ts';
import { checkReadable, countMedia } from './folder-listing.ts';

export interface FolderRequestDependencies {
  dialogs: Pick<DesktopDialogs, 'openFolder'>;
  getDatabase: GetDatabase;
  getSettings(): Record<string, unknown>;
  saveSetting(key: string, value: unknown): unknown;
}

/** The sidebar's folder lists, kept in the settings file and in the library. */
export function createFolderRequests(dependencies: FolderRequestDependencies): WorkspaceGroup<'folders'> {
  const { dialogs, getDatabase, getSettings, saveSetting } = dependencies;
  return {
    async openDirectory(_caller, defaultPath) {
      const directory = await dialogs.openFolder(defaultPath ? { defaultPath } : {});
      return directory ? { directory } : null;
    },
    getLastOpenedFolder: () => {
      const { lastOpenedFolder } = getSettings();
      return typeof lastOpenedFolder === 'string' && lastOpenedFolder ? lastOpenedFolder : null;
    },
    async setLastOpenedFolder(_caller, directory) {
      await saveSetting('lastOpenedFolder', typeof directory === 'string' && directory ? directory : null);
      return directory;
    },
    getWorkingFolders: () => storedFolders('workingFolders'),
    getAddedFolders: () => storedFolders('addedFolders'),
    getFavorites: () => storedFolders('favoriteFolders'),
    setWorkingFolders: (_caller, folders) => saveFolders('workingFolders', 'working', folders),
    setAddedFolders: (_caller, folders) => saveFolders('addedFolders', 'added', folders),
    setFavorites: (_caller, folders) => saveFolders('favoriteFolders', 'favorite', folders),
    async checkAvailability(_caller, folders) {
      const paths = [...new Set(pathsInTrees(folders))];
      const results = await Promise.all(paths.map(availabilityOf));
      getDatabase()?.saveFolderAvailability(results);
      return results;
    },
    countFolderAssets: (_caller, folders) => Promise.all((Array.isArray(folders) ? folders : []).map(countAssets)),
  };

  function storedFolders(key: string): FolderNode[] {
    const folders = getSettings()[key];
    return Array.isArray(folders) ? folders.filter(isFolder) : [];
  }

  async function saveFolders(key: string, collection: FolderCollection, folders: unknown): Promise<FolderNode[]> {
    const kept = Array.isArray(folders) ? folders.filter(isFolder) : [];
    getDatabase()?.saveFolderCollection(collection, kept);
    await saveSetting(key, kept);
    return kept;
  }
}

async function availabilityOf(path: string): Promise<FolderAvailability> {
  const available = await exists(path);
  const problem = available && (await checkReadable(path).catch(errorCode));
  const isLocked = problem === 'EACCES' || problem === 'EPERM';
  return { path, available, ...(isLocked && { isLocked }) };
}

async function countAssets(folder: unknown): Promise<FolderAssetCount | null> {
  return hasPath(folder) ? { path: folder.path, count: await countMedia(folder.path) } : null;
}

/** Each folder before its children; what is no folder is left out with its children. */
function pathsInTrees(folders: unknown): string[] {
  const found = Array.isArray(folders) ? folders.filter(hasPath) : [];
  return found.flatMap((folder) => [folder.path, ...pathsInTrees(folder.children)]);
}

const hasPath = (folder: unknown): folder is { path: string; children?: unknown } =>
  typeof (folder as { path?: unknown } | null)?.path === 'string';

const isFolder = (folder: unknown): folder is FolderNode =>
  hasPath(folder) && typeof (folder as { name?: unknown }).name === 'string';
