import { deflateRawSync, inflateRawSync } from 'node:zlib';
import sharp, { type CreateRaw } from 'sharp';
import { yieldToOthers } from '../scan/groups.ts';

/** The length of a look's sides: it is the square in the middle of a picture, small and grey, row after row. */
const SIDE = 40;
/** Finer shades would tell nothing, and take room in the library. */
const KEPT_BITS = 0xf8;
/** Whoever crops a picture leaves at least so much of it. */
const SMALLEST = 16;
/** A crop at one side has another middle: the outermost parts are left out. */
const MARGIN = 1 / 8;
/** Found with photographs: other brightness, colours and crops stay above it, other scenes below. */
const ALIKE = 0.77;

/** What a library keeps of a picture, so that the same scene is known again: some hundred bytes. */
export async function packLook(samples: Buffer, raw: CreateRaw): Promise<Buffer> {
  const look = await shrunk(samples, raw, SIDE);
  return deflateRawSync(look.map((sample) => sample & KEPT_BITS));
}

/** Whether one picture shows the other, or a part of it, whatever its brightness, colours and size. */
export async function showSameScene(one: Buffer, other: Buffer): Promise<boolean> {
  const [a, b] = [inflateRawSync(one), inflateRawSync(other)];
  return (await isWithin(a, b)) || (await isWithin(b, a));
}

const shrunk = (samples: Uint8Array, raw: CreateRaw, side: number): Promise<Buffer> =>
  sharp(samples, { raw }).greyscale().resize(side, side).extractChannel(0).raw().toBuffer();

/** Looks for the `part` at every place of the whole, in every size that it can have there. */
async function isWithin(part: Uint8Array, whole: Uint8Array): Promise<boolean> {
  const details = detailsOf(whole, SIDE);
  for (let size = SIDE; size >= SMALLEST; size--) {
    const margin = Math.round(size * MARGIN);
    const side = size - 2 * margin;
    const sought = middleOf(
      detailsOf(await shrunk(part, { width: SIDE, height: SIDE, channels: 1 }, size), size),
      margin,
    );
    for (let top = 0; top + side <= SIDE; top++) {
      for (let left = 0; left + side <= SIDE; left++) {
        if (likeness(sought, details, side, top * SIDE + left) > ALIKE) return true;
      }
    }
    await yieldToOthers();
  }
  return false;
}

/** Each sample against its surroundings: many scenes have a bright sky above dark ground. */
function detailsOf(samples: Uint8Array, side: number): Float32Array {
  return Float32Array.from(samples, (sample, place) => {
    const [x, y] = [place % side, Math.floor(place / side)];
    let sum = 0;
    let count = 0;
    for (let row = Math.max(y - 2, 0); row <= Math.min(y + 2, side - 1); row++) {
      for (let column = Math.max(x - 2, 0); column <= Math.min(x + 2, side - 1); column++) {
        sum += samples[row * side + column] ?? 0;
        count += 1;
      }
    }
    return sample - sum / count;
  });
}

/** Without the margin, with a mean of 0 and a length of 1. */
function middleOf(details: Float32Array, margin: number): Float32Array {
  const size = Math.sqrt(details.length);
  const isInside = (at: number) => at >= margin && at < size - margin;
  const middle = details.filter((_, place) => isInside(place % size) && isInside(Math.floor(place / size)));
  const mean = middle.reduce((sum, value) => sum + value, 0) / middle.length;
  const length = Math.sqrt(middle.reduce((sum, value) => sum + (value - mean) ** 2, 0));
  return middle.map((value) => (value - mean) / (length || 1));
}

/** The correlation of the sought samples with those at one place of the whole. */
function likeness(sought: Float32Array, whole: Float32Array, side: number, start: number): number {
  let [sum, squares, common] = [0, 0, 0];
  for (let row = 0, place = 0; row < side; row++) {
    for (let at = start + row * SIDE, end = at + side; at < end; at++, place++) {
      const value = whole[at] as number;
      sum += value;
      squares += value * value;
      common += value * (sought[place] as number);
    }
  }
  const length = Math.sqrt(squares - (sum * sum) / sought.length);
  return length > 1 ? common / length : 0;
}
