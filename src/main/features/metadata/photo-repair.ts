import { constants, type Stats } from 'node:fs';
import { copyFile, mkdtemp, open, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ui } from '../../../shared/ui.ts';
import { errorCode } from '../../../shared/values.ts';
import { exiftool, exiftoolTemporary } from '../../integrations/media-tools/exiftool.ts';
import { mendDirectories } from './exif-directories.ts';
import { isJpeg } from './image-tags.ts';
import { replaceFile } from './replace-file.ts';

const [CAMERA_DATA, START_OF_SCAN] = [0xe1, 0xda];
const EXIF = 'Exif\0\0';
const END_OF_JPEG = Buffer.from([0xff, 0xd9]);

/** Copies what can be read of the camera data into new one. */
const MADE_ANEW = ['-tagsfromfile', '@', '-EXIF:all', '-MakerNotes', '-unsafe'];

/**
 * Whether no word can be written into a photo, as its camera data is damaged. `start` is all of a JPEG that stands before
 * its picture. Only where something looks wrong does ExifTool have to try.
 */
export async function takesNoWords(start: Buffer): Promise<boolean> {
  if (!isJpeg(start)) return false;
  const { exif, picture } = parts(start);
  return exif !== null && mendDirectories(Buffer.from(exif)) && refusesWords(start.subarray(0, picture));
}

/**
 * Puts damaged camera data in order, so that the photo takes words again. The picture stays as it is, bit for bit. Answers
 * the file's new state; fails, and leaves the file alone, when that does not help.
 */
export async function repairPhoto(path: string, found: Stats): Promise<Stats> {
  const made = exiftoolTemporary(path);
  await copyFile(path, made, constants.COPYFILE_EXCL);
  try {
    await mend(made);
    if (await takesNoWords(await readFile(made))) await exiftool.writeTags(made, { 'EXIF:All': null }, MADE_ANEW);
    const [before, after] = await Promise.all([readFile(path), readFile(made)]);
    const isSamePicture = pictureOf(before).equals(pictureOf(after));
    if (!isSamePicture || (await takesNoWords(after))) throw new Error(ui('The photo could not be repaired.'));
  } catch (error) {
    await rm(made, { force: true });
    throw error;
  }
  return replaceFile(path, made, found);
}

async function mend(path: string): Promise<void> {
  const file = await open(path, 'r+');
  try {
    const { exif } = parts(await file.readFile());
    if (exif && mendDirectories(exif)) await file.write(exif, 0, exif.length, exif.place);
  } finally {
    await file.close();
  }
}

async function refusesWords(start: Buffer): Promise<boolean> {
  const folder = await mkdtemp(join(tmpdir(), 'ferlane-photo-'));
  const sample = join(folder, 'sample.jpg');
  try {
    await writeFile(sample, Buffer.concat([start, END_OF_JPEG]));
    await exiftool.writeTags(sample, { 'XMP-dc:Title': 'Title', 'IFD0:XPTitle': 'Title' });
    return false;
  } catch (error) {
    return errorCode(error) !== 'EINTR';
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

const pictureOf = (jpeg: Buffer): Buffer => jpeg.subarray(parts(jpeg).picture);

/** The first camera data of a JPEG, and where its picture begins. */
function parts(jpeg: Buffer): { exif: (Buffer & { place: number }) | null; picture: number } {
  let exif: (Buffer & { place: number }) | null = null;
  let place = 2;
  while (place + 4 <= jpeg.length) {
    const end = place + 2 + jpeg.readUInt16BE(place + 2);
    if (jpeg[place + 1] === START_OF_SCAN) return { exif, picture: end };
    const data = place + 4 + EXIF.length;
    const isExif = jpeg[place + 1] === CAMERA_DATA && jpeg.toString('latin1', place + 4, data) === EXIF;
    if (isExif) exif ??= Object.assign(jpeg.subarray(data, end), { place: data });
    place = end;
  }
  return { exif, picture: jpeg.length };
}
