import type { Connection } from '../../database/connection.ts';

/** Everything refers to the agency by its id, so statuses and jobs stay attached. */
export function amazingAerialsName(db: Connection): void {
  db.exec(`
    UPDATE OR IGNORE agencies SET name = 'AmazingAerials' WHERE id = 'amazing-aerials' AND name = 'amazingAerials'
  `);
}
