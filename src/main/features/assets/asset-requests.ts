import { constants } from 'node:fs';
import { access } from 'node:fs/promises';
import { isAbsolute, join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { Desktop } from '../../../desktop/types.ts';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { VIDEO_EXTENSIONS } from '../../../shared/rules/media-types.ts';
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { WorkspaceGroup } from '../../ipc/caller.ts';
import type { GetDatabase, Library } from '../../persistence/operations.ts';
import { extensionOf } from '../../platform/file-names.ts';
import {
  findVectorPreviewCompanions,
  findVectorRasterCompanions,
  isVector,
  vectorCompanionFields,
} from './files/vector-companions.ts';
import { type ListFolder, listFolder, rememberListings, visibleMediaEntries } from './folder-listing.ts';
import { groupsOf, yieldToOthers } from './scan/groups.ts';

type AssetRequests = Pick<
  WorkspaceGroup<'assets'>,
  'getCachedDirectoryAssets' | 'getAllAssetFilenames' | 'getFolderMediaFiles' | 'getAssetState' | 'copyTextToClipboard'
>;

const CHECKED_AT_ONCE = 200;

/** What the pages ask of stored assets and of folders without a scan. */
export function createAssetRequests(getDatabase: GetDatabase, clipboard: Desktop['clipboard']): AssetRequests {
  return {
    async getCachedDirectoryAssets(_caller, directory) {
      const library = getDatabase();
      if (typeof directory !== 'string' || !library) return [];
      const records = await storedAssets(library, directory);
      const list = rememberListings();
      const vectors = records.filter(({ path }) => isVector(path));
      const companions = await Promise.all(vectors.map(({ path }) => findVectorRasterCompanions(path, list)));
      const hidden = new Set(companions.flat().map((path) => resolve(path)));
      const shown = records.filter(({ path }) => !hidden.has(resolve(path)));
      const answer: AssetRecord[] = [];
      for (const group of groupsOf(CHECKED_AT_ONCE, shown)) {
        answer.push(...(await Promise.all(group.map((record) => withFileState(record, list)))));
      }
      return answer;
    },
    getAllAssetFilenames() {
      const library = getDatabase();
      if (!library) return { ok: false, error: ui('The library database is unavailable.') };
      try {
        return { ok: true, filenames: library.getAllAssetFilenames() };
      } catch (error) {
        return { ok: false, error: ui`Could not check the library database: ${errorText(error)}` };
      }
    },
    async getFolderMediaFiles(_caller, directory) {
      if (typeof directory !== 'string' || !isAbsolute(directory)) {
        return { ok: false, error: ui('Open a folder in the library first.') };
      }
      try {
        const entries = visibleMediaEntries(await listFolder(directory));
        const assets = entries.map(({ name }) => {
          const isVideo = VIDEO_EXTENSIONS.has(extensionOf(name));
          return { path: join(directory, name), name, isVideo, unavailable: false as const };
        });
        return { ok: true, assets };
      } catch (error) {
        return { ok: false, error: ui`Could not read files in this folder: ${errorText(error)}` };
      }
    },
    getAssetState: (_caller, path) => getDatabase()?.readAsset(path) ?? null,
    async copyTextToClipboard(_caller, value) {
      await clipboard.writeText(String(value ?? ''));
      return true;
    },
  };
}

async function storedAssets(library: Library, directory: string): Promise<AssetRecord[]> {
  const records: AssetRecord[] = [];
  for (const portion of library.portionsUnderDirectory(directory)) {
    records.push(...portion);
    await yieldToOthers();
  }
  return records;
}

/** Whether a stored asset's file can be read now, and which companions it has. */
async function withFileState(record: AssetRecord, list: ListFolder): Promise<AssetRecord> {
  const { path } = record;
  const [isReadable, companions] = await Promise.all([
    access(path, constants.R_OK).then(
      () => true,
      () => false,
    ),
    findVectorPreviewCompanions(path, list),
  ]);
  const url = isReadable ? pathToFileURL(path).href : '';
  return { ...record, unavailable: !isReadable, url, ...vectorCompanionFields(path, companions) };
}
