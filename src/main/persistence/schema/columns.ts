import type { Connection } from '../database/connection.ts';

/** Adds the columns that the table lacks; each is given with its SQL type and constraints. */
export function addColumns(db: Connection, table: string, columns: Record<string, string>): void {
  for (const [name, definition] of Object.entries(columns)) {
    if (!hasColumn(db, table, name)) db.exec(`ALTER TABLE ${table} ADD COLUMN ${name} ${definition}`);
  }
}

export function hasColumn(db: Connection, table: string, column: string): boolean {
  return db.prepare('SELECT 1 FROM pragma_table_info(?) WHERE name = ?').get(table, column) !== undefined;
}
