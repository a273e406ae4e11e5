import { extensionOf } from '../../../platform/file-names.ts';
import type { EmbeddedMetadata } from '../../metadata/embedded-fields.ts';
import { rememberListings } from '../folder-listing.ts';
import type { MediaReaders } from '../scan/media-readers.ts';
import { findEpsCompanions } from './vector-companions.ts';

type ReadWords = MediaReaders['readEmbeddedRecords'];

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
      if (extensionOf(path) !== '.eps' || isDescribed(words)) continue;
      const { jpegPath, previewPath } = await findEpsCompanions(path, list);
      const picture = jpegPath ?? previewPath;
      if (picture) pictures.set(path, picture);
    }
    if (pictures.size === 0) return found;
    const lent = await read([...pictures.values()]);
    for (const [path, picture] of pictures) Object.assign(found.get(path) ?? {}, filled(lent.get(picture)));
    return found;
  };
}

/** Drawing programs give their files a title themselves. */
const isDescribed = ({ description, keywords }: EmbeddedMetadata): boolean => Boolean(description || keywords.length);

const filled = (words: Partial<EmbeddedMetadata> = {}) =>
  Object.fromEntries(Object.entries(words).filter(([, value]) => value.length > 0));
