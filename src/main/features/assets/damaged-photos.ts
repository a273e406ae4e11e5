import { stat } from 'node:fs/promises';
import type { MetadataUpdate, TechnicalMetadata } from '../../../shared/records/asset.ts';
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { GetDatabase } from '../../persistence/operations.ts';
import { ChangedFileError } from '../metadata/replace-file.ts';
import type { FileTurns } from './files/file-turns.ts';
import type { WriteTags } from './saves/tag-writer.ts';

interface DamagedPhotosDependencies {
  getDatabase: GetDatabase;
  turns: Pick<FileTurns, 'fileAt' | 'runOn'>;
  refreshTechnicalMetadata(path: string): Promise<{ technical: TechnicalMetadata } | null>;
  /** Mends the file itself, and notes its new state in the library. */
  repair: WriteTags;
  /** Writes the library's words; called in the file's turn. */
  writeWords(path: string): Promise<unknown>;
  publish(update: MetadataUpdate): void;
}

/** Photos that take no words because their camera data is damaged. */
export function createDamagedPhotos(dependencies: DamagedPhotosDependencies) {
  const { getDatabase, turns, refreshTechnicalMetadata, repair, writeWords, publish } = dependencies;

  async function tellDetails(path: string): Promise<TechnicalMetadata | undefined> {
    const technical = (await refreshTechnicalMetadata(path))?.technical;
    if (technical) publish({ path, technical });
    return technical;
  }

  return {
    /** Whoever has scanned a photo before such damage was looked for hears of it when a write fails. */
    noticing(write: WriteTags): WriteTags {
      return async (asset, found) => {
        try {
          return await write(asset, found);
        } catch (error) {
          const isOther = error instanceof ChangedFileError || !(await isDamaged(asset.path));
          if (isOther) throw error;
          throw new Error(
            ui(
              'Its camera data is damaged. Ferlane keeps the changes, and writes them when you repair the photo in the inspector.',
            ),
          );
        }
      };
    },

    /** The picture stays as it is, and the photo gets the words that it could not take before. */
    repairPhoto(path: string): Promise<{ ok: true } | { ok: false; error: string }> {
      const file = turns.fileAt(path);
      return turns.runOn(file, async () => {
        try {
          await repair({ path: file.path }, await stat(file.path));
          await tellDetails(file.path);
          if (getDatabase()?.isUnwritten(file.path)) await writeWords(file.path);
          return { ok: true };
        } catch (error) {
          return { ok: false, error: errorText(error) };
        }
      });
    },
  };

  async function isDamaged(path: string): Promise<boolean> {
    return (await tellDetails(path).catch(() => undefined))?.isDamaged === true;
  }
}
