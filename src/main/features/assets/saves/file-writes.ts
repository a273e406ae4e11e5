import { stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { errorText } from '../../../../shared/values.ts';
import type { GetDatabase, UnwrittenFile } from '../../../persistence/operations.ts';
import { exists } from '../../../platform/exists.ts';
import { extensionOf } from '../../../platform/file-names.ts';
import { createSlots } from '../../../platform/slots.ts';
import type { WritableAsset, WrittenFile } from '../../metadata/embedded-writer.ts';
import type { FileTurns } from '../files/file-turns.ts';
import type { WriteTags } from './tag-writer.ts';

export interface FileWritesDependencies {
  getDatabase: GetDatabase;
  turns: Pick<FileTurns, 'run'>;
  writeTags: WriteTags;
  findCompanions(path: string): Promise<string[]>;
  /** Deletes the half-written file of a write that was killed; fails when there is an older one, which is not ours. */
  discardInterruptedWrite(path: string, since: string): Promise<void>;
}

const FILE_WRITES = 2;

/** Writes what the library holds into the files, two at a time, an EPS together with its companions. */
export function createFileWrites(dependencies: FileWritesDependencies) {
  const { getDatabase, turns, writeTags, findCompanions, discardInterruptedWrite } = dependencies;
  const inWriteSlot = createSlots(FILE_WRITES);

  return {
    /** Null when `isWanted` says no as the file's turn comes; then it stays noted as unwritten. */
    write: (asset: WritableAsset, isWanted = () => true) =>
      inWriteSlot(async () => (isWanted() ? writeWithCompanions(asset) : null)),

    /** Brings the files up to date whose last write failed or was killed; to be called once at each start. */
    async finishInterrupted(): Promise<void> {
      const unwritten = getDatabase()?.getUnwrittenFiles() ?? [];
      await Promise.all(unwritten.map((file) => turns.run([file.path], () => inWriteSlot(() => finish(file)))));
    },
  };

  async function writeWithCompanions(asset: WritableAsset) {
    const written: WrittenFile = await writeTags(asset);
    const companions = await companionsOf(asset.path);
    for (const path of companions) await writeCompanion(asset, path);
    getDatabase()?.noteWritten(asset.path);
    return { ...written, companionMetadataWritten: companions.length };
  }

  async function companionsOf(path: string): Promise<string[]> {
    return extensionOf(path) === '.eps' ? findCompanions(path) : [];
  }

  /** New tags leave the picture's measures as they were: Depositphotos' rules go on using them. */
  async function writeCompanion(asset: WritableAsset, path: string): Promise<void> {
    const library = getDatabase();
    const measures = library?.getDepositphotosPreview(asset.path, path, await stat(path));
    await writeTags({ ...asset, path });
    if (measures) library?.saveDepositphotosPreview(asset.path, path, await stat(path), measures);
  }

  async function finish({ path, since }: UnwrittenFile): Promise<void> {
    try {
      const library = getDatabase();
      const stored = library?.readAsset(path);
      if (stored && (await exists(path))) {
        for (const file of [path, ...(await companionsOf(path))]) await discardInterruptedWrite(file, since);
        await writeWithCompanions({ path, metadata: stored.metadata });
      } else if (await exists(dirname(path))) {
        // On a disk that is away, the file waits for a later start.
        library?.noteWritten(path);
      }
    } catch (error) {
      console.warn(`Unable to finish writing the metadata of ${path}: ${errorText(error)}`);
    }
  }
}
