import { readdir } from 'node:fs/promises';
import { dirname } from 'node:path';
import { exists } from './exists.ts';

/** Where the systems show the disks that are plugged in. */
const DISKS = /^(?:\/Volumes|\/mnt|\/media(?:\/[^/]+)?|\/run\/media(?:\/[^/]+)?)$/;

/** Whether the file has left its place. One whose disk is away has not. */
export async function hasMovedAway(path: string): Promise<boolean> {
  return !(await exists(path)) && !(await isOnMissingDisk(dirname(path)));
}

async function isOnMissingDisk(folder: string): Promise<boolean> {
  const parent = dirname(folder);
  if (!(await exists(folder))) return DISKS.test(folder) || parent === folder || isOnMissingDisk(parent);
  // Where a disk was, an empty folder may stay.
  return DISKS.test(folder) || (DISKS.test(parent) && (await readdir(folder).catch(() => [])).length === 0);
}
