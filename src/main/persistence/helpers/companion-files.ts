import { readdirSync, statSync } from 'node:fs';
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
    const listing = { modifiedMs: mtimeMs, settled: isSettled(mtimeMs), pictures: picturesIn(folder) };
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
      for (const extension of extensions) {
        const name = names.find((candidate) => extensionOf(candidate) === extension);
        if (name !== undefined) return join(folder, name);
      }
      return null;
    },
  };
}

/** Some disks keep times to two seconds, and theirs are whole; the others are exact to some milliseconds. */
function isSettled(modifiedMs: number): boolean {
  return Date.now() - modifiedMs > (modifiedMs % 1000 === 0 ? 2000 : 50);
}

function picturesIn(folder: string): Map<string, string[]> {
  const pictures = new Map<string, string[]>();
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    if (!EPS_PREVIEW_EXTENSIONS.includes(extensionOf(entry.name)) || !entry.isFile()) continue;
    const stem = stemOf(entry.name);
    const names = pictures.get(stem);
    if (names) names.push(entry.name);
    else pictures.set(stem, [entry.name]);
  }
  return pictures;
}
