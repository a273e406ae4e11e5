import type { Connection } from './connection.ts';

/** Gives one record's rows of these tables to another, and deletes the first with all that is left of it. */
export function createHandover(db: Connection, tables: readonly string[]): (fromId: string, toId: string) => void {
  const give = tables.map((table) =>
    db.prepare<[toId: string, fromId: string]>(`UPDATE ${table} SET asset_id = ? WHERE asset_id = ?`),
  );
  const remove = db.prepare<[id: string]>('DELETE FROM assets WHERE id = ?');
  return (fromId, toId) => {
    for (const table of give) table.run(toId, fromId);
    remove.run(fromId);
  };
}
