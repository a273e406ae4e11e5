import { createHash } from 'node:crypto';
import { type BoxFile, boxAt, boxes, payload, withBoxFile } from '../../metadata/boxes.ts';

interface Extent {
  start: number;
  length: number;
}

/** What a HEIC file holds beside its pictures. */
const WORDS = new Set(['Exif', 'mime', 'uri ']);

/**
 * 64 hexadecimal digits over the coded pictures of a HEIC photo, which stay as they are when its tags are written:
 * decoding them would take a second for each photo. Null for a file that holds none, whatever its name says.
 */
export const heicFingerprint = (path: string): Promise<string | null> =>
  withBoxFile(path, async (file) => {
    const extents = await pictureExtents(file);
    if (extents.length === 0) return null;
    const hash = createHash('sha256').update('heic:');
    for (const { start, length } of extents) hash.update(await file.read(start, length));
    return hash.digest('hex');
  });

async function pictureExtents(file: BoxFile): Promise<Extent[]> {
  const meta = (await boxes(file, 0, file.size)).find(({ type }) => type === 'meta');
  if (!meta) return [];
  // Its children follow a version and flags.
  const parent = { ...meta, start: meta.start + 4 };
  const infos = await boxAt(file, parent, 'iinf');
  const locations = await payload(file, await boxAt(file, parent, 'iloc'));
  if (!infos || !locations) return [];
  const types = await itemTypes(file, infos.start, infos.end);
  const extents = itemExtents(locations).flatMap((item) => {
    const type = types.get(item.id);
    return type === undefined || WORDS.has(type) ? [] : item.extents;
  });
  if (extents.some(({ start, length }) => start + length > file.size)) throw new Error('The photo is not whole.');
  return extents;
}

async function itemTypes(file: BoxFile, start: number, end: number): Promise<Map<number, string>> {
  const [version = 0] = await file.read(start, 1);
  const types = new Map<number, string>();
  for (const entry of await boxes(file, start + (version === 0 ? 6 : 8), end)) {
    const bytes = await file.read(entry.start, 16);
    const wide = bytes[0] === 3 ? 2 : 0;
    if (bytes.length < 12 + wide) continue;
    types.set(bytes.readUIntBE(4, 2 + wide), bytes.toString('latin1', 8 + wide, 12 + wide));
  }
  return types;
}

/** The parts of each item that lie in the file itself. */
function itemExtents(bytes: Buffer): { id: number; extents: Extent[] }[] {
  let position = 0;
  const next = (length: number): number => {
    const value = length > 0 && position + length <= bytes.length ? bytes.subarray(position, position + length) : null;
    position += length;
    return value ? Number(`0x${value.toString('hex')}`) : 0;
  };
  const version = next(1);
  next(3);
  const [sizes, moreSizes] = [next(1), next(1)];
  const [offsetSize, lengthSize, baseSize] = [sizes >> 4, sizes & 15, moreSizes >> 4];
  const indexSize = version > 0 ? moreSizes & 15 : 0;
  const idSize = version < 2 ? 2 : 4;
  const items: { id: number; extents: Extent[] }[] = [];
  for (let left = next(idSize); left > 0 && position < bytes.length; left--) {
    const id = next(idSize);
    const isInFile = (version > 0 ? next(2) & 15 : 0) === 0;
    next(2);
    const base = next(baseSize);
    const extents: Extent[] = [];
    for (let extent = next(2); extent > 0 && position < bytes.length; extent--) {
      next(indexSize);
      const start = base + next(offsetSize);
      extents.push({ start, length: next(lengthSize) });
    }
    if (isInFile) items.push({ id, extents });
  }
  return items;
}
