import { createSlots } from '../../../platform/slots.ts';
import type { EmbeddedMetadata } from '../../metadata/embedded-fields.ts';
import { SCAN_BATCH_SIZE, yieldToOthers } from '../scan/groups.ts';
import type { MediaReaders } from '../scan/media-readers.ts';

type ReadWords = MediaReaders['readEmbeddedRecords'];

interface Batch {
  paths: string[];
  words: ReturnType<ReadWords>;
}

const RUNS_AT_ONCE = 3;

/**
 * Reads the words of single files; null for one that cannot be read. Thousands may be asked for at once, and each
 * call of `read` starts a process: it gets many of them.
 */
export function createWordReader(read: ReadWords): (path: string) => Promise<EmbeddedMetadata | null> {
  const inReadSlot = createSlots(RUNS_AT_ONCE);
  let open: Batch | null = null;

  function newBatch(): Batch {
    const paths: string[] = [];
    const words = inReadSlot(async () => {
      await yieldToOthers();
      if (open?.paths === paths) open = null;
      return read(paths);
    });
    return { paths, words };
  }

  return async (path) => {
    if (!open || open.paths.length === SCAN_BATCH_SIZE) open = newBatch();
    open.paths.push(path);
    return (await open.words).get(path) ?? null;
  };
}
