import { statfs } from 'node:fs/promises';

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
