import { dirname } from 'node:path';
import { BATCH_LIMIT } from '../../../../shared/agencies/amazing-aerials.ts';

interface PlannedFile {
  /** The library file, whose folder counts. */
  sourcePath?: string | null | undefined;
  filePath?: string | null | undefined;
}

/**
 * The next batch out of a queue: the first folder up to the limit, and each later folder that still fits whole.
 * The batch is in the order of the folders.
 */
export function planBatch<File extends PlannedFile>(files: readonly File[], limit = BATCH_LIMIT): File[] {
  const folders = new Map<string, File[]>();
  for (const file of files) {
    const folder = dirname(file.sourcePath || file.filePath || '');
    const together = folders.get(folder) ?? [];
    together.push(file);
    folders.set(folder, together);
  }
  const [first = [], ...others] = folders.values();
  const batch = first.slice(0, limit);
  for (const folder of others) if (batch.length + folder.length <= limit) batch.push(...folder);
  return batch;
}
