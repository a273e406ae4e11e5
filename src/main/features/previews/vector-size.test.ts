/*
 * Checks the sizes read from EPS, Illustrator, SVG and photo files, and the sorting of pictures
 * into light and heavy work. The tests write small files into one shared temporary folder, which
 * is deleted at the end.
 */
import { copyFileSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { imageDimensions, imageWorkload } from './image-dimensions.ts';

const folder = mkdtempSync(join(tmpdir(), 'ferlane-size-'));
afterAll(() => rmSync(folder, { recursive: true }));

test.each([
  ['a.eps', '%!PS-Adobe-3.0\n%%BoundingBox: 0 0 9 9\n%%HiResBoundingBox: 0 0 100.2 50.5\n', [101, 51]],
  ['b.eps', '%!PS-Adobe-3.0\r\n%%BoundingBox: -10 -10 90 40\r\n', [100, 50]],
  ['c.eps', `%!PS\n%%BoundingBox: (atend)\n${'x\n'.repeat(200_000)}%%BoundingBox: 0 0 20 30\n`, [20, 30]],
  ['d.ai', '%!PS-Adobe-3.1\n%%BoundingBox: 0 0 70 80\n', [70, 80]],
  ['e.ai', '%PDF-1.5\n<</MediaBox[0 0 595.28 841.89]>>', [596, 842]],
  ['f.ai', 'nothing known', []],
  ['panorama.svg', '<svg xmlns="http://www.w3.org/2000/svg" width="30000" height="20000"/>', [30000, 20000]],
])('%s names its size', async (name, content, expected) => {
  writeFileSync(join(folder, name), content);
  const { width, height } = await imageDimensions(join(folder, name));
  // Dropping undefined sides lets a file without a known size be compared with an empty list.
  expect([width, height].filter(Boolean)).toEqual(expected);
});

test('photos are measured upright, and heavy ones are told', async () => {
  const create = { width: 400, height: 300, channels: 3 as const, background: '#88aacc' };
  const photo = join(folder, 'turned.jpg');
  // Orientation 6 means a quarter turn, so 400 × 300 stored pixels are seen as 300 × 400.
  await sharp({ create }).withMetadata({ orientation: 6 }).toFile(photo);
  copyFileSync(photo, join(folder, 'really a jpeg.heic'));
  for (const name of ['turned.jpg', 'really a jpeg.heic'])
    expect(await imageDimensions(join(folder, name))).toEqual({ width: 300, height: 400, colorSpace: 'sRGB' });
  expect(await imageWorkload(photo)).toEqual({ isImage: true, workload: 'light' });
  const broken = join(folder, 'broken.png');
  writeFileSync(broken, 'no picture');
  expect(await imageWorkload(broken)).toEqual({ isImage: true, workload: 'heavy' });
  expect(await imageWorkload(join(folder, 'a.eps'))).toEqual({ isImage: false, workload: 'light' });
});
