import { existsSync, mkdirSync, rmSync, watch, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';

/**
 * One instance for each profile folder. SQLite's lock holds exactly as long as the process lives, even
 * when it is killed. Answers null when another instance has it; that one is rung with an empty file.
 * Nothing else in this process may open the lock's file: closing it there would drop the lock.
 */
export function lockInstance(folder: string, onRing: () => void): { release(): void } | null {
  mkdirSync(folder, { recursive: true });
  const bell = join(folder, 'instance.show');
  const database = new Database(join(folder, 'instance.lock'), { timeout: 0 });
  try {
    database.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    database.close();
    if (!isBusy(error)) throw error;
    writeFileSync(bell, '');
    return null;
  }

  const answer = () => {
    if (!existsSync(bell)) return;
    rmSync(bell, { force: true });
    onRing();
  };
  const watcher = watch(folder, { persistent: false }, (_event, name) => {
    if (name === null || name === 'instance.show') answer();
  });
  // A ring from before the watch began.
  setImmediate(answer);
  return {
    release: () => {
      watcher.close();
      database.close();
    },
  };
}

const isBusy = (error: unknown) => error instanceof Database.SqliteError && error.code.startsWith('SQLITE_BUSY');
