import { open, readFile } from 'node:fs/promises';
import type { FailOnOptions } from 'sharp';
import { openPicture, pictureHead } from '../../../integrations/media-tools/open-picture.ts';

const START = 0xffd8;
const END = 0xffd9;
const ENOUGH = 192;

/**
 * Whether the end of a JPEG's picture is missing, as after a copy that was broken off. `isDrawn` tells that the middle of
 * the picture could be decoded. Nearly all photos end as they should, which is all that is read of them.
 */
export async function isCutPhoto(path: string, isDrawn: boolean): Promise<boolean> {
  const end = await endOf(path);
  if (end === null || end === END) return false;
  // Some copies have their full size from the start: zeros are decoded like any picture.
  const isFilled = end === 0;
  if (isDrawn && !isFilled && (await isWide(path))) return false;
  const photo = isFilled ? withoutZeros(await readFile(path)) : path;
  // Phones add films and other pictures; what cannot be drawn at all is no photo.
  if ((await isDrawable(photo, 'truncated')) || !(await isDrawable(photo, 'none'))) return false;
  // Of some whole pictures nothing is missing but the mark.
  const bytes = typeof photo === 'string' ? await readFile(photo) : photo;
  const marked = Buffer.concat([bytes, Buffer.from([END >> 8, END & 0xff])]);
  return !(await isDrawable(marked, 'warning'));
}

/** The last two bytes of a JPEG; null for any other file. */
async function endOf(path: string): Promise<number | null> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const markAt = async (place: number) => (await file.read(Buffer.alloc(2), 0, 2, place)).buffer.readUInt16BE();
    return size > 4 && (await markAt(0)) === START ? await markAt(size - 2) : null;
  } finally {
    await file.close();
  }
}

function withoutZeros(bytes: Buffer): Buffer {
  let { length } = bytes;
  while (bytes[length - 1] === 0) length -= 1;
  return bytes.subarray(0, length);
}

/** Its middle reaches down to its last row. */
async function isWide(path: string): Promise<boolean> {
  const { width = 0, height = 0 } = await pictureHead(path);
  return width >= height;
}

/** What the reason of a failure is called cannot be relied on: while other pictures are drawn, it gets lost. */
async function isDrawable(picture: string | Buffer, failOn: FailOnOptions): Promise<boolean> {
  try {
    await (await openPicture(picture, { failOn })).resize(ENOUGH, ENOUGH, { fit: 'outside' }).raw().toBuffer();
    return true;
  } catch {
    return false;
  }
}
