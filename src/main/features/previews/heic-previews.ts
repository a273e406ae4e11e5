/*
 * Turns a HEIC path into the file URL of a cached JPEG, converting when the cache has no filled
 * file for it. The cache name comes from the path and its `stat` result, and the same key finds a
 * job that is already running. Failures are logged and become null, so callers need no catch.
 */
import { mkdir, rename, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { PreviewUrl } from '../../../shared/records/preview.ts';
import { errorText } from '../../../shared/values.ts';
import type { ConvertHeic } from './image-preview.ts';
import { fileKey, isFilledFile } from './preview-cache.ts';

/** Full-size JPEGs of HEIC photos, which pages cannot show; requests for one file share one job. */
export function createHeicPreviews({ folder, convertHeic }: { folder: string; convertHeic: ConvertHeic }) {
  const jobs = new Map<string, Promise<PreviewUrl>>();

  const make = async (path: string, cached: string) => {
    if (await isFilledFile(cached)) return pathToFileURL(cached).href;
    // Written beside its target and then renamed, so a half-written JPEG never bears the cached
    // name. The process id keeps two processes apart.
    const temporary = `${cached}.${process.pid}.part`;
    try {
      await mkdir(folder, { recursive: true });
      await writeFile(temporary, await convertHeic(path, 0.88));
      await rename(temporary, cached);
      return pathToFileURL(cached).href;
    } finally {
      // After a successful rename nothing is left here, which `force` accepts.
      await rm(temporary, { force: true });
    }
  };

  return async (path: unknown): Promise<PreviewUrl | null> => {
    if (typeof path !== 'string' || !path.toLowerCase().endsWith('.heic')) return null;
    try {
      const state = await stat(path);
      if (!state.isFile()) return null;
      const key = fileKey(path, state);
      // No await lies between `get` and `set`, so two requests cannot both start a job. A failed
      // job leaves the map too, and the next request tries again.
      const job = jobs.get(key) ?? make(path, join(folder, `${key}.jpg`)).finally(() => jobs.delete(key));
      jobs.set(key, job);
      return await job;
    } catch (error) {
      console.warn('Unable to generate HEIC preview:', errorText(error));
      return null;
    }
  };
}
