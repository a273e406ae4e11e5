/*
 * Adds the exclusive flag, which starts at 0 for agencies already listed.
 */
import type { Connection } from '../../database/connection.ts';
import { addColumns } from '../columns.ts';

export function agencyExclusive(db: Connection): void {
  addColumns(db, 'agency_inclusion', { exclusive: 'INTEGER NOT NULL DEFAULT 0' });
}
