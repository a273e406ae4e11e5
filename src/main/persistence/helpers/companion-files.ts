import { type Dirent, readdirSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { EPS_PREVIEW_EXTENSIONS } from '../../../shared/rules/media-types.ts';
import { extensionOf, stemOf } from '../../platform/file-names.ts';

export interface CompanionFiles {
  /**
   * The picture beside a file that bears its name, or null. The earlier of `extensions` wins.
   * Throws when the folder cannot be listed.
   */
  find(path: string, extensions?: readonly string[]): string | null;
}

interface Listing {
  modifiedMs: number;
  /** False while a further change could leave the folder's time as it is. */
  settled: boolean;
  /** The names of the pictures, by their stem in lower case. */
  pictures: Map<string, string[]>;
}

const REMEMBERED_FOLDERS = 16;
/** A disk that is away can take long to say so; it is not asked for every file. */
const UNREADABLE_FOR_MS = 1000;

/** Lists a folder once for all its files, and again only after it has changed. */
export function createCompanionFiles(): CompanionFiles {
  const listings = new Map<string, Listing>();
  let unreadable: { folder: string; until: number; error: unknown } | undefined;

  const listed = (folder: string): Listing => {
    const { mtimeMs } = statSync(folder);
    const known = listings.get(folder);
    if (known?.settled && known.modifiedMs === mtimeMs) return known;
    // Whether the time is settled is asked before the folder is read.
    const settled = isSettled(mtimeMs);
    const pictures = picturesByStem(readdirSync(folder, { withFileTypes: true }));
    const listing = { modifiedMs: mtimeMs, settled, pictures };
    if (listings.size >= REMEMBERED_FOLDERS) listings.clear();
    listings.set(folder, listing);
    return listing;
  };

  const listingOf = (folder: string): Listing => {
    if (unreadable?.folder === folder && Date.now() < unreadable.until) throw unreadable.error;
    try {
      return listed(folder);
    } catch (error) {
      unreadable = { folder, until: Date.now() + UNREADABLE_FOR_MS, error };
      throw error;
    }
  };

  return {
    find(path, extensions = EPS_PREVIEW_EXTENSIONS) {
      const folder = dirname(path);
      const names = listingOf(folder).pictures.get(stemOf(path)) ?? [];
      const name = preferredFile(names, extensions);
      return name === null ? null : join(folder, name);
    },
  };
}

/** Some disks keep times to two seconds, and theirs are whole; the others are exact to some milliseconds. */
function isSettled(modifiedMs: number): boolean {
  return Date.now() - modifiedMs > (modifiedMs % 1000 === 0 ? 2000 : 50);
}

/** The names of the files that can stand for a vector file of the same stem, by that stem in lower case. */
export function picturesByStem(entries: readonly Dirent[]): Map<string, string[]> {
  const pictures = new Map<string, string[]>();
  for (const entry of entries) {
    if (!EPS_PREVIEW_EXTENSIONS.includes(extensionOf(entry.name)) || !entry.isFile()) continue;
    const stem = stemOf(entry.name);
    const names = pictures.get(stem);
    if (names) names.push(entry.name);
    else pictures.set(stem, [entry.name]);
  }
  return pictures;
}

/** The first file of the earliest extension that any file has. */
export function preferredFile(files: readonly string[], extensions: readonly string[]): string | null {
  for (const extension of extensions) {
    const file = files.find((candidate) => extensionOf(candidate) === extension);
    if (file !== undefined) return file;
  }
  return null;
}
