/*
 * Runs the preparation of pictures with the real sharp and FFmpeg, on photos and videos that are
 * generated in a temporary folder. The preview service is replaced by one that answers null, so a
 * photo that cannot be drawn directly has to end in an error. One clip is made before the tests
 * with stills and shared by them.
 */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp, { type Sharp } from 'sharp';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { claimSize } from '../../integrations/media-tools/open-picture.fixture.ts';
import { runProgram } from '../../integrations/media-tools/run-program.ts';
import { prepareMetadataPreview } from './fitted-preview.ts';
import { enforceImageBudget } from './image-budget.ts';
import { createVisualInputs } from './visual-inputs.ts';

/**
 * Random pixels hardly compress, which makes small pictures heavy enough to reach a byte limit.
 */
const noise = (width: number, height: number): Sharp =>
  sharp(randomBytes(width * height * 3), { raw: { width, height, channels: 3 } });
const sizeOf = async (bytes: Uint8Array) => {
  const { width, height, format } = await sharp(bytes).metadata();
  return { width, height, format };
};

test('a preview that fits is sent as it is; any other becomes an upright JPEG within the limits', async () => {
  const fitting = await noise(300, 200).jpeg().toBuffer();
  // The very same buffer is expected, not just equal bytes: nothing was encoded again.
  expect(await prepareMetadataPreview(fitting, 300)).toBe(fitting);
  // Orientation 6 asks for a quarter turn, so 300x200 has to come out as 200x300.
  const lying = await noise(300, 200).jpeg().withMetadata({ orientation: 6 }).toBuffer();
  expect(await sizeOf(await prepareMetadataPreview(lying, 300))).toEqual({ width: 200, height: 300, format: 'jpeg' });

  const clear = await sharp({ create: { width: 9, height: 9, channels: 4, background: '#0000' } })
    .png()
    .toBuffer();
  // The source is fully transparent black. Its dominant colour must end up near white; dropping
  // the transparency alone would leave black.
  const { dominant } = await sharp(await prepareMetadataPreview(clear, 300)).stats();
  expect(Math.min(dominant.r, dominant.g, dominant.b)).toBeGreaterThan(240);
});

test('a preview that is too heavy at every quality shrinks, but not for ever', async () => {
  const heavy = await noise(600, 400).jpeg({ quality: 100 }).toBuffer();
  // The limit below is 5% under what quality 10 gives at full size, so the preview has to lose
  // pixels as well as quality.
  const least = (await noise(600, 400).jpeg({ quality: 10 }).toBuffer()).length;
  const shrunk = await prepareMetadataPreview(heavy, 600, least * 0.95);
  expect(shrunk.length).toBeLessThanOrEqual(least * 0.95);
  expect((await sizeOf(shrunk)).width).toBeLessThan(511);
  // No usable JPEG fits into 100 bytes; the shrinking has to give up with an error.
  await expect(prepareMetadataPreview(heavy, 600, 100)).rejects.toThrow('This preview cannot fit within 4 MB');
});

test('all pictures of a request together have a limit', () => {
  // The limit itself is still allowed, and one character more, in a second picture, is not: the
  // lengths are added up.
  expect(() => enforceImageBudget(['x'.repeat(12_000_000)])).not.toThrow();
  expect(() => enforceImageBudget(['x'.repeat(12_000_000), 'x'])).toThrow('AI previews exceed the 12 MB upload limit.');
});

let folder: string;
let video: string;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'ferlane-stills-'));
  video = join(folder, 'clip.mp4');
  // Ten pictures a second for 4 seconds. Even 16 stills lie about 0.235 seconds apart, more than
  // the 0.1 between two pictures, so all of them can differ.
  await runProgram('ffmpeg', [
    '-f',
    'lavfi',
    '-i',
    'testsrc=duration=4:size=1920x1080:rate=10',
    '-c:v',
    'mpeg4',
    video,
  ]);
}, 120_000);
afterAll(() => rmSync(folder, { recursive: true }));

// A number outside 3 to 16 is moved to the nearer end and a fraction is cut off; 0 and text that
// is no number give the usual 6.
test.each([
  [2, 3],
  [0, 6],
  ['none', 6],
  [7.9, 7],
  [20, 16],
])('%s stills of a video are %i pictures', async (wanted, count) => {
  const createImages = createVisualInputs({ getCachedMediaPreview: async () => null, locateFfmpeg: () => 'ffmpeg' });
  const images = await createImages({ path: video, isVideo: true, technical: { duration: 4 } }, 'original', wanted);
  expect(new Set(images.map(String)).size).toBe(count);
  const [, first = ''] = String(images[0]).split('base64,');
  expect(await sizeOf(Buffer.from(first, 'base64'))).toEqual({ width: 1536, height: 864, format: 'jpeg' });
});

// The last two columns are the duration that the asset claims and how many of the six stills
// differ. In the second row the sixth still is due at about 3.43 seconds, after the last picture
// has begun at 3, so stills have to repeat.
test.each([
  ['whose sound goes on after its pictures', ['testsrc=duration=2:size=320x180:rate=25', 'sine=duration=20'], 20, 6],
  ['with one picture a second', ['testsrc=duration=4:size=320x180:rate=1'], 4, 3],
  ['with a single picture', ['testsrc=duration=0.04:size=320x180:rate=25', 'sine=duration=3'], 3, 1],
])('a video %s gives what there is', async (name, sources, duration, different) => {
  const path = join(folder, `${name}.mp4`);
  await runProgram('ffmpeg', [...sources.flatMap((source) => ['-f', 'lavfi', '-i', source]), path]);
  const createImages = createVisualInputs({ getCachedMediaPreview: async () => null, locateFfmpeg: () => 'ffmpeg' });
  const images = await createImages({ path, isVideo: true, technical: { duration } });
  expect([images.length, new Set(images.map(String)).size]).toEqual([6, different]);
});

test('an unchanged video is sampled once, and one of unknown length not at all', async () => {
  const locateFfmpeg = vi.fn(() => 'ffmpeg');
  const createImages = createVisualInputs({ getCachedMediaPreview: async () => null, locateFfmpeg });
  const asset = { path: video, isVideo: true, technical: { duration: 4 } };
  // Both calls start before either has ended and share one sampling; the third is answered from
  // the cache. That is why all three give the same array and FFmpeg is located once.
  const [first, second] = await Promise.all([createImages(asset), createImages(asset)]);
  expect(await createImages(asset)).toBe(first);
  expect(second).toBe(first);
  expect(locateFfmpeg).toHaveBeenCalledOnce();
  await expect(createImages({ ...asset, technical: {} })).rejects.toThrow('Video duration is unavailable');
  // This extension is not among those drawn directly, so the answer null of the preview service
  // decides.
  await expect(createImages({ path: join(folder, 'a.heic'), isVideo: false })).rejects.toThrow('Could not prepare');
});

test('harmful files cost their own pictures: no gigabytes, and no other film that a list leads to', async () => {
  const createImages = createVisualInputs({ getCachedMediaPreview: async () => null, locateFfmpeg: () => 'ffmpeg' });
  const photo = join(folder, 'claims.jpg');
  writeFileSync(photo, claimSize(await noise(9, 9).jpeg({ progressive: true }).toBuffer(), 65_500));
  const before = process.resourceUsage().maxRSS;
  await expect(createImages({ path: photo, isVideo: false })).rejects.toThrow('Could not prepare');
  // maxRSS is the highest use so far, in kilobytes: the peak may grow by about 300 MB at most.
  expect(process.resourceUsage().maxRSS - before).toBeLessThan(300_000);

  const list = join(folder, 'list.mov');
  // A playlist under a video's name that points to the shared clip. Stills of that clip would mean
  // that the list had been followed.
  writeFileSync(list, `#EXTM3U\n#EXT-X-TARGETDURATION:4\n#EXTINF:4,\n${video}\n#EXT-X-ENDLIST\n`);
  await expect(createImages({ path: list, isVideo: true, technical: { duration: 4 } })).rejects.toThrow();
});
