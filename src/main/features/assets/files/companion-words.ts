import type { Stats } from 'node:fs';
import type { AssetMetadata } from '../../../../shared/records/asset.ts';
import { itemsOf } from '../../../../shared/rules/text.ts';
import { extensionOf } from '../../../platform/file-names.ts';
import type { EmbeddedMetadata } from '../../metadata/embedded-fields.ts';
import { type ListFolder, rememberListings } from '../folder-listing.ts';
import type { MediaReaders } from '../scan/media-readers.ts';
import { findEpsCompanions } from './vector-companions.ts';

type ReadWords = MediaReaders['readEmbeddedRecords'];
type ReadWordsOfOne = (path: string, found?: Stats) => Promise<EmbeddedMetadata | null>;

/**
 * Reads the words of files. An EPS file that nobody has described has those of the picture beside it: many enter
 * them there only, and the next save, which writes the same words into both, would take them away.
 */
export function withCompanionWords(read: ReadWords): ReadWords {
  return async (paths) => {
    const found = await read(paths);
    const list = rememberListings();
    const pictures = new Map<string, string>();
    for (const [path, words] of found) {
      const picture = borrowsWords(path, words) ? await lendingPicture(path, list) : null;
      if (picture) pictures.set(path, picture);
    }
    if (pictures.size === 0) return found;
    const lent = await read([...pictures.values()]);
    for (const [path, picture] of pictures) Object.assign(found.get(path) ?? {}, filled(lent.get(picture)));
    return found;
  };
}

/** The same for a single file. */
export function withCompanionWordsOfOne(read: ReadWordsOfOne): ReadWordsOfOne {
  return async (path, found) => {
    const words = await read(path, found);
    const picture = words && borrowsWords(path, words) ? await lendingPicture(path) : null;
    return words && picture ? { ...words, ...filled((await read(picture)) ?? {}) } : words;
  };
}

/** Drawing programs give their files a title themselves: it alone describes nothing. */
export const borrowsWords = (path: string, { description, keywords }: AssetMetadata): boolean =>
  extensionOf(path) === '.eps' && !description && itemsOf(keywords).length === 0;

async function lendingPicture(path: string, list?: ListFolder): Promise<string | null> {
  const { jpegPath, previewPath } = await findEpsCompanions(path, list);
  return jpegPath ?? previewPath;
}

const filled = (words: Partial<EmbeddedMetadata> = {}): Partial<EmbeddedMetadata> =>
  Object.fromEntries(Object.entries(words).filter(([, value]) => value.length > 0));
