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
  let run = transactions.get(db);
  if (!run) {
    run = db.transaction((inside: () => unknown) => inside());
    transactions.set(db, run);
  }
  return run(work) as Result;
}

/** Made once: that takes longer than many a commit. */
const transactions = new WeakMap<Connection, (work: () => unknown) => unknown>();

/** All rows as records, like `all()`, which takes almost twice as long: for thousands of them. */
export function readMany<Row>(statement: Database.Statement<unknown[], unknown[]>, values: unknown[]): Row[] {
  const rows = statement.raw().all(...values);
  const names = statement.columns().map(({ name }) => name);
  const empty = Object.fromEntries(names.map((name) => [name, null]));
  return rows.map((row) => {
    // All of one shape from the start.
    const record: Record<string, unknown> = { ...empty };
    for (let index = 0; index < names.length; index++) record[names[index] ?? ''] = row[index];
    return record as Row;
  });
}
