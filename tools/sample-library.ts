import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { ExifTool } from 'exiftool-vendored';
import type { TagValues } from '../src/main/integrations/media-tools/exiftool.ts';
import { createSlots } from '../src/main/platform/slots.ts';
import { drawPhoto, type Size } from './drawn-photo.ts';
import { makeMixedLibrary } from './mixed-library.ts';

/** What cameras of 12 and 24 megapixels write. */
const CAMERA_SIZES: readonly Size[] = [
  [4032, 3024],
  [6000, 4000],
];

const PICTURES = 16;
/** Each needs some hundred megabytes. */
const DRAWN_AT_ONCE = 3;
const TAG_WRITERS = 6;

const TITLES = [
  'Hills in the evening haze',
  'Café by the river, Zürich',
  'Вечерний туман над холмами',
  '夕暮れの丘と静かな谷',
  'ضباب المساء فوق التلال',
];
const KEYWORDS = [
  'hill',
  'evening',
  'façade',
  'туман',
  '夕暮れ',
  'مساء',
  'no people',
  'copy space',
  'travel',
  'nature',
];
const PLACES = [
  { city: 'Porto', country: 'Portugal', latitude: 41.1496, longitude: -8.611 },
  { city: 'Kyoto', country: 'Japan', latitude: 35.0116, longitude: 135.7681 },
  { city: 'Valparaíso', country: 'Chile', latitude: -33.0472, longitude: -71.6127 },
];

/**
 * Writes JPEGs that look and weigh like photos, named `photo_00001.jpg` and so on, and answers their paths.
 * Every one has camera tags, every second one titles and keywords in several scripts, every third one GPS.
 */
export async function makePhotos(
  folder: string,
  count: number,
  sizes: readonly Size[] = CAMERA_SIZES,
): Promise<string[]> {
  await mkdir(folder, { recursive: true });
  const paths = Array.from({ length: count }, (_, n) => join(folder, `photo_${String(n + 1).padStart(5, '0')}.jpg`));
  const inSlot = createSlots(DRAWN_AT_ONCE);
  const draw = async (n: number) => {
    const jpeg = await drawPhoto(n, sizes[n % sizes.length] ?? [720, 480]);
    for (let copy = n; copy < count; copy += PICTURES) await writeFile(paths[copy] ?? '', jpeg);
  };
  await Promise.all(Array.from({ length: Math.min(count, PICTURES) }, (_, n) => inSlot(() => draw(n))));
  await tagAll(paths);
  return paths;
}

/** `node tools/run.mjs sample-library FOLDER` makes a library of all kinds of files; with a COUNT just photos. */
export async function main([folder = '', count]: string[]): Promise<number> {
  await (count ? makePhotos(folder, Number(count)) : makeMixedLibrary(folder));
  return 0;
}

/** Several ExifTool processes share the work: it is most of the time. */
async function tagAll(paths: readonly string[]): Promise<void> {
  const exiftool = new ExifTool({ maxProcs: TAG_WRITERS, useMWG: false });
  const writeArgs = ['-overwrite_original'];
  await Promise.all(paths.map((path, n) => exiftool.write(path, tagsOf(n), { writeArgs })));
  await exiftool.end();
}

function tagsOf(n: number): TagValues {
  const pad = (value: number) => String(value).padStart(2, '0');
  const taken = `2024:${pad(1 + (n % 12))}:${pad(1 + (n % 28))} ${pad(6 + (n % 14))}:${pad(n % 60)}:00`;
  return {
    'IFD0:Make': 'Norden',
    'IFD0:Model': 'Norden N6',
    'ExifIFD:DateTimeOriginal': taken,
    'ExifIFD:OffsetTimeOriginal': '+01:00',
    'IFD0:Artist': 'Mara Lindqvist',
    ...(n % 2 === 0 && descriptionOf(n)),
    ...(n % 3 === 0 && positionOf(n)),
  };
}

function descriptionOf(n: number): TagValues {
  const title = `${TITLES[(n / 2) % TITLES.length]} ${n + 1}`;
  const keywords = KEYWORDS.filter((_, index) => (n + index) % 3 !== 0);
  return {
    'IPTC:CodedCharacterSet': 'UTF8',
    'IPTC:ObjectName': title,
    'IPTC:Keywords': keywords,
    'XMP-dc:Title': title,
    'XMP-dc:Description': `${title}, seen from the road`,
    'XMP-dc:Subject': keywords,
  };
}

function positionOf(n: number): TagValues {
  const { city, country, latitude, longitude } = PLACES[(n / 3) % PLACES.length] ?? {};
  return {
    'GPS:GPSLatitude': String(latitude),
    'GPS:GPSLatitudeRef': String(latitude),
    'GPS:GPSLongitude': String(longitude),
    'GPS:GPSLongitudeRef': String(longitude),
    ...(n % 6 === 0 && { 'XMP-photoshop:City': city ?? '', 'XMP-photoshop:Country': country ?? '' }),
  };
}
