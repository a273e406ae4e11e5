import type { GetDatabase } from '../../../persistence/operations.ts';
import type { WritableAsset, WrittenFile } from '../../metadata/embedded-writer.ts';
import type { FileTurns } from '../files/file-turns.ts';

export type WriteTags = (asset: WritableAsset) => Promise<WrittenFile>;

/** Writes a record's metadata into its file and stores the file's new size and time, which every write changes. */
export function createTagWriter(
  getDatabase: GetDatabase,
  turns: Pick<FileTurns, 'noteSave'>,
  writeEmbedded: WriteTags,
): WriteTags {
  return async (asset) => {
    const written = await writeEmbedded(asset);
    turns.noteSave(asset.path);
    const library = getDatabase();
    if (!library) throw new Error('Could not update the saved file details.');
    library.saveFileStat(asset.path, { size: written.size, modified: written.modified });
    return written;
  };
}
