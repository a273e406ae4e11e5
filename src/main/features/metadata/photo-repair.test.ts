import { readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { exiftool } from '../../integrations/media-tools/exiftool.ts';
import { createMediaFolder, tagsOf } from './media.fixture.ts';
import { repairPhoto } from './photo-repair.ts';
import { readTechnicalMetadata } from './technical.ts';

const folder = createMediaFolder();
afterAll(() => exiftool.close());

const [MAKE, SETTINGS] = [0x010f, 0x8769];
const settings = { 'ExifIFD:DateTimeOriginal': '2024:05:06 07:08:09' };
const owner = { 'IFD0:Copyright': 'Mara' };

/** A camera's photo, and where its camera data begins. */
async function takePhoto(): Promise<{ photo: Buffer; exif: number }> {
  const words = { IFD0: { Make: 'Canon', Copyright: 'Mara' }, IFD2: { DateTimeOriginal: '2024:05:06 07:08:09' } };
  const picture = sharp({ create: { width: 600, height: 400, channels: 3, background: '#3366aa' } });
  const photo = await picture.withExif(words).jpeg().toBuffer();
  return { photo, exif: photo.indexOf('Exif\0\0') + 6 };
}

/** Where the entry of a tag stands. */
function entryOf(photo: Buffer, exif: number, tag: number): number {
  const bytes = Buffer.alloc(2);
  bytes.writeUInt16LE(tag);
  return photo.indexOf(bytes, exif + 10);
}

test.each<[string, (photo: Buffer, exif: number) => void, Record<string, unknown>]>([
  [
    'a text leads to the settings',
    (photo, exif) => photo.writeUInt16LE(2, entryOf(photo, exif, SETTINGS) + 2),
    { ...settings, ...owner, 'IFD0:Make': 'Canon' },
  ],
  [
    'the settings are nowhere',
    (photo, exif) => photo.writeUInt32LE(0xffffff, entryOf(photo, exif, SETTINGS) + 8),
    { ...owner, 'IFD0:Make': 'Canon' },
  ],
  [
    'a format does not exist',
    (photo, exif) => photo.writeUInt16LE(119, entryOf(photo, exif, MAKE) + 2),
    { ...settings, ...owner },
  ],
  [
    'a text is longer than the file',
    (photo, exif) => photo.writeUInt32LE(0x7fffffff, entryOf(photo, exif, MAKE) + 4),
    { ...settings, ...owner },
  ],
  ['a list has no end', (photo, exif) => photo.writeUInt16LE(1023, exif + 8), {}],
])('a photo says that %s; repaired, it takes words, with the same picture', async (name, damage, kept) => {
  const { photo, exif } = await takePhoto();
  damage(photo, exif);
  const file = join(folder, `${name}.jpg`);
  writeFileSync(file, photo);
  await expect(exiftool.writeTags(file, { 'IFD0:XPTitle': 'Sea' })).rejects.toThrow();
  expect(await readTechnicalMetadata(file)).toMatchObject({ isDamaged: true, width: 600 });

  await repairPhoto(file, statSync(file));
  expect(await readTechnicalMetadata(file)).not.toHaveProperty('isDamaged');
  const tables = (bytes: Buffer) => bytes.subarray(bytes.indexOf(Buffer.from([0xff, 0xdb])));
  expect(tables(readFileSync(file)).equals(tables(photo))).toBe(true);
  await exiftool.writeTags(file, { 'IFD0:XPTitle': 'Sea' });
  expect(tagsOf(file)).toMatchObject({ ...kept, 'IFD0:XPTitle': 'Sea' });
});
