import { closeSync, fsyncSync, openSync, readdirSync, renameSync, rmSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { errorText } from '../../../shared/values.ts';
import type { Connection } from '../database/connection.ts';

const KEEP_UPGRADE_BACKUPS = 2;

/** Copies the library beside itself; null for one that holds nothing yet. An older snapshot stays until the new one is whole. */
export function takeUpgradeBackup(db: Connection, version: number): string | null {
  if (db.memory || !db.name || !hasTables(db)) return null;
  const target = `${db.name}${BACKUP_MARK}${version}.bak`;
  const unfinished = `${target}.part`;
  try {
    rmSync(unfinished, { force: true });
    db.prepare('VACUUM INTO ?').run(unfinished);
    flushToDisk(unfinished);
    renameSync(unfinished, target);
  } catch (error) {
    discard(unfinished);
    throw new Error(`Could not back up the database before upgrading it (${target}): ${errorText(error)}`);
  }
  return target;
}

export interface PruneReport {
  removed: string[];
  failed: { file: string; error: string }[];
}

/** Deletes all but the newest snapshots of a library; `protectedPath` stays and counts as one of those kept. */
export function pruneUpgradeBackups(
  databasePath: string,
  {
    keep = KEEP_UPGRADE_BACKUPS,
    protectedPath,
    remove = (file) => rmSync(file, { force: true }),
  }: { keep?: number; protectedPath?: string; remove?: (file: string) => void } = {},
): PruneReport {
  const report: PruneReport = { removed: [], failed: [] };
  const attempt = (file: string, action: () => void) => {
    try {
      action();
    } catch (error) {
      report.failed.push({ file, error: errorText(error) });
    }
  };
  attempt(dirname(databasePath), () => {
    const others = backupsOf(databasePath).filter((file) => file !== protectedPath);
    for (const file of others.slice(Math.max(0, keep - (protectedPath ? 1 : 0)))) {
      attempt(file, () => {
        remove(file);
        report.removed.push(file);
      });
    }
  });
  return report;
}

const BACKUP_MARK = '.pre-migration-v';

/** What cannot be deleted now is in the way of the next upgrade, which says so. */
function discard(path: string): void {
  try {
    rmSync(path, { force: true });
  } catch {}
}

/** `VACUUM INTO` leaves its file to the system's cache. */
function flushToDisk(path: string): void {
  const file = openSync(path, 'r+');
  try {
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
}

function hasTables(db: Connection): boolean {
  return (
    db.prepare(`SELECT 1 FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%'`).get() !== undefined
  );
}

/** Newest schema version first. */
function backupsOf(databasePath: string): string[] {
  const prefix = basename(databasePath) + BACKUP_MARK;
  return readdirSync(dirname(databasePath))
    .filter((name) => name.startsWith(prefix) && /^\d+\.bak$/.test(name.slice(prefix.length)))
    .sort((a, b) => Number.parseInt(b.slice(prefix.length), 10) - Number.parseInt(a.slice(prefix.length), 10))
    .map((name) => join(dirname(databasePath), name));
}
