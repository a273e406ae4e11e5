import { statfs } from 'node:fs/promises';

/** What the user may still write on the disk of this folder, in whole MiB; null when it cannot be read. */
export async function freeMegabytes(folder: string): Promise<number | null> {
  try {
    const { bavail, bsize } = await statfs(folder);
    return Math.floor((bavail * bsize) / 1_048_576);
  } catch {
    return null;
  }
}
