import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp, { type JpegOptions } from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { isCutPhoto } from './cut-photo.ts';
import { pictureFingerprint } from './picture-fingerprint.ts';

const folder = mkdtempSync(join(tmpdir(), 'ferlane-cut-'));
afterAll(() => rmSync(folder, { recursive: true }));

function draw(width: number, height: number, options: JpegOptions = {}, colours = 'srgb'): Promise<Buffer> {
  const noise = { type: 'gaussian', mean: 128, sigma: 40 } as const;
  const picture = sharp({ create: { width, height, channels: 3, background: 'black', noise } });
  return picture
    .toColourspace(colours)
    .withExif({ IFD0: { Make: 'Norden' } })
    .jpeg(options)
    .toBuffer();
}

async function isCut(photo: Buffer): Promise<boolean> {
  const path = join(folder, 'photo.jpg');
  writeFileSync(path, photo);
  const isDrawn = await pictureFingerprint(path).then(Boolean, () => false);
  return isCutPhoto(path, isDrawn);
}

test.each<[string, ...Parameters<typeof draw>]>([
  ['wide', 900, 600, {}],
  ['high', 600, 900, {}],
  ['high and progressive', 600, 900, { progressive: true }],
  ['in the colours of print', 900, 600, {}, 'cmyk'],
])('tells a photo that is %s from a part of it, whatever follows the picture', async (_, ...kind) => {
  const photo = await draw(...kind);
  const end = Buffer.alloc(3000, 'film');
  const other = await draw(160, 120);
  const whole = [
    photo,
    photo.subarray(0, -2),
    ...[end, other, Buffer.alloc(4096)].map((more) => Buffer.concat([photo, more])),
  ];
  for (const [place, bytes] of whole.entries()) expect([place, await isCut(bytes)]).toEqual([place, false]);
  for (const part of [0.97, 0.66, 0.06]) {
    const there = photo.subarray(0, photo.length * part);
    const inFullSize = Buffer.concat([there], photo.length);
    expect([part, await isCut(there), await isCut(inFullSize)]).toEqual([part, true, true]);
  }
});

test('tells cut photos also while other damaged ones are drawn', async () => {
  const path = join(folder, 'cut.jpg');
  const photo = await draw(900, 600);
  writeFileSync(path, photo.subarray(0, photo.length * 0.97));
  const answers = await Promise.all(Array.from({ length: 100 }, () => isCutPhoto(path, false)));
  expect(answers.filter((isCut) => !isCut)).toEqual([]);
});
