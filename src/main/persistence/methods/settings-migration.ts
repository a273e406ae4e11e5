import type { FolderNode } from '../../../shared/records/folder.ts';
import type {
  FolderCollection,
  FolderCollectionOperations,
  LibrarySettingsOperations,
  PreferenceOperations,
} from '../operations.ts';

/** The sidebar's lists, by their names in the settings file. */
export const FOLDER_LISTS: readonly (readonly [key: string, collection: FolderCollection])[] = [
  ['addedFolders', 'added'],
  ['favoriteFolders', 'favorite'],
  ['workingFolders', 'working'],
];

/** What an older program kept in its settings file moves into the library, which always has the last word. */
export function createSettingsMigration({
  getPreference,
  savePreference,
  getFolderCollection,
  saveFolderCollection,
}: PreferenceOperations & FolderCollectionOperations): Pick<LibrarySettingsOperations, 'migrateSettings'> {
  const moveFolders = (key: string, collection: FolderCollection, listed: unknown) => {
    if (getFolderCollection(collection).length > 0) return;
    const preferred = getPreference(key);
    const folders = isFilledList(preferred) ? preferred : listed;
    if (!isFilledList(folders)) return;
    saveFolderCollection(collection, folders as FolderNode[]);
    if (!Array.isArray(preferred)) savePreference(key, folders);
  };

  return {
    migrateSettings(settings = {}) {
      const folderKeys = new Set(FOLDER_LISTS.map(([key]) => key));
      for (const [key, value] of Object.entries(settings)) {
        if (!folderKeys.has(key) && getPreference(key) === null) savePreference(key, value);
      }
      for (const [key, collection] of FOLDER_LISTS) moveFolders(key, collection, settings[key]);
    },
  };
}

function isFilledList(value: unknown): value is unknown[] {
  return Array.isArray(value) && value.length > 0;
}
