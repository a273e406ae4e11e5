import type { Connection } from '../database/connection.ts';

/** Lets pending generations follow their files. It belongs to no schema version, so older programs still open the library. */
export function createPendingGenerationsTable(db: Connection): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS pending_generations (
      operation_id TEXT PRIMARY KEY,
      source_path TEXT NOT NULL,
      history_id INTEGER
    ) WITHOUT ROWID`);
}
