/** Upgrades a library, and is killed within the migration of the given version: before its changes, or after them. */
import { openConnection } from '../database/connection.ts';
import { initializeSchema } from '../schema/initialize-schema.ts';
import { migrations } from '../schema/migrations/index.ts';

const [file = '', version, moment] = process.argv.slice(2);

const deadly = migrations.map((migration) => ({
  ...migration,
  up(db: Parameters<typeof migration.up>[0]) {
    if (migration.version !== Number(version)) return migration.up(db);
    if (moment === 'after') migration.up(db);
    process.kill(process.pid, 'SIGKILL');
  },
}));

initializeSchema(openConnection(file), deadly);
