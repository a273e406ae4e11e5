import { type Connection, inOneCommit } from '../database/connection.ts';
import { type Migration, migrations as releasedMigrations } from './migrations/index.ts';
import { type PruneReport, pruneUpgradeBackups, takeUpgradeBackup } from './upgrade-backups.ts';

interface UpgradeReport {
  from: number;
  to: number;
  /** The snapshot taken before the upgrade. */
  backup: string | null;
  removedBackups?: string[];
  failedBackups?: PruneReport['failed'];
}

/**
 * Brings the open library to the newest schema, with a snapshot beside it before anything changes.
 * An interrupted upgrade goes on from its last finished migration at the next call.
 * Refuses a library of a newer program before touching it.
 */
export function initializeSchema(db: Connection, migrations: readonly Migration[] = releasedMigrations): UpgradeReport {
  const latest = migrations.at(-1)?.version ?? 0;
  const current = Number(db.pragma('user_version', { simple: true }));
  if (current > latest) throw new Error(newerLibraryMessage(current, latest));
  db.pragma('journal_mode = WAL');
  // What a statement may have to undo: in a file, keeping it takes four times as long as the change itself.
  db.pragma('temp_store = MEMORY');
  db.pragma('foreign_keys = ON');

  const pending = migrations.filter(({ version }) => version > current);
  if (pending.length === 0) return { from: current, to: current, backup: null };
  const backup = takeUpgradeBackup(db, current);
  for (const migration of pending) apply(db, migration);
  return { from: current, to: latest, backup, ...(backup !== null && removeOldBackups(db, backup)) };
}

function newerLibraryMessage(current: number, latest: number): string {
  return `This database was created by a newer version of Ferlane (schema version ${current}; this version supports up to ${latest}). Update Ferlane to open it. The database has not been changed.`;
}

function apply(db: Connection, { version, up }: Migration): void {
  inOneCommit(db, () => {
    up(db);
    db.pragma(`user_version = ${version}`);
  });
}

function removeOldBackups(db: Connection, backup: string): Pick<UpgradeReport, 'removedBackups' | 'failedBackups'> {
  const { removed, failed } = pruneUpgradeBackups(db.name, { protectedPath: backup });
  for (const { file, error } of failed) {
    console.warn(`Could not remove an old database snapshot (${file}): ${error}`);
  }
  return { removedBackups: removed, failedBackups: failed };
}
