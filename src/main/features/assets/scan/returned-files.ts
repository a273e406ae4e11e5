import { stat } from 'node:fs/promises';
import type { EmbeddedMetadata } from '../../metadata/embedded-fields.ts';
import type { MediaReaders } from './media-readers.ts';

type ReadWords = MediaReaders['readEmbeddedRecords'];

const NO_WORDS: EmbeddedMetadata = { title: '', description: '', keywords: [], location: '' };

/**
 * A file may have been away for a moment while it was read, moved or with its network disk. It is read again: taken for
 * a file without words, it would lose them with its next save. One that is still away is missing from the answer.
 */
export function withReturnedFiles(
  readAll: ReadWords,
  readOne: (path: string) => Promise<EmbeddedMetadata | null>,
): ReadWords {
  return async (paths) => {
    const found = await readAll(paths);
    const missing = paths.filter((path) => !found.has(path));
    const readAgain = async (path: string) => {
      const before = await changeTime(path);
      if (before === null) return;
      const words = await readOne(path);
      // Moved again, it tells nothing yet; otherwise it is damaged.
      if (words || (await changeTime(path)) === before) found.set(path, words ?? NO_WORDS);
    };
    await Promise.all(missing.map(readAgain));
    return found;
  };
}

/** Also moves change it; null for a file that is not there. */
const changeTime = (path: string): Promise<number | null> =>
  stat(path).then(
    ({ ctimeMs }) => ctimeMs,
    () => null,
  );
