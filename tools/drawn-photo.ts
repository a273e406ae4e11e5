import sharp from 'sharp';

export type Size = readonly [width: number, height: number];

const GRAIN_SIDE = 512;

/** Soft clouds of colour under the fine grain of a sensor; always the same for the same number. */
export async function drawPhoto(number: number, [width, height]: Size): Promise<Buffer> {
  const clouds = sharp(noise(number, 12 * 8 * 3, 255), { raw: { width: 12, height: 8, channels: 3 } });
  const side = Math.min(GRAIN_SIDE, width, height);
  const grain = noise(number + 1000, side * side * 3, 60, 98);
  const tile = { width: side, height: side, channels: 3 as const };
  return clouds
    .resize(width, height, { fit: 'fill', kernel: 'cubic' })
    .composite([{ input: grain, raw: tile, tile: true, blend: 'soft-light' }])
    .jpeg({ quality: 92 })
    .toBuffer();
}

function noise(seed: number, length: number, range: number, from = 0): Buffer {
  const samples = Buffer.alloc(length);
  let state = (seed * 2_654_435_761 + 1) >>> 0;
  for (let index = 0; index < length; index++) {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    samples[index] = from + (((state >>> 16) * range) >>> 16);
  }
  return samples;
}
