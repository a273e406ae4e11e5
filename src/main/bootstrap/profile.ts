import { chmodSync, cpSync, existsSync, mkdirSync, readdirSync, renameSync, rmdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { DesktopApp } from '../../desktop/types.ts';

const NAME = 'Ferlane';
const FORMER_NAME = 'pellwick';
/** As long as copying a large profile to a slow disk may take. */
const LONGEST_WAIT_MS = 60 * 60_000;
const renamedFiles: [string, string][] = [
  ['pellwick-settings.json', 'ferlane-settings.json'],
  ['pellwick.sqlite', 'ferlane.sqlite'],
  ['pellwick.sqlite-wal', 'ferlane.sqlite-wal'],
  ['pellwick.sqlite-shm', 'ferlane.sqlite-shm'],
  ['pellwick.sqlite-journal', 'ferlane.sqlite-journal'],
];

/**
 * Settles where this user's profile lies, before any file in it is opened. A profile from before the
 * product's present name is copied over once; the old one stays as it is. `tell` is called when that begins, and what
 * it answers at its end.
 */
export function migrateProfile(
  app: Pick<DesktopApp, 'folder' | 'setFolder' | 'name'>,
  initialDefaultPath: string,
  tell = () => () => {},
): { path: string; migrated: boolean } {
  const appData = app.folder('appData');
  const current = app.folder('userData');
  const [target, legacy] = [join(appData, NAME), join(appData, FORMER_NAME)];
  const defaults = [join(appData, app.name()), initialDefaultPath, target, legacy];
  if (!defaults.includes(current)) {
    prepareFolder(current);
    return { path: current, migrated: false };
  }

  const isDue = () => existsSync(legacy) && !existsSync(join(target, 'ferlane.sqlite'));
  const migrated = isDue() && oneByOne(appData, () => isDue() && tellWhile(tell, () => adopt(legacy, target, appData)));
  prepareFolder(target);
  const sessionData = app.folder('sessionData');
  app.setFolder('userData', target);
  if ([current, ...defaults].includes(sessionData)) app.setFolder('sessionData', target);
  return { path: target, migrated };
}

/** The program may have been started twice: the second one waits, and finds the library of the first. */
function oneByOne<Result>(appData: string, work: () => Result): Result {
  // SQLite's lock ends with its process.
  const lock = new Database(join(appData, '.ferlane-migration.lock'), { timeout: LONGEST_WAIT_MS });
  try {
    lock.exec('BEGIN EXCLUSIVE');
    return work();
  } finally {
    lock.close();
  }
}

function tellWhile(tell: () => () => void, work: () => void): true {
  const stopTelling = tell();
  try {
    work();
    return true;
  } finally {
    stopTelling();
  }
}

/** Makes a whole copy first, so that a failure half-way leaves everything as it was. */
function adopt(legacy: string, target: string, appData: string): void {
  const staging = join(appData, `.ferlane-migration-${process.pid}`);
  const aside = `${target}.pre-migration-${process.pid}`;
  if (existsSync(staging) || existsSync(aside)) {
    throw new Error('An unfinished Ferlane profile migration already exists.');
  }
  try {
    cpSync(legacy, staging, { recursive: true, errorOnExist: true, force: false, preserveTimestamps: true });
    renameStoredFiles(staging);
    if (existsSync(target)) {
      if (readdirSync(target).length === 0) rmdirSync(target);
      else renameSync(target, aside);
    }
    renameSync(staging, target);
  } catch (error) {
    if (existsSync(aside) && !existsSync(target)) renameSync(aside, target);
    rmSync(staging, { recursive: true, force: true });
    throw error;
  }
}

function prepareFolder(folder: string): void {
  mkdirSync(folder, { recursive: true });
  // The library tells the titles, places and sales of years; other users of the machine have no business there.
  chmodSync(folder, 0o700);
  renameStoredFiles(folder);
}

function renameStoredFiles(folder: string): void {
  for (const [former, present] of renamedFiles) {
    const [from, to] = [join(folder, former), join(folder, present)];
    if (existsSync(from) && !existsSync(to)) renameSync(from, to);
  }
}
