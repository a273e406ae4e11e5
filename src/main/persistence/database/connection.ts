import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import Database from 'better-sqlite3';

export type Connection = Database.Database;

/** Opens or creates the file, with its folders. `:memory:` gives a private library without a file. */
export function openConnection(filePath: string): Connection {
  if (filePath !== ':memory:') mkdirSync(dirname(filePath), { recursive: true });
  return new Database(filePath);
}

/** All or nothing; calls nest, and the outermost one commits. */
export function inOneCommit<Result>(db: Connection, work: () => Result): Result {
  return db.transaction(work)();
}
