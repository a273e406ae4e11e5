import { type Box, type BoxFile, boxAt, boxes, numberAt, payload, textOf } from './boxes.ts';

/** The descriptive tags of a video by their lower-cased key. */
export type VideoTags = ReadonlyMap<string, string>;

const CLASSIC_ITEM = /^[©@](day|mak|mod|mdl|xyz|nam|des|kwd)$/;
const MAX_KEYS = 1024;
/** User data in the movie is the deepest; a damaged file can hold a million boxes, each in the next. */
const MAX_DEPTH = 3;
const EPOCH_MS = Date.UTC(1904, 0, 1);

/**
 * Collects the tags of a whole file: the movie's creation date as "mvhd", classic user-data items and the
 * items of `meta` boxes. Tracks are not entered.
 */
export async function readVideoTags(file: BoxFile): Promise<VideoTags> {
  const tags = new Map<string, string>();
  await walk(file, 0, file.size, tags);
  return tags;
}

/** The first non-empty tag of a list of keys. */
export function first(tags: VideoTags, ...keys: string[]): string {
  return keys.map((key) => tags.get(key.toLowerCase())).find(Boolean) ?? '';
}

async function walk(file: BoxFile, start: number, end: number, tags: Map<string, string>, depth = 0): Promise<void> {
  if (depth > MAX_DEPTH) return;
  for (const box of await boxes(file, start, end)) {
    if (box.type === 'moov' || box.type === 'udta') await walk(file, box.start, box.end, tags, depth + 1);
    else if (box.type === 'meta') await keyedItems(file, box, tags);
    else if (box.type === 'mvhd' && !tags.has('mvhd')) keep(tags, 'mvhd', movieDate(await file.read(box.start, 12)));
    else if (CLASSIC_ITEM.test(box.type)) keep(tags, box.type, await itemValue(file, box));
  }
}

function keep(tags: Map<string, string>, key: string, value: string): void {
  if (value) tags.set(key.toLowerCase(), value);
}

function movieDate(header: Buffer): string {
  const seconds = header[0] === 1 ? numberAt(header, 4, 8) : numberAt(header, 4);
  const date = new Date(EPOCH_MS + seconds * 1000);
  if (seconds === 0 || Number.isNaN(date.getTime())) return '';
  return date.toISOString().replace('T', ' ').replace('.000Z', '');
}

/** The items of a `meta` box under their names; an item's type is the number of its name, or the name itself. */
async function keyedItems(file: BoxFile, meta: Box, tags: Map<string, string>): Promise<void> {
  const children = await boxes(file, meta.start + (await metaHeaderLength(file, meta)), meta.end);
  const childOfType = (type: string) => children.find((box) => box.type === type);
  const list = childOfType('ilst');
  if (!list) return;
  const keys = keyNames(await payload(file, childOfType('keys'), 4));
  for (const item of await boxes(file, list.start, list.end)) {
    const index = Buffer.from(item.type, 'latin1').readUInt32BE(0) - 1;
    keep(tags, keys[index] || item.type, await itemValue(file, item));
  }
}

/** MPEG-4 puts a version and flags before the children; QuickTime, as phones write it, begins with the first child. */
async function metaHeaderLength(file: BoxFile, meta: Box): Promise<number> {
  return (await file.read(meta.start, 8)).toString('latin1', 4, 8) === 'hdlr' ? 0 : 4;
}

function keyNames(bytes: Buffer | null): string[] {
  const names: string[] = [];
  if (!bytes) return names;
  const count = Math.min(numberAt(bytes, 0), MAX_KEYS);
  let position = 4;
  while (names.length < count && position + 8 <= bytes.length) {
    const size = numberAt(bytes, position);
    if (size < 8 || position + size > bytes.length) break;
    names.push(textOf(bytes.subarray(position + 8, position + size)));
    position += size;
  }
  return names;
}

async function itemValue(file: BoxFile, item: Box): Promise<string> {
  const data = await boxAt(file, item, 'data');
  if (data) return textOf((await payload(file, data, 8)) ?? Buffer.alloc(0));
  const bytes = await payload(file, item);
  return bytes ? textOf(classicString(bytes) ?? bytes) : '';
}

/** Classic QuickTime strings begin with their length and a language code, 16 bits each. */
function classicString(bytes: Buffer): Buffer | null {
  const length = numberAt(bytes, 0, 2);
  return bytes.length >= 4 && length <= bytes.length - 4 ? bytes.subarray(4, 4 + length) : null;
}
