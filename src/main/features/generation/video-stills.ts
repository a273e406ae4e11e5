/*
 * Takes stills from a video with a single FFmpeg run and answers them as JPEG data addresses. A
 * request is looked up among the finished stills, then among the samplings still under way, and
 * only then starts FFmpeg. When stills are missing because the pictures end before the stated
 * duration, the real end is measured and the sampling is repeated once over the shorter span.
 */
import { existsSync } from 'node:fs';
import { mkdtemp, readFile, rm, stat } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ui } from '../../../shared/ui.ts';
import { filmInput } from '../../integrations/media-tools/ffmpeg.ts';
import { runProgram } from '../../integrations/media-tools/run-program.ts';
import { enforceImageBudget, jpegAddress, totalLength } from './image-budget.ts';

const MOST_CACHED_BYTES = 32_000_000;
const LONGEST_EDGE = 1536;
const TIMEOUT_MS = 120_000;

/** Pictures at equal distances, without the very start and end of the video. */
export type SampleVideo = (path: string, durationSeconds: number, count: number) => Promise<Buffer[]>;

/** Remembers the latest stills, so that generating again needs no FFmpeg. */
export function createVideoFrameSampler({ locateFfmpeg }: { locateFfmpeg(): string }): SampleVideo {
  /** The longest unused first. */
  const cached = new Map<string, Buffer[]>();
  const underWay = new Map<string, Promise<Buffer[]>>();

  // Drops the longest unused until the new stills fit. With three entries of 10 MB and 5 MB to
  // add, 35 is over 32, so one goes and 25 fits. Stills larger than the whole limit empty the
  // cache and are kept all the same.
  function keep(key: string, images: Buffer[]): void {
    const size = totalLength(images);
    for (const oldest of cached.keys()) {
      if (totalLength([...cached.values()].flat()) + size <= MOST_CACHED_BYTES) break;
      cached.delete(oldest);
    }
    cached.set(key, images);
  }

  return async (path, durationSeconds, count) => {
    const { size, mtimeMs, ctimeMs } = await stat(path);
    // A file that was changed gets another key through its size or times, so its old stills are
    // not found again.
    const key = JSON.stringify([path, size, mtimeMs, ctimeMs, durationSeconds, count]);
    const known = cached.get(key);
    if (known) {
      // A Map keeps the order of insertion; taking the entry out and putting it back makes it the
      // latest used.
      cached.delete(key);
      cached.set(key, known);
      return known;
    }
    // Nothing is awaited between this lookup and the set below, so equal requests share one run. A
    // failed run is not cached, and the next request tries again.
    const sampling =
      underWay.get(key) ??
      sample(locateFfmpeg(), path, durationSeconds, count)
        .then((images) => {
          keep(key, images);
          return images;
        })
        .finally(() => underWay.delete(key));
    underWay.set(key, sampling);
    return sampling;
  };
}

async function sample(
  ffmpeg: string,
  path: string,
  durationSeconds: number,
  count: number,
  isMeasured = false,
): Promise<Buffer[]> {
  const folder = await mkdtemp(join(tmpdir(), 'ferlane-frames-'));
  try {
    // For 4 seconds and 3 stills the times are 1.000, 2.000 and 3.000.
    const stills = Array.from({ length: count }, (_, index) => ({
      // Each input seeks before it is opened: a long video is never decoded whole. More threads would decode a frame each.
      input: ['-threads', '1', '-ss', ((durationSeconds * (index + 1)) / (count + 1)).toFixed(3), ...filmInput(path)],
      output: outputOf(index, join(folder, `${index}.jpg`)),
      file: join(folder, `${index}.jpg`),
    }));
    const settings = ['-hide_banner', '-loglevel', 'error', '-nostdin'];
    const inputs = stills.flatMap(({ input }) => input);
    const outputs = stills.flatMap(({ output }) => output);
    await runProgram(ffmpeg, [...settings, ...inputs, ...outputs], { timeoutMs: TIMEOUT_MS });
    const missing = stills.findIndex(({ file }) => !existsSync(file));
    // The first term is the time of the last still before the gap, so a measurement that comes out
    // too low cannot lose it. After the second try a missing file makes the reading below fail.
    if (missing >= 0 && !isMeasured) {
      // The sound goes on when the pictures have ended, or the last one stands for long.
      const lastSeconds = Math.max((durationSeconds * missing) / (count + 1), await measurePictures(ffmpeg, path));
      return await sample(ffmpeg, path, lastSeconds, count, true);
    }
    const images: Buffer[] = [];
    for (const [index, { file }] of stills.entries()) {
      const bytes = await readFile(file);
      if (bytes.length === 0) throw new Error(ui`Could not extract video frame ${index + 1}.`);
      images.push(jpegAddress(bytes));
      enforceImageBudget(images);
    }
    return images;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** When a video's last pictures come, in seconds; nothing is decoded for it. */
async function measurePictures(ffmpeg: string, path: string): Promise<number> {
  const question = ['-v', 'error', '-nostdin', '-nostats', ...filmInput(path), '-map', '0:v:0', '-c', 'copy'];
  const { stdout } = await runProgram(ffmpeg, [...question, '-progress', '-', '-f', 'null', '-'], {
    timeoutMs: TIMEOUT_MS,
  });
  // The progress is reported repeatedly, in microseconds; the last report is the end. Without one
  // the answer is 0.
  const times = [...String(stdout).matchAll(/^out_time_us=(\d+)/gm)];
  return Number(times.at(-1)?.[1] ?? 0) / 1_000_000;
}

function outputOf(index: number, file: string): string[] {
  // Fits the picture into the square and keeps its shape: 1920x1080 becomes 1536x864. Smaller
  // pictures are enlarged.
  const scale = `scale=${LONGEST_EDGE}:${LONGEST_EDGE}:force_original_aspect_ratio=decrease`;
  return ['-map', `${index}:v:0`, '-frames:v', '1', '-vf', scale, '-threads', '1', '-q:v', '3', '-y', file];
}
