import { open } from 'node:fs/promises';
import type { Connection } from './connection.ts';

const INTERVAL_MS = 500;
/** As many rows as a few megabytes of the log hold. */
const CHECKPOINT_CHANGES = 500;
/** 64 MB; then each commit would look whether it can empty the log. */
const LONGEST_LOG_PAGES = 16_000;

/** Carries the log of the library at this path into the library itself, on another thread. */
export type Checkpoint = (library: string) => Promise<unknown>;

/**
 * Brings what was committed from the system's cache to the disk, so that a power cut takes the last moment at most.
 * SQLite could do it within each commit, but would hold up the program for as long as the disk needs: for minutes
 * when a large folder's statuses are saved. With a `checkpoint`, it does not write the library itself either, which waits
 * for the disk twice. Answers how to end it; closing the library flushes what is left.
 */
export function flushInBackground(
  db: Connection,
  checkpoint?: Checkpoint,
  flush: (path: string) => Promise<void> = flushFile,
): () => void {
  const countChanges = db.prepare<[], number>('SELECT total_changes()').pluck();
  let flushed = countChanges.get() ?? 0;
  let checkpointed = flushed;
  let isFlushing = false;
  if (checkpoint) db.pragma(`wal_autocheckpoint = ${LONGEST_LOG_PAGES}`);

  const flushChanges = async (): Promise<void> => {
    const changes = countChanges.get() ?? 0;
    if (isFlushing || changes === flushed) return;
    isFlushing = true;
    try {
      await flush(`${db.name}-wal`);
      flushed = changes;
      if (!checkpoint || changes - checkpointed < CHECKPOINT_CHANGES) return;
      await checkpoint(db.name);
      checkpointed = changes;
    } catch {
      // The next round tries again.
    } finally {
      isFlushing = false;
    }
  };
  const timer = setInterval(flushChanges, INTERVAL_MS).unref();
  return () => clearInterval(timer);
}

async function flushFile(path: string): Promise<void> {
  const file = await open(path, 'r+');
  try {
    await file.datasync();
  } finally {
    await file.close();
  }
}
