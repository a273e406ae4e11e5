import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { copyFile, link, open, rename, rm, stat, unlink, utimes } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { FileMove } from '../../../../shared/records/asset.ts';
import { errorCode, errorText } from '../../../../shared/values.ts';

/** A move by way of a hidden name, so that an interrupted one can be put right. */
export interface HiddenMove extends FileMove {
  temporary: string;
}

/** Hears of each step before it begins. */
interface RenameLog {
  leaving(files: HiddenMove[]): void;
  arriving(files: HiddenMove[]): void;
}

interface RenameFailure {
  ok: false;
  error: string;
  /** The files that could not get their former names back, each with the reason. */
  problems: string[];
}

export const LONGEST_NAME = 255;
/** How systems say that a disk knows no second names; Windows says EISDIR of exFAT. */
const NO_HARD_LINK = new Set(['EPERM', 'EACCES', 'ENOTSUP', 'EOPNOTSUPP', 'ENOSYS', 'EISDIR']);

/**
 * Renames all files or none. Every file leaves its place before the first one arrives, so files may take
 * each other's names and names may change in case only. Never replaces a file.
 */
export async function renameFilesAtomically(
  moves: readonly FileMove[],
  folder: string,
  log?: RenameLog,
): Promise<{ ok: true } | RenameFailure> {
  const files = moves.map(({ from, to }) => ({ from, to, temporary: hiddenPath(folder, from, 'ferlane-rename-tmp') }));
  const left: HiddenMove[] = [];
  const arrived: HiddenMove[] = [];
  try {
    log?.leaving(files);
    for (const file of files) {
      await rename(file.from, file.temporary);
      left.push(file);
    }
    log?.arriving(files);
    for (const file of files) {
      await renameWithoutOverwrite(file.temporary, file.to);
      arrived.push(file);
    }
    return { ok: true };
  } catch (error) {
    const problems = await undoRenames(arrived);
    problems.push(...(await undoRenames(left.slice(arrived.length).map(backFromHiding))));
    return renameFailure(problems, `Rename failed: ${errorText(error)}`);
  }
}

/** Gives renamed files their former names, last first; answers what went wrong. */
export async function undoRenames(moves: readonly FileMove[]): Promise<string[]> {
  const problems: string[] = [];
  for (const { from, to } of moves.toReversed()) {
    await renameWithoutOverwrite(to, from).catch((error) => problems.push(problemOf(from, error)));
  }
  return problems;
}

export const renameFailure = (problems: string[], otherwise: string): RenameFailure => ({
  ok: false,
  error: problems.length > 0 ? `Rename failed and rollback was incomplete: ${problems.join('; ')}` : otherwise,
  problems,
});

export const problemOf = (path: string, error: unknown): string => `${basename(path)}: ${errorText(error)}`;

export const backFromHiding = ({ from, temporary }: HiddenMove): FileMove => ({ from, to: temporary });

/** Moves a file, also to another disk. An existing target is never replaced; after a failure the file is at its source. */
export async function moveFileWithoutOverwrite(
  from: string,
  to: string,
  temporary = hiddenPath(dirname(to), from, 'ferlane-move-tmp'),
): Promise<void> {
  try {
    await renameWithoutOverwrite(from, to);
  } catch (error) {
    if (errorCode(error) !== 'EXDEV') throw error;
    await copyWithoutOverwrite(from, to, temporary);
    await removeFormerName(from, to);
  }
}

/** A hidden name that tells the file's own; a name too long for that is cut. */
export function hiddenPath(folder: string, path: string, purpose: string): string {
  const end = `.${randomUUID()}.${purpose}`;
  let name = basename(path);
  while (Buffer.byteLength(name) + end.length + 1 > LONGEST_NAME) name = [...name].slice(0, -1).join('');
  return join(folder, `.${name}${end}`);
}

/** The file appears under its own name only when it is complete and safe on its disk. */
async function copyWithoutOverwrite(from: string, to: string, temporary: string): Promise<void> {
  try {
    const { atime, mtime } = await stat(from);
    await copyFile(from, temporary, constants.COPYFILE_EXCL);
    await utimes(temporary, atime, mtime);
    await flush(temporary);
    await renameWithoutOverwrite(temporary, to);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
}

/** Renaming would replace a file that has just appeared; a second name for the file can't. */
async function renameWithoutOverwrite(from: string, to: string): Promise<void> {
  try {
    await link(from, to);
  } catch (error) {
    if (!NO_HARD_LINK.has(errorCode(error))) throw error;
    return renameOntoOwnFile(from, to);
  }
  await removeFormerName(from, to);
}

/** For disks that know no second names: an empty file of our own takes the new name first. */
async function renameOntoOwnFile(from: string, to: string): Promise<void> {
  await (await open(to, 'wx')).close();
  try {
    await rename(from, to);
  } catch (error) {
    // A network disk can report a failure after it has done the work.
    if ((await stat(to).catch(() => null))?.size) return;
    await rm(to, { force: true }).catch(() => {});
    throw error;
  }
}

async function removeFormerName(from: string, to: string): Promise<void> {
  try {
    await unlink(from);
  } catch (error) {
    // The new name is the only one by now.
    if (errorCode(error) === 'ENOENT') return;
    await rm(to, { force: true }).catch(() => {});
    throw error;
  }
}

/** Windows flushes only what is open for writing. */
async function flush(path: string): Promise<void> {
  const file = await open(path, process.platform === 'win32' ? 'r+' : 'r');
  await file.sync().finally(() => file.close());
}
