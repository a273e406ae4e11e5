import sharp from 'sharp';
import { expect, test } from 'vitest';
import { claimSize } from './open-picture.fixture.ts';
import { openPicture } from './open-picture.ts';

const small = sharp({ create: { width: 8, height: 8, channels: 3, background: '#345' } });

test.each([
  ['no progressive JPEG', () => small.clone().jpeg({ progressive: true }), 20_000, false],
  ['no interlaced PNG', () => small.clone().png({ progressive: true }), 20_000, false],
  ['an ordinary JPEG', () => small.clone().jpeg(), 20_000, true],
  ['none beyond all measure', () => small.clone().jpeg(), 65_500, false],
])('of pictures that claim a great size, %s is opened', async (_, make, edge, isOpened) => {
  const opened = openPicture(claimSize(await make().toBuffer(), edge));
  if (isOpened) expect((await (await opened).metadata()).width).toBe(edge);
  else await expect(opened).rejects.toThrow(/pixel/);
});
