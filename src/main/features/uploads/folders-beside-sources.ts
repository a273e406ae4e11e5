import { randomUUID } from 'node:crypto';
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { errorText } from '../../../shared/values.ts';
import { exists } from '../../platform/exists.ts';

const HIDDEN_PREFIX = '.ferlane-silent-upload-';
const NOTE = '.beside-source';

/**
 * Makes hidden folders among the user's own files. Each one is noted first, so that none outlives a killed
 * program for good.
 */
export function createFoldersBesideSources(notesFolder: string) {
  const own = new Set<string>();
  return {
    async create(source: string): Promise<string> {
      const id = randomUUID();
      const directory = join(dirname(source), `${HIDDEN_PREFIX}${id}`);
      own.add(`${id}${NOTE}`);
      // The disk of the notes may be full: that is why the other one is taken.
      await writeFile(join(notesFolder, `${id}${NOTE}`), directory).catch(() => {});
      await mkdir(directory, { mode: 0o700 });
      return directory;
    },
    /** Deletes what earlier runs of the program have left; on a disk that is away, the next start does. */
    async deleteForgotten(): Promise<void> {
      const notes = (await readdir(notesFolder)).filter((name) => name.endsWith(NOTE) && !own.has(name));
      for (const name of notes) {
        try {
          const directory = await readFile(join(notesFolder, name), 'utf8');
          if (basename(directory).startsWith(HIDDEN_PREFIX)) {
            if (!(await exists(dirname(directory)))) continue;
            await rm(directory, { recursive: true, force: true });
          }
          await rm(join(notesFolder, name));
        } catch (error) {
          console.warn('Unable to delete a forgotten upload copy:', errorText(error));
        }
      }
    },
  };
}
