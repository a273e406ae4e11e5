import type { Dirent } from 'node:fs';
import { opendir, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { FolderNode } from '../../../shared/records/folder.ts';
import { EPS_PREVIEW_EXTENSIONS, MEDIA_EXTENSIONS, VECTOR_EXTENSIONS } from '../../../shared/rules/media-types.ts';
import { errorCode, errorText } from '../../../shared/values.ts';
import { exists } from '../../platform/exists.ts';
import { extensionOf, stemOf } from '../../platform/file-names.ts';

export type ListFolder = (folder: string) => Promise<Dirent[]>;

export const listFolder: ListFolder = (folder) => readdir(folder, { withFileTypes: true });

/** Fails for a folder that cannot be read; a file in its place counts as an empty one. */
export async function checkReadable(folder: string): Promise<void> {
  try {
    await (await opendir(folder)).close();
  } catch (error) {
    if (errorCode(error) !== 'ENOTDIR') throw error;
  }
}

/** Lists every folder once, for one request that asks about many files of the same folders. */
export function rememberListings(list: ListFolder = listFolder): ListFolder {
  const listings = new Map<string, Promise<Dirent[]>>();
  return (folder) => {
    const listing = listings.get(folder) ?? list(folder);
    listings.set(folder, listing);
    return listing;
  };
}

/** The entries that are shown as assets: media files but for hidden ones and the companions of vector files. */
export function visibleMediaEntries(entries: readonly Dirent[]): Dirent[] {
  const files = entries.filter((entry) => entry.isFile());
  const vectors = new Set(files.filter(({ name }) => VECTOR_EXTENSIONS.has(extensionOf(name))).map(fileStem));
  return files.filter((entry) => {
    const extension = extensionOf(entry.name);
    if (entry.name.startsWith('.') || !MEDIA_EXTENSIONS.has(extension)) return false;
    const isCompanion = vectors.size > 0 && EPS_PREVIEW_EXTENSIONS.includes(extension) && vectors.has(fileStem(entry));
    return !isCompanion;
  });
}

/** The number of media files that a folder shows; 0 when it cannot be listed. */
export async function countMedia(folder: string): Promise<number> {
  try {
    return visibleMediaEntries(await listFolder(folder)).length;
  } catch {
    return 0;
  }
}

/** What stands in a name for bytes that are no text. */
const NO_TEXT = '\ufffd';

/** The media files whose names the system does not give as they are; nothing can open them by these names. */
export async function countUnreadableNames(folder: string): Promise<number> {
  const entries = await listFolder(folder).catch(() => []);
  const suspects = visibleMediaEntries(entries).filter(({ name }) => name.includes(NO_TEXT));
  const found = await Promise.all(suspects.map(({ name }) => exists(join(folder, name))));
  return found.filter((isThere) => !isThere).length;
}

/** The subfolders and their subfolders. */
export async function getDirectSubfolders(folder: string, depth = 0): Promise<FolderNode[]> {
  if (depth >= 2) return [];
  try {
    const folders = (await listFolder(folder)).filter((entry) => entry.isDirectory() && !entry.name.startsWith('.'));
    return await Promise.all(
      folders.map(async ({ name }) => {
        const path = join(folder, name);
        return { name, path, children: await getDirectSubfolders(path, depth + 1) };
      }),
    );
  } catch (error) {
    console.warn(`Unable to list subfolders in ${folder}: ${errorText(error)}`);
    return [];
  }
}

const fileStem = ({ name }: Dirent): string => stemOf(name);
