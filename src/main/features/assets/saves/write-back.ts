import type { AssetRecord } from '../../../../shared/records/asset.ts';
import type { GetDatabase } from '../../../persistence/operations.ts';
import type { FileTurns } from '../files/file-turns.ts';
import { takesTags, type WriteTags } from './tag-writer.ts';

/** Writes the library's metadata of a file into the file, when that takes any; what fails, the next start makes up for. */
export function createWriteBack(getDatabase: GetDatabase, turns: FileTurns, writeTags: WriteTags) {
  return async (record: AssetRecord): Promise<void> => {
    if (!takesTags(record)) return;
    const file = turns.fileAt(record.path);
    getDatabase()?.noteUnwritten(file.path);
    await turns.runOn(file, async () => {
      const { path } = file;
      const { size, modified } = await writeTags({ ...record, ...getDatabase()?.readAsset(path), path });
      getDatabase()?.noteWritten(path);
      Object.assign(record, { size, modified });
    });
  };
}
