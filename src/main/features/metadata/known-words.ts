import type { Stats } from 'node:fs';
import { fileState, stateAt } from '../../platform/file-state.ts';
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
      const states = await Promise.all(paths.map(stateIfThere));
      const found = await read(paths);
      paths.forEach((path, index) => {
        note(path, states[index] ?? '', found.get(path));
      });
      return found;
    },
    /** Whoever has just looked at the file knows its state. */
    async readOne(path: string, read: (path: string) => Promise<EmbeddedMetadata | null>, found?: Stats) {
      const state = found ? fileState(found) : await stateIfThere(path);
      const last = known.get(path);
      if (state && last?.state === state) return structuredClone(last.words);
      const words = await read(path);
      note(path, state, words);
      return words;
    },
  };
}

/** Empty for a file that is away. */
const stateIfThere = (path: string): Promise<string> => stateAt(path).catch(() => '');
