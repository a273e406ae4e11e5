import { lstat } from 'node:fs/promises';
import { basename, extname } from 'node:path';
import type { FileMove } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorCode, errorText } from '../../../../shared/values.ts';
import { Refusal } from './refusal.ts';

const FORBIDDEN = /[\\/<>:|?*"\0]/;

/** Whether a file name, or a part of one, has no folders and no control characters. */
export const isPlainName = (name: string, longest: number): boolean =>
  name.length <= longest && !FORBIDDEN.test(name) && !name.endsWith('.');

/** Equal for two paths that name one file. */
export const nameKey = (path: string, platform: string = process.platform): string =>
  platform === 'win32' || platform === 'darwin' ? path.toLocaleLowerCase() : path;

/** A file's new name with its own extension, whose case may change. */
export function nameWithExtension(name: string, path: string): string {
  const extension = extname(name);
  if (extension === '') return name + extname(path);
  if (extension.toLowerCase() === extname(path).toLowerCase()) return name;
  throw new Refusal(ui('The file extension cannot be changed.'));
}

/** The number counts up from `start` through the list. */
export function patternName(path: string, prefix: string, number: number, suffix: string): string {
  return [prefix, String(number).padStart(3, '0'), suffix].filter((part) => part !== '').join('_') + extname(path);
}

export interface TargetRules {
  /** Both complete the text with the target's name where they want it. */
  duplicate: (name: string) => string;
  /** Without it, a target may take the name of a file that the same rename moves away. */
  otherSource?: (name: string) => string;
}

/** Refuses a rename that would give two files one name, or take the name of an existing file. */
export async function checkTargets(moves: readonly FileMove[], rules: TargetRules): Promise<void> {
  const sources = new Set(moves.map(({ from }) => nameKey(from)));
  const targets = new Set<string>();
  for (const { from, to } of moves) {
    const key = nameKey(to);
    if (targets.has(key)) throw new Refusal(rules.duplicate(basename(to)));
    targets.add(key);
    if (key === nameKey(from)) continue;
    if (sources.has(key)) {
      if (rules.otherSource) throw new Refusal(rules.otherSource(basename(to)));
    } else if (await isTaken(to)) {
      throw new Refusal(ui`A file with this name already exists: ${basename(to)}`);
    }
  }
}

async function isTaken(path: string): Promise<boolean> {
  try {
    await lstat(path);
    return true;
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return false;
    throw new Refusal(ui`Could not check ${basename(path)}: ${errorText(error)}`);
  }
}
