import { copyFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { exiftool } from '../../integrations/media-tools/exiftool.ts';
import { createMediaFolder, makePicture, tag } from './media.fixture.ts';
import { readTechnicalMetadata } from './technical.ts';
import { normalizeTechnicalMetadata } from './technical-fields.ts';

const folder = createMediaFolder();
afterAll(() => exiftool.close());

test.each(['photo.jpg', 'photo.png', 'photo.webp', 'photo.tif', 'photo.heic'])(
  '%s tells when and where it was taken',
  async (name) => {
    const file = await makePicture(folder, name);
    tag(
      file,
      'EXIF:DateTimeOriginal=2023:05:01 10:20:30',
      'EXIF:OffsetTimeOriginal=+02:00',
      'EXIF:Make=Canon',
      'EXIF:Model=Canon EOS R5',
    );
    tag(
      file,
      'EXIF:GPSLatitude=33.047200',
      'EXIF:GPSLatitudeRef=S',
      'EXIF:GPSLongitude=71.612700',
      'EXIF:GPSLongitudeRef=W',
    );
    expect(await readTechnicalMetadata(file)).toEqual({
      captured: '2023-05-01 10:20:30 UTC+02:00',
      camera: 'Canon EOS R5',
      coordinates: '-33.047200, -71.612700',
      colorSpace: name === 'photo.heic' ? '' : 'sRGB',
      width: 64,
      height: 48,
    });
  },
);

test('a photo too large to be read whole is read by ExifTool', async () => {
  const file = join(folder, 'large.tif');
  await sharp({ create: { width: 3000, height: 2000, channels: 3, background: '#a33' } })
    .tiff({ compression: 'none' })
    .toFile(file);
  tag(file, 'EXIF:Model=iPhone 15', 'EXIF:Make=Apple', 'XMP-photoshop:DateCreated=2023:05:01 10:20:30+02:00');
  expect(await readTechnicalMetadata(file)).toMatchObject({
    captured: '2023-05-01 10:20:30+02:00',
    camera: 'Apple iPhone 15',
    width: 3000,
  });
});

test('vectors have the size that ExifTool finds', async () => {
  expect(await readTechnicalMetadata(await makePicture(folder, 'drawing.eps'))).toMatchObject({
    width: 100,
    height: 50,
  });
  expect(await readTechnicalMetadata(await makePicture(folder, 'drawing.svg'))).toMatchObject({
    width: 120,
    height: 80,
  });
  const svg = join(folder, 'inches.svg');
  writeFileSync(svg, '<svg xmlns="http://www.w3.org/2000/svg" width="1in" height="1in"><path d="M0 0h9v9z"/></svg>');
  expect(await readTechnicalMetadata(svg)).toMatchObject({ width: 72, height: 72 });
});

test('what cannot be read is empty', async () => {
  const broken = join(folder, 'broken.jpg');
  copyFileSync(new URL(import.meta.url), broken);
  for (const file of [broken, join(folder, 'missing.jpg')]) {
    expect(await readTechnicalMetadata(file)).toEqual({ captured: '', camera: '', coordinates: '', colorSpace: '' });
  }
});

test.each([
  [{ GPSLatitude: [48, 51, 30], GPSLatitudeRef: 'N', GPSLongitude: '2.5' }, { coordinates: '48.858333, 2.500000' }],
  [{ GPSLatitude: [48, 51], GPSLatitudeRef: 's', GPSLongitude: 2 }, { coordinates: '-48.850000, 2.000000' }],
  [{ latitude: 91, longitude: 2 }, { coordinates: '' }],
  [{ latitude: 48 }, { coordinates: '' }],
  [{ DateTimeOriginal: '  ', DateCreated: '20230501' }, { captured: '2023-05-01' }],
  [
    { DateTimeOriginal: '0000:00:00 00:00:00', CreateDate: '2023:05:01 10:20:30Z', OffsetTimeOriginal: '+02:00' },
    { captured: '2023-05-01 10:20:30Z' },
  ],
  [{ Make: 'Apple' }, { camera: 'Apple' }],
  [{ ColorSpace: 2 }, { colorSpace: 'Adobe RGB' }],
  [{ ColorSpace: 1, ProfileDescription: 'Display P3' }, { colorSpace: 'Display P3' }],
  [null, { captured: '', camera: '', coordinates: '', colorSpace: '' }],
])('%j gives %j', (record, expected) => {
  expect(normalizeTechnicalMetadata(record)).toMatchObject(expected);
});
