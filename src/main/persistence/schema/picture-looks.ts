import type { Connection } from '../database/connection.ts';

/**
 * How pictures look, and the words of those that others have replaced, by their fingerprints. The tables belong to no schema
 * version, so older programs still open the library.
 */
export function createPictureLooksTable(db: Connection): void {
  db.exec(`
    CREATE TABLE IF NOT EXISTS picture_looks (fingerprint TEXT PRIMARY KEY, look BLOB NOT NULL) WITHOUT ROWID;
    CREATE TABLE IF NOT EXISTS former_words (fingerprint TEXT PRIMARY KEY, words TEXT NOT NULL) WITHOUT ROWID`);
}
