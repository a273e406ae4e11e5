/*
 * Takes the small picture embedded in a JPEG's EXIF data, turns it upright and keeps it as a file
 * whose URL the page can show. A request passes from the finished file to the remembered misses
 * and then to a running job, so each step is reached only if the one before has no answer.
 * Whatever fails on the way becomes null for the caller.
 */
import { mkdir, rename, rm, stat, writeFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import ExifReader from 'exifreader';
import type { PreviewUrl } from '../../../shared/records/preview.ts';
import { openPicture, pictureHead } from '../../integrations/media-tools/open-picture.ts';
import { readHead } from '../../platform/read-head.ts';
import { fileKey, isFilledFile } from './preview-cache.ts';
import type { PreviewTimer } from './timing.ts';

/**
 * Part of the file name's hash: another value here leaves the old placeholders unused and makes
 * new ones.
 */
const PIPELINE = 'exif-placeholder-v1';
const SMALLEST_EDGE = 100;
/**
 * Compares width divided by height. A 6000x4000 photo (1.5) accepts a 160x107 picture (about
 * 1.495) but refuses 160x120 (1.333), which differs by 0.167.
 */
const LARGEST_SHAPE_DIFFERENCE = 0.03;
/** The block with the embedded picture ends within these bytes: it is limited to 64 KiB. */
const HEAD_BYTES = 128 * 1024;
/**
 * EXIF orientation to clockwise degrees. The mirrored orientations 2, 4, 5 and 7 are left out, and
 * a photo with one of them gets no placeholder.
 */
const rotations: Record<number, number> = { 1: 0, 3: 180, 6: 90, 8: 270 };

interface Dependencies {
  folder: string;
  isShuttingDown(): boolean;
  timer: PreviewTimer;
}

/** The small picture that a camera puts into its JPEGs: there at once, while the real one is made. */
export function createPlaceholders({ folder, isShuttingDown, timer }: Dependencies) {
  const jobs = new Map<string, Promise<PreviewUrl | null>>();
  // Keys of photos without a usable embedded picture, kept in memory only. The key holds size and
  // modification time, so a changed file is looked at again.
  const misses = new Set<string>();

  const find = async (path: string): Promise<PreviewUrl | null> => {
    const state = await stat(path);
    if (!state.isFile()) return null;
    const key = fileKey(path, state, 0, PIPELINE);
    const cached = join(folder, `${key}.jpg`);
    if (await isFilledFile(cached)) return pathToFileURL(cached).href;
    if (misses.has(key)) return null;
    // No await lies between this lookup and the `set` in `startJob`, so two callers cannot both
    // begin the same picture.
    const job = jobs.get(key) ?? startJob(key, path, cached);
    return job;
  };

  const startJob = (key: string, path: string, cached: string) => {
    const job = make(path, cached).finally(() => jobs.delete(key));
    jobs.set(key, job);
    return job;

    async function make(source: string, target: string) {
      await mkdir(folder, { recursive: true });
      if (await createEmbeddedPlaceholder(source, target)) return pathToFileURL(target).href;
      // Reached only when the answer was a clear no. An error skips this line, and the next
      // request tries again.
      misses.add(key);
      return null;
    }
  };

  return async (path: unknown): Promise<PreviewUrl | null> => {
    if (isShuttingDown() || typeof path !== 'string' || !/^\.jpe?g$/i.test(extname(path))) return null;
    return timer.placeholder(path, () => find(path).catch(() => null));
  };
}

/** Writes the embedded picture upright; false when there is none that shows the whole photo. */
async function createEmbeddedPlaceholder(path: string, target: string): Promise<boolean> {
  const thumbnail = await readEmbeddedThumbnail(path);
  if (!thumbnail) return false;
  const main = await pictureHead(path);
  const rotation = rotations[main.orientation ?? 1];
  const small = await pictureHead(thumbnail);
  // Compared with undefined because 0 is a valid rotation.
  if (rotation === undefined || !main.width || !main.height || !small.width || !small.height) return false;
  if (Math.max(small.width, small.height) < SMALLEST_EDGE) return false;
  // A cropped or letter-boxed picture would jump when the real one arrives.
  if (Math.abs(main.width / main.height - small.width / small.height) > LARGEST_SHAPE_DIFFERENCE) return false;

  // Written next to its target and then renamed, so that a half-written picture never has the
  // final name.
  const temporary = `${target}.${process.pid}.part.jpg`;
  try {
    const turn = async () => (await openPicture(thumbnail)).rotate(rotation).jpeg({ quality: 82 }).toBuffer();
    // A picture that is already upright is written byte for byte, without a second JPEG
    // compression.
    const upright = rotation ? await turn() : thumbnail;
    await writeFile(temporary, upright);
    await rename(temporary, target);
    return true;
  } catch (error) {
    await rm(temporary, { force: true });
    throw error;
  }
}

async function readEmbeddedThumbnail(path: string): Promise<Buffer | null> {
  const head = await readHead(path, HEAD_BYTES);
  try {
    const { Thumbnail } = ExifReader.load(head, { expanded: true, includeUnknown: false });
    return Thumbnail?.image ? Buffer.from(Thumbnail.image as ArrayBuffer) : null;
  } catch {
    // Unreadable EXIF data counts as having no picture, and so as a miss; a failure to read the
    // file itself is thrown from above the `try`.
    return null;
  }
}
