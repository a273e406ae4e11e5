import type { Stats } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { exiftool, exiftoolReader } from '../../integrations/media-tools/exiftool.ts';
import { readTagsOfMany } from '../../integrations/media-tools/exiftool-batch.ts';
import type { EmbeddedMetadata } from './embedded-fields.ts';
import { createEmbeddedReader, readSingleFile } from './embedded-reader.ts';
import { createEmbeddedWriter, type EmbeddedWriter, type WrittenFile } from './embedded-writer.ts';
import { discardInterruptedWrite } from './interrupted-writes.ts';
import { createKnownWords } from './known-words.ts';
import { repairPhoto } from './photo-repair.ts';
import { createRecoveryQuestion, type RecoveryDialogDependencies } from './recovery-question.ts';
import { createExiftoolRecovery } from './write-recovery.ts';

export interface EmbeddedMetadataService extends EmbeddedWriter {
  /**
   * The metadata that up to 24 files carry, by path as given. A file that cannot be read is missing from the
   * answer and has left a warning.
   */
  readEmbeddedRecords(paths: string[]): Promise<Map<string, EmbeddedMetadata>>;
  /** The same for one file at once, whose state the caller may have `found`; null when it cannot be read. */
  readEmbeddedRecord(path: string, found?: Stats): Promise<EmbeddedMetadata | null>;
  discardInterruptedWrite: typeof discardInterruptedWrite;
  /** See `repairPhoto`; for a photo as it was `found`. */
  repairPhoto(photo: Pick<AssetRecord, 'path'>, found: Stats | null): Promise<WrittenFile>;
}

interface EmbeddedMetadataDependencies extends RecoveryDialogDependencies {
  /** Keeps the cached previews of a file whose tags alone have changed. */
  preserveMetadataPreviews: Parameters<typeof createEmbeddedWriter>[0]['preserveMetadataPreviews'];
}

/** Reads and writes the title, keywords and other words inside media files. */
export function createEmbeddedMetadata(dependencies: EmbeddedMetadataDependencies): EmbeddedMetadataService {
  const { preserveMetadataPreviews } = dependencies;
  const writeWithRecovery = createExiftoolRecovery({ confirmRecovery: createRecoveryQuestion(dependencies) });
  const readAll = createEmbeddedReader({ exiftool: exiftoolReader, readBatch: readTagsOfMany });
  const known = createKnownWords();
  return {
    readEmbeddedRecords: (paths) => known.readAll(paths, readAll),
    readEmbeddedRecord: (path, found) => known.readOne(path, (file) => readSingleFile(file, exiftoolReader), found),
    discardInterruptedWrite,
    async repairPhoto({ path }, found) {
      const before = found ?? (await stat(path));
      const after = await repairPhoto(path, before);
      await preserveMetadataPreviews(path, before, after).catch(() => {});
      return { size: after.size, modified: after.mtime.toISOString() };
    },
    ...createEmbeddedWriter({ exiftool, writeWithRecovery, preserveMetadataPreviews }),
  };
}
