import { stat } from 'node:fs/promises';
import { fileState } from '../../platform/file-state.ts';
import type { EmbeddedMetadata } from './embedded-fields.ts';

const MOST_KNOWN = 2000;

/**
 * What files held when they were last read. Whoever asks for a single file again gets it without ExifTool, as long as
 * nobody has written to the file: photos are scanned, and sent soon after.
 */
export function createKnownWords() {
  const known = new Map<string, { state: string; words: EmbeddedMetadata }>();

  const note = (path: string, state: string, words: EmbeddedMetadata | null | undefined) => {
    known.delete(path);
    if (!state || !words) return;
    // Whoever gets them may change them.
    known.set(path, { state, words: structuredClone(words) });
    for (const oldest of known.keys()) if (known.size > MOST_KNOWN) known.delete(oldest);
  };

  return {
    async readAll(paths: string[], read: (paths: string[]) => Promise<Map<string, EmbeddedMetadata>>) {
      // Before: what is written while the file is read is not known.
      const states = await Promise.all(paths.map(stateAt));
      const found = await read(paths);
      paths.forEach((path, index) => {
        note(path, states[index] ?? '', found.get(path));
      });
      return found;
    },
    async readOne(path: string, read: (path: string) => Promise<EmbeddedMetadata | null>) {
      const state = await stateAt(path);
      const last = known.get(path);
      if (state && last?.state === state) return structuredClone(last.words);
      const words = await read(path);
      note(path, state, words);
      return words;
    },
  };
}

/** Empty for a file that is away. */
const stateAt = (path: string): Promise<string> => stat(path, { bigint: true }).then(fileState, () => '');
