import { stat, statfs } from 'node:fs/promises';
import { dirname } from 'node:path';
import { ui } from '../../../shared/ui.ts';
import { UploadCopyError } from './upload-copy.ts';

const MIB = 1_048_576n;
const MARGIN = 64n * MIB;
const RESERVE = 1024n * MIB;

/**
 * Where a copy of this video is built. The disk with the program's data keeps room for several videos; the
 * source's own disk is taken when it has more. Fails when neither has enough.
 */
export async function chooseBuildVolume(cacheFolder: string, source: string): Promise<'cache' | 'source'> {
  const size = BigInt((await stat(source)).size);
  const free = { cache: await freeBytes(cacheFolder), source: await freeBytes(dirname(source)) };
  const required = size + MARGIN;
  const preferred = free.cache < size * 5n + RESERVE && free.source > free.cache ? 'source' : 'cache';
  const other = preferred === 'source' ? 'cache' : 'source';
  const chosen = free[preferred] < required && free[other] >= required ? other : preferred;
  if (free[chosen] >= required) return chosen;
  throw new UploadCopyError(
    ui`Not enough disk space to prepare this video upload. About ${String(required / MIB)} MB is required and ${String(free[chosen] / MIB)} MB is available. Free disk space, then retry this upload.`,
    'insufficient-disk-space',
  );
}

async function freeBytes(folder: string): Promise<bigint> {
  const { bavail, bsize } = await statfs(folder, { bigint: true });
  return bavail * bsize;
}
