import { readdir, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { exiftoolTemporary } from '../../integrations/media-tools/exiftool.ts';
import { exists } from '../../platform/exists.ts';
import { extensionOf } from '../../platform/file-names.ts';
import { isUnfinishedSvg } from './svg-metadata.ts';
import { isTemporaryFileOpen } from './temporary-file.ts';

const CHECK_MS = 500;
/** As long as a single write may take. */
const PATIENCE_MS = 10 * 60_000;
/** Disks round their times. */
const ROUNDING_MS = 2000;

/**
 * Deletes the half-written file of a write that this very program began and could not end. An ExifTool that
 * outlived the program is still at it, and may finish. With the time since when the file was to be written, it
 * fails for an older leftover: another program has left it, or the user has decided to keep it.
 */
export async function discardInterruptedWrite(source: string, since?: string): Promise<void> {
  if (extensionOf(source) === '.svg') return discardSvg(source);
  const temporary = exiftoolTemporary(source);
  if (since && (await isOlder(temporary, since))) throw new Error(`Another program has left ${temporary}.`);
  const giveUpAt = Date.now() + PATIENCE_MS;
  while ((await exists(temporary)) && (await isTemporaryFileOpen(temporary))) {
    if (Date.now() > giveUpAt) throw new Error(`Another program is still writing ${source}.`);
    await pause(CHECK_MS);
  }
  await rm(temporary, { force: true });
}

/** By the time of its last change of any kind: ExifTool gives the file the photo's own time. */
async function isOlder(file: string, time: string): Promise<boolean> {
  const state = await stat(file).catch(() => null);
  return state !== null && state.ctimeMs + ROUNDING_MS < Date.parse(time);
}

async function discardSvg(source: string): Promise<void> {
  const folder = dirname(source);
  const leftovers = (await readdir(folder)).filter((name) => isUnfinishedSvg(name, source));
  for (const name of leftovers) await rm(join(folder, name), { force: true });
}
