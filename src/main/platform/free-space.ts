import { stat, statfs } from 'node:fs/promises';
import { dirname } from 'node:path';

/** What the user may still write on the disk of this folder; null when it cannot be read. */
export async function freeBytes(folder: string): Promise<number | null> {
  try {
    const { bavail, bsize } = await statfs(folder);
    return bavail * bsize;
  } catch {
    return null;
  }
}

/** The same in whole MiB. */
export async function freeMegabytes(folder: string): Promise<number | null> {
  const free = await freeBytes(folder);
  return free === null ? null : Math.floor(free / 1_048_576);
}

/** New words need room as well, and other files may be written meanwhile. */
const SPARE_BYTES = 1_048_576;

/** How much must be free to write this file anew beside itself; 0 when there is as much, or nobody can tell. */
export async function lackingBytes(path: string): Promise<number> {
  const [file, free] = await Promise.all([stat(path).catch(() => null), freeBytes(dirname(path))]);
  const needed = (file?.size ?? 0) + SPARE_BYTES;
  return file && free !== null && free < needed ? needed : 0;
}
