import { open } from 'node:fs/promises';
import { extensionOf } from '../../platform/file-names.ts';
import { readHead } from '../../platform/read-head.ts';

export interface ImageDimensions {
  width?: number;
  height?: number;
  colorSpace?: string;
}

const KIB = 1024;

/** The box of an EPS file in points, rounded up; empty when it names none. */
export async function epsDimensions(path: string): Promise<ImageDimensions> {
  const text = await readEnds(path, 256 * KIB, 64 * KIB);
  return boxAfter(text, /^%%HiResBoundingBox:/m) ?? boxAfter(text, /^%%BoundingBox:/m) ?? {};
}

/** The artboard of an Illustrator file, of either kind. */
export async function illustratorDimensions(path: string): Promise<ImageDimensions> {
  if (await isEpsBasedIllustrator(path)) return epsDimensions(path);
  const text = await readEnds(path, 2048 * KIB, 128 * KIB);
  if (!text.startsWith('%PDF-')) return {};
  const box = /\/(?:CropBox|MediaBox)\s*\[\s*([-+.\d]+(?:\s+[-+.\d]+){3})\s*\]/.exec(text);
  return sizeOf(box?.[1]) ?? {};
}

export async function isEpsBasedIllustrator(path: string): Promise<boolean> {
  if (extensionOf(path) !== '.ai') return false;
  return (await readHead(path, 32)).toString('latin1').startsWith('%!PS-Adobe');
}

const number = '-?\\d+(?:\\.\\d+)?';

/** The first such line that names its numbers itself; one that defers them to the file's end does not. */
function boxAfter(text: string, key: RegExp): ImageDimensions | null {
  const line = new RegExp(`${key.source}\\s*(${number}(?:\\s+${number}){3})`, 'm').exec(text);
  return sizeOf(line?.[1]);
}

function sizeOf(corners: string | undefined): ImageDimensions | null {
  const [left = Number.NaN, bottom = Number.NaN, right = Number.NaN, top = Number.NaN] = (corners ?? '')
    .split(/\s+/)
    .map(Number);
  const [width, height] = [Math.ceil(Math.abs(right - left)), Math.ceil(Math.abs(top - bottom))];
  return width > 0 && height > 0 ? { width, height } : null;
}

/** The file's first and last bytes as one text, a character for each byte. */
async function readEnds(path: string, headBytes: number, tailBytes: number): Promise<string> {
  const file = await open(path, 'r');
  try {
    const { size } = await file.stat();
    const read = async (start: number, length: number) => {
      const { buffer, bytesRead } = await file.read(Buffer.alloc(Math.min(length, size)), 0, undefined, start);
      return buffer.subarray(0, bytesRead).toString('latin1');
    };
    const head = await read(0, headBytes);
    return size > headBytes ? `${head}\n${await read(Math.max(0, size - tailBytes), tailBytes)}` : head;
  } finally {
    await file.close();
  }
}
