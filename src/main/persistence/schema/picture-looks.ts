import type { Connection } from '../database/connection.ts';

/** How pictures look, by their fingerprints. They belong to no schema version, so older programs still open the library. */
export function createPictureLooksTable(db: Connection): void {
  db.exec('CREATE TABLE IF NOT EXISTS picture_looks (fingerprint TEXT PRIMARY KEY, look BLOB NOT NULL) WITHOUT ROWID');
}
