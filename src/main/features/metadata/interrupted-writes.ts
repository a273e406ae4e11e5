import { readdir, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { exists } from '../../platform/exists.ts';
import { extensionOf } from '../../platform/file-names.ts';
import { isUnfinishedSvg } from './svg-metadata.ts';
import { exiftoolTemporary, isTemporaryFileOpen } from './temporary-file.ts';

const CHECK_MS = 500;
/** As long as a single write may take. */
const PATIENCE_MS = 10 * 60_000;

/**
 * Deletes the half-written file of a write that this very program began and could not end. An ExifTool that
 * outlived the program is still at it, and may finish.
 */
export async function discardInterruptedWrite(source: string): Promise<void> {
  if (extensionOf(source) === '.svg') return discardSvg(source);
  const temporary = exiftoolTemporary(source);
  const giveUpAt = Date.now() + PATIENCE_MS;
  while ((await exists(temporary)) && (await isTemporaryFileOpen(temporary))) {
    if (Date.now() > giveUpAt) throw new Error(`Another program is still writing ${source}.`);
    await pause(CHECK_MS);
  }
  await rm(temporary, { force: true });
}

async function discardSvg(source: string): Promise<void> {
  const folder = dirname(source);
  const leftovers = (await readdir(folder)).filter((name) => isUnfinishedSvg(name, source));
  for (const name of leftovers) await rm(join(folder, name), { force: true });
}
