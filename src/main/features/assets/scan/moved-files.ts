import type { EmbeddedMetadata } from '../../metadata/embedded-fields.ts';
import type { FileTurns } from '../files/file-turns.ts';
import type { MediaReaders } from './media-readers.ts';

type ReadWords = MediaReaders['readEmbeddedRecords'];

/**
 * A file that could not be read may have been moved away and back meanwhile: it is read again while nothing moves it.
 * Taken for a file without words, it would lose them with its next save.
 */
export function withMovedFiles(
  readAll: ReadWords,
  readOne: (path: string) => Promise<EmbeddedMetadata | null>,
  turns: Pick<FileTurns, 'runAt'>,
): ReadWords {
  return async (paths) => {
    const found = await readAll(paths);
    const missing = paths.filter((path) => !found.has(path));
    const readAgain = async (path: string) => {
      const words = await turns.runAt(path, async (place) => (place === path ? readOne(path) : null));
      if (words) found.set(path, words);
    };
    await Promise.all(missing.map(readAgain));
    return found;
  };
}
