import { open } from 'node:fs/promises';
import { setImmediate as nextTurn } from 'node:timers/promises';
import ExifReader from 'exifreader';
import type { TagRecord } from '../../integrations/media-tools/exiftool-records.ts';
import { createSlots } from '../../platform/slots.ts';

const START_OF_SCAN = 0xda;
const FIRST_READ_BYTES = 256 * 1024;
const MAX_BYTES = 16 * 1024 * 1024;

/**
 * The EXIF, IPTC and XMP tags of a photo under ExifTool's names, read in this process: dates stay texts,
 * enumerations numbers, `latitude` and `longitude` are signed degrees. Null for a file that would have to be
 * read whole and is too large for that; fails for what is no picture.
 */
export async function readImageTags(path: string): Promise<TagRecord | null> {
  const bytes = await readTagBytes(path);
  return bytes && parseImageTags(bytes);
}

/** The same for what `readTagBytes` has read. */
export function parseImageTags(bytes: Buffer): Promise<TagRecord> {
  return parseInTurn(async () => {
    await loadXmlParser();
    await nextTurn();
    return tagRecord(ExifReader.load(bytes, { expanded: true }));
  });
}

/**
 * ExifReader would load its parser for XMP in the middle of the first photo's tags: both in one go stop this thread for
 * longer than a page should wait.
 */
const loadXmlParser = (): Promise<unknown> => import('@xmldom/xmldom').catch(() => {});

/** Parsing takes some milliseconds: many files read at once would together stop this thread. */
const parseInTurn = createSlots(1);

/** The part of a file that can hold tags: of a JPEG what stands before its picture, of others everything. */
export async function readTagBytes(path: string): Promise<Buffer | null> {
  const handle = await open(path, 'r');
  try {
    const { size } = await handle.stat();
    const read = async (length: number) => {
      const buffer = Buffer.allocUnsafe(Math.min(length, size));
      return buffer.subarray(0, (await handle.read(buffer, 0, buffer.length, 0)).bytesRead);
    };
    const start = await read(FIRST_READ_BYTES);
    if (!isJpeg(start)) return size > MAX_BYTES ? null : await read(size);
    return endsBeforePicture(start) ? start : await read(MAX_BYTES);
  } finally {
    await handle.close();
  }
}

export function isJpeg(bytes: Buffer): boolean {
  return bytes.length >= 4 && bytes.readUInt16BE(0) === 0xffd8;
}

function endsBeforePicture(jpeg: Buffer): boolean {
  let position = 2;
  while (position + 4 <= jpeg.length) {
    if (jpeg[position + 1] === START_OF_SCAN) return true;
    position += 2 + jpeg.readUInt16BE(position + 2);
  }
  return false;
}

function tagRecord({ exif, iptc, xmp, icc, gps }: ExifReader.ExpandedTags): TagRecord {
  return {
    ...renamed(iptc),
    ...renamed(xmp),
    ...renamed(exif),
    ProfileDescription: plain(icc?.['ICC Description']),
    latitude: gps?.Latitude,
    longitude: gps?.Longitude,
  };
}

/** "title" becomes "Title", "Object Name" "ObjectName", "Caption/Abstract" "Caption-Abstract". */
function renamed(group: object = {}): TagRecord {
  const name = (key: string) => `${key.charAt(0).toUpperCase()}${key.slice(1)}`.replaceAll(' ', '').replace('/', '-');
  return Object.fromEntries(Object.entries(group).map(([key, tag]) => [name(key), plain(tag)]));
}

/** A text, a number or a list of texts from the reader's nested records. */
function plain(tag: unknown): unknown {
  if (Array.isArray(tag)) return tag.map(plain);
  if (typeof tag !== 'object' || tag === null || !('value' in tag)) return tag;
  const { value } = tag;
  if (!Array.isArray(value)) return value;
  const isTextOrList = value.every((entry) => typeof entry === 'string' || (entry && typeof entry === 'object'));
  if (isTextOrList) return value.length === 1 ? plain(value[0]) : value.map(plain);
  return 'description' in tag ? tag.description : value;
}
