import { open, readFile } from 'node:fs/promises';
import type { FailOnOptions } from 'sharp';
import { errorText } from '../../../../shared/values.ts';
import { openPicture, pictureHead } from '../../../integrations/media-tools/open-picture.ts';

const START = 0xffd8;
const END = 0xffd9;
const ENOUGH = 192;

/**
 * Whether the end of a JPEG's picture is missing, as after a copy that was broken off. `isDrawn` tells that the middle of
 * the picture could be decoded. Nearly all photos end as they should, which is all that is read of them.
 */
export async function isCutPhoto(path: string, isDrawn: boolean): Promise<boolean> {
  if (!(await lacksEnd(path))) return false;
  if (isDrawn && (await isWide(path))) return false;
  // Phones add films and other pictures.
  if (!/premature end/i.test(await problemWith(path, 'truncated'))) return false;
  // Of some whole pictures nothing is missing but the mark.
  const marked = Buffer.concat([await readFile(path), Buffer.from([END >> 8, END & 0xff])]);
  return (await problemWith(marked, 'warning')) !== '';
}

async function lacksEnd(path: string): Promise<boolean> {
  const file = await open(path);
  try {
    const { size } = await file.stat();
    const markAt = async (place: number) => (await file.read(Buffer.alloc(2), 0, 2, place)).buffer.readUInt16BE();
    return size > 4 && (await markAt(0)) === START && (await markAt(size - 2)) !== END;
  } finally {
    await file.close();
  }
}

/** Its middle reaches down to its last row. */
async function isWide(path: string): Promise<boolean> {
  const { width = 0, height = 0 } = await pictureHead(path);
  return width >= height;
}

async function problemWith(picture: string | Buffer, failOn: FailOnOptions): Promise<string> {
  try {
    await (await openPicture(picture, { failOn })).resize(ENOUGH, ENOUGH, { fit: 'outside' }).raw().toBuffer();
    return '';
  } catch (error) {
    return errorText(error);
  }
}
