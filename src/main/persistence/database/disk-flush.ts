import { open } from 'node:fs/promises';
import type { Connection } from './connection.ts';

const INTERVAL_MS = 500;

/**
 * Brings what was committed from the system's cache to the disk, so that a power cut takes the last moment at most.
 * SQLite could do it within each commit, but would hold up the program for as long as the disk needs: for minutes
 * when a large folder's statuses are saved. Answers how to end it; closing the library flushes what is left.
 */
export function flushInBackground(db: Connection, flush: (path: string) => Promise<void> = flushFile): () => void {
  const countChanges = db.prepare<[], number>('SELECT total_changes()').pluck();
  let flushed = countChanges.get();
  let isFlushing = false;

  const flushChanges = async (): Promise<void> => {
    const changes = countChanges.get();
    if (isFlushing || changes === flushed) return;
    isFlushing = true;
    try {
      await flush(`${db.name}-wal`);
      flushed = changes;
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
