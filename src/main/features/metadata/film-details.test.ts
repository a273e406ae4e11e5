import { join } from 'node:path';
import { expect, test } from 'vitest';
import { mediaIssue } from '../../../shared/agencies/depositphotos.ts';
import { createFilmReader } from './film-details.ts';
import { createMediaFolder, run } from './media.fixture.ts';

const folder = createMediaFolder();

const film = (name: string, ...options: string[]) => {
  const path = join(folder, name);
  const source = ['-f', 'lavfi', '-i', 'testsrc=s=640x360:r=25:d=3', '-f', 'lavfi', '-i', 'sine=d=3'];
  run('ffmpeg', '-v', 'error', ...source, ...options, path);
  return path;
};

test.each([
  ['clip.avi', [], { width: 640, height: 360, codec: 'MPEG-4 Part 2' }],
  ['clip.wmv', [], { width: 640, height: 360, codec: 'MSMPEG4V3' }],
  [
    'clip.mpg',
    ['-target', 'pal-dvd', '-aspect', '16:9'],
    { width: 720, height: 576, displayWidth: 1024, displayHeight: 576, codec: 'MPEG-2' },
  ],
])('%s is measured, so that agencies that take such films take it', async (name, options, expected) => {
  const path = film(name, ...options);
  const technical = await createFilmReader(() => 'ffmpeg')(path);
  expect(technical).toMatchObject({ ...expected, frameRate: 25, hasAudio: true });
  expect(technical.duration).toBeCloseTo(3, 0);
  expect(mediaIssue({ name, isVideo: true, size: 1, technical })).toBe('');
});

test('Without FFmpeg, or with a file that is no film, nothing is known', async () => {
  const path = film('other.avi');
  expect((await createFilmReader(() => join(folder, 'missing'))(path)).width).toBeNull();
  expect((await createFilmReader(() => 'ffmpeg')(import.meta.filename)).width).toBeNull();
});
