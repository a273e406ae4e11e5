import type { AssetRecord } from '../../../../shared/records/asset.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import type { WrittenFile } from '../../metadata/embedded-writer.ts';
import type { FileTurns } from '../files/file-turns.ts';
import { takesTags } from './metadata-saves.ts';

/** Writes the library's metadata of a file into the file, when that takes any. */
export function createWriteBack(
  getDatabase: GetDatabase,
  turns: FileTurns,
  writeEmbedded: (asset: AssetRecord) => Promise<WrittenFile>,
) {
  return async (record: AssetRecord): Promise<void> => {
    if (!takesTags(record)) return;
    await turns.run([record.path], async () => {
      const path = turns.currentPath(record.path);
      const { size, modified } = await writeEmbedded({ ...record, ...getDatabase()?.readAsset(path), path });
      getDatabase()?.saveFileStat(path, { size, modified });
      Object.assign(record, { size, modified });
    });
  };
}
