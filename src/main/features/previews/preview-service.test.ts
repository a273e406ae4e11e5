/*
 * Runs the preview service against real files, with sharp, FFmpeg, heif-enc, ExifTool and bundled
 * workers doing the actual work; only the desktop is an in-memory fixture. One service and one
 * temporary folder serve all tests, which run in the order written: later ones reuse files such as
 * photo.jpg from the first, so they do not stand alone. Most answers are file URLs, and the tests
 * open the picture behind them to compare pixel sizes instead of trusting that a URL came back.
 */
import { execFileSync } from 'node:child_process';
import {
  copyFileSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { createMemoryDesktop } from '../../../desktop/memory.fixture.ts';
import { exiftool } from '../../integrations/media-tools/exiftool.ts';
import { createPageMessages } from '../../ipc/page-messages.ts';
import { createPreviewService } from './preview-service.ts';
import { createSvgDrawing } from './svg-drawing.ts';

// Inside the project, so that the worker finds its packages.
mkdirSync('.cache', { recursive: true });
const folder = mkdtempSync(resolve('.cache/previews-'));
const userData = join(folder, 'profile');
/**
 * Shared by all tests and read through a function on each check, so a test can turn quitting on
 * and must turn it off again.
 */
const state = { quitting: false };
const desktop = createMemoryDesktop();
const window = desktop.windows.create({ width: 1, height: 1, title: '' });
const caller = { window, isMainFrame: true, url: '' };
/**
 * The drawing limits are shorter than the defaults, so a drawing that must be given up costs
 * seconds, not the usual 15 of the patient try.
 */
const service = createPreviewService({
  userData,
  appRoot: folder,
  exiftool,
  svg: createSvgDrawing(folder, { fingerprintMs: 500, previewMs: 1000, patientMs: 3000 }),
  messages: createPageMessages(desktop.windows),
  locateFfmpeg: () => 'ffmpeg',
  isShuttingDown: () => state.quitting,
});
const at = (name: string) => join(folder, name);
/**
 * The default of 1200 by 800 is 3:2, which a 480 pixel thumbnail turns into 480 by 320.
 */
const photo = async (name: string, width = 1200, height = 800) => {
  await sharp({ create: { width, height, channels: 3, background: '#3366aa' } }).toFile(at(name));
  return at(name);
};
/**
 * A null answer becomes an empty string, which fileURLToPath refuses, so a missing picture fails
 * the test here instead of passing unnoticed.
 */
const sizeOf = async (url: string | null) => {
  const { width, height } = await sharp(fileURLToPath(url ?? '')).metadata();
  return [width, height];
};

// The service looks for its workers as .js files at this same relative path under appRoot, which
// is the temporary folder here. They must be built before the first test asks for a HEIC or SVG
// picture.
beforeAll(() =>
  build({
    entryPoints: ['heic', 'svg'].map((name) => `src/main/features/previews/${name}.worker.ts`),
    outdir: join(folder, 'src/main/features/previews'),
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
    outExtension: { '.js': '.js' },
  }),
);
// ExifTool is closed first, while its files still exist; only then does the folder go, with
// profile, caches and workers.
afterAll(async () => {
  await exiftool.close();
  rmSync(folder, { recursive: true, force: true });
});

test('every kind of file gets a picture of the size asked for', async () => {
  await photo('photo.jpg');
  writeFileSync(
    at('drawing.svg'),
    '<svg xmlns="http://www.w3.org/2000/svg" width="900" height="300"><rect width="900" height="300"/></svg>',
  );
  writeFileSync(
    at('plain.eps'),
    '%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 1000 500\n0 0 1000 500 rectfill showpage\n',
  );
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'testsrc=s=1280x720:d=0.2', at('clip.mp4')]);
  execFileSync('heif-enc', [await photo('source.jpg', 640, 480), '-o', at('phone.heic')], { stdio: 'ignore' });
  // Asks for 100 pixels, yet the expectations below are 480 wide: small requests share the 480
  // size. The height follows the source, as 900 by 300 becomes 480 by 160 and 1280 by 720 becomes
  // 480 by 270.
  const thumbnail = async (name: string) => sizeOf(await service.handlers.getThumbnail(caller, at(name), 100));
  expect(await thumbnail('photo.jpg')).toEqual([480, 320]);
  expect(await thumbnail('drawing.svg')).toEqual([480, 160]);
  expect(await thumbnail('plain.eps')).toEqual([480, 240]);
  expect(await thumbnail('clip.mp4')).toEqual([480, 270]);
  expect(await thumbnail('phone.heic')).toEqual([480, 360]);
  // JPEG bytes under a .heic name must still give a picture, so the extension alone may not decide
  // how a file is decoded.
  copyFileSync(at('photo.jpg'), at('really a jpeg.heic'));
  expect(await thumbnail('really a jpeg.heic')).toEqual([480, 320]);
  // The HEIC preview, unlike the thumbnail, keeps the full 640 by 480 of the source.
  expect(await sizeOf(await service.handlers.getHeicPreview(caller, at('phone.heic')))).toEqual([640, 480]);
});

test('heavy drawings cost only their own pictures, and those only until they change', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const drawing = (content: string) =>
    `<svg xmlns="http://www.w3.org/2000/svg" width="900" height="300">${content}<rect width="900" height="300"/></svg>`;
  // 900 turbulence filters of 900 octaves each take far longer than the limits given to the
  // service, while the file itself stays small.
  const blurs = '<feTurbulence baseFrequency="0.9" numOctaves="900"/>'.repeat(900);
  const heavy = drawing(`<filter id="f">${blurs}</filter><rect width="900" height="300" filter="url(#f)"/>`);
  const draw = (name: string) => service.handlers.getThumbnail(caller, at(name), 480);
  const names = ['heavy1.svg', 'heavy2.svg', 'light.svg'];
  for (const name of names) writeFileSync(at(name), name.startsWith('heavy') ? heavy : drawing(''));
  // All three are asked for at once. Two heavy drawings can occupy both quick drawing processes,
  // so the light one proves that it still gets its turn.
  const pictures = await Promise.all(names.map(draw));
  expect(pictures.map((picture) => picture !== null)).toEqual([false, false, true]);
  // A drawing that was given up is remembered together with the state of its file. New content
  // gives a new state, so the old verdict no longer holds and the picture is made at once.
  writeFileSync(at('heavy1.svg'), drawing(''));
  expect(await sizeOf(await draw('heavy1.svg'))).toEqual([480, 160]);
  warn.mockRestore();
});

test('a damaged JPEG shows what can be decoded', async () => {
  // A pattern that varies all over the picture; values above 255 wrap round when stored as bytes.
  // A flat colour would compress to so little that the middle of the file might hold no picture
  // data.
  const waves = Buffer.from(Array.from({ length: 900 * 600 }, (_, place) => ((place % 900) * (place >> 10)) / 700));
  const picture = sharp(waves, { raw: { width: 900, height: 600, channels: 1 } });
  const file = await picture.jpeg({ progressive: true }).toBuffer();
  // A marker that no decoder knows, in the middle of the picture.
  file.set([0xff, 0x02], file.length >> 1);
  writeFileSync(at('damaged.jpg'), file);
  // The full 480 by 320 is expected: damage may spoil part of the content but not the size, and
  // the answer must not be null.
  expect(await sizeOf(await service.handlers.getThumbnail(caller, at('damaged.jpg'), 480))).toEqual([480, 320]);
});

test('a broken file is null and a warning, a cancelled request null without work', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  writeFileSync(at('broken.jpg'), 'no picture');
  expect(await service.handlers.getThumbnail(caller, at('broken.jpg'), 480)).toBeNull();
  expect(warn.mock.calls.join()).toContain('Unable to create media preview for broken.jpg');
  warn.mockRestore();
  // The photo is written before the request starts, so the cancellation in the next line follows
  // the request with no wait between them. Both must carry the same id, here r1, to find each
  // other.
  const answer = service.handlers.getThumbnail(caller, await photo('late.png'), 480, null, 'r1');
  service.handlers.cancelThumbnail(caller, 'r1');
  expect(await answer).toBeNull();
});

test("the program's own metadata writes, renames and moves keep the pictures, other changes make new ones", async () => {
  const path = await photo('kept.jpg');
  const before = statSync(path);
  const first = await service.getCachedMediaPreview(path, 480, { interactive: true });
  // Only the file time changes, as after a tag write. That alone gives the cached picture another
  // name, which is why the second answer differs from the first.
  utimesSync(path, new Date(), new Date(2020, 1, 1));
  await service.preserveMetadataPreviews(path, before, statSync(path));
  // Counted after the pictures were carried over but before the next request. The later count of
  // one more, after the move, therefore also proves that this request made no file of its own.
  const made = readdirSync(join(userData, 'thumbnails')).length;
  const second = await service.getCachedMediaPreview(path, 480);
  expect(second).not.toBe(first);
  renameSync(path, at('renamed.jpg'));
  await service.preserveMovedPreviews([{ from: path, to: at('renamed.jpg') }]);
  // The move adds one entry for the new path and leaves the old one in place. The request after it
  // must find that entry, so the count stays the same.
  expect(readdirSync(join(userData, 'thumbnails'))).toHaveLength(made + 1);
  expect(await service.getCachedMediaPreview(at('renamed.jpg'), 480)).not.toBe(second);
  expect(readdirSync(join(userData, 'thumbnails'))).toHaveLength(made + 1);
});

test("a camera's embedded picture is there at once, upright", async () => {
  const path = await photo('camera.jpg', 900, 600);
  await photo('embedded.jpg', 160, 107);
  // Orientation 6 means that the picture has to be turned by a quarter to stand upright. The
  // embedded 160 by 107 must therefore come out as 107 by 160.
  execFileSync('exiftool', [
    '-q',
    '-overwrite_original',
    '-Orientation#=6',
    `-ThumbnailImage<=${at('embedded.jpg')}`,
    path,
  ]);
  expect(await sizeOf(await service.handlers.getThumbnailPlaceholder(caller, path))).toEqual([107, 160]);
  // A photo without an embedded picture has no placeholder, and null says so.
  expect(await service.handlers.getThumbnailPlaceholder(caller, await photo('exported.jpg'))).toBeNull();
});

test.each([
  ['names them', ['-colorspace', 'bt709']],
  ['does not', []],
])('the picture of an HD film that %s has its colours', async (_, tags) => {
  const film = at(`red ${tags.length}.mp4`);
  // The colour 0xC83214 is red 200, green 50, blue 20, the numbers compared below. The filter
  // always encodes with the BT.709 matrix; only the tags that say so differ between the two cases.
  const red = ['-f', 'lavfi', '-i', 'color=c=0xC83214:s=1280x720:d=0.1', '-vf', 'scale=out_color_matrix=bt709'];
  execFileSync('ffmpeg', ['-v', 'error', ...red, '-pix_fmt', 'yuv420p', ...tags, film]);
  const url = await service.handlers.getThumbnail(caller, film, 480);
  const { channels } = await sharp(fileURLToPath(url ?? '')).stats();
  const distances = channels.map(({ mean }, index) => Math.abs(mean - ([200, 50, 20][index] ?? 0)));
  // Lossy video never returns the exact colour, so each channel may be off by less than 6.
  expect(Math.max(...distances)).toBeLessThan(6);
});

test('one playback copy serves all who wait, each with its own progress', async () => {
  const source = at('master.mov');
  const pattern = ['-f', 'lavfi', '-i', 'testsrc=s=2048x1200:d=0.5', '-f', 'lavfi', '-i', 'sine=d=0.5'];
  const tracks = ['-map', '0', '-map', '1', '-map', '1', '-c:v', 'prores', '-c:a', 'pcm_s16le'];
  execFileSync('ffmpeg', ['-v', 'error', ...pattern, ...tracks, source]);
  // A second sound track of a codec that nobody knows.
  writeFileSync(source, readFileSync(source, 'latin1').replace(/sowt(?!.*sowt)/s, 'apac'), 'latin1');
  const play = (id: string) => service.handlers.getVideoPlayback(caller, source, id);
  const [first, second] = await Promise.all([play('a'), play('b')]);
  // Equal URLs show that the second request joined the first one's conversion instead of starting
  // another.
  expect(second).toBe(first);
  const probe = ['-v', 'error', '-show_entries', 'stream=codec_name,width,height', '-of', 'csv=p=0'];
  const streams = execFileSync('ffprobe', [...probe, fileURLToPath(first)], { encoding: 'utf8' })
    .trim()
    .split('\n');
  // 2048 by 1200 scaled to 1920 wide would be 1125 high, and the encoder needs even sides, hence
  // 1124. The single aac line shows that the unknown sound track was left out.
  expect(streams).toEqual(['h264,1920,1124', 'aac']);
  const ready = (desktop.control.windows[0]?.sent ?? []).filter(
    ({ args: [progress] }) => (progress as { phase?: string })?.phase === 'ready',
  );
  expect(ready.map(({ args: [progress] }) => (progress as { requestId: string }).requestId).sort()).toEqual(['a', 'b']);
  await expect(service.handlers.getVideoPlayback(caller, at('photo.jpg'), '')).rejects.toThrow(
    'A supported video file',
  );
});

test('a conversion ends when the last one who waited for it has gone on', async () => {
  const [second, film] = [at('second.mp4'), at('film.mp4')];
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'testsrc=s=640x360:d=1', second]);
  // The one second film is repeated 1800 more times without encoding, giving about half an hour
  // quickly. Converting it takes long enough to cancel in the middle.
  execFileSync('ffmpeg', ['-v', 'error', '-stream_loop', '1800', '-i', second, '-c', 'copy', film]);
  const progressOf = (id: string) =>
    (desktop.control.windows[0]?.sent ?? []).filter(({ args: [progress] }) => {
      const { requestId, phase } = progress as { requestId?: string; phase?: string };
      return requestId === id && phase === 'transcoding';
    }).length;
  const watching = ['left', 'last'].map((id) => service.handlers.getVideoPlayback(caller, film, id));
  // Attached before anything is cancelled, so that the rejections are expected and do not surface
  // as unhandled ones.
  const outcomes = Promise.allSettled(watching);
  await vi.waitFor(() => expect(progressOf('left')).toBeGreaterThan(0));
  service.handlers.cancelThumbnail(caller, 'left');
  // Counted after the first viewer has left: further progress for the second proves that the
  // conversion goes on for whoever remains.
  const before = progressOf('last');
  await vi.waitFor(() => expect(progressOf('last')).toBeGreaterThan(before));
  service.handlers.cancelThumbnail(caller, 'last');
  expect((await outcomes).map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  // An ended conversion must leave no partial file in the playback folder.
  expect(readdirSync(join(userData, 'video-playback')).filter((name) => name.includes('.part'))).toEqual([]);
});

test('from the first quit request on nothing new starts', async () => {
  state.quitting = true;
  expect(await service.handlers.getDisplayPreview(caller, at('photo.jpg'), 960)).toBeNull();
  // Back to false, since the state belongs to the whole file.
  state.quitting = false;
});
