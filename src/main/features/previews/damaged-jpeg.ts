import { readFile } from 'node:fs/promises';

const MARKER = 0xff;
const START_OF_SCAN = 0xda;

/**
 * The picture of a damaged JPEG, as far as it can be decoded: libvips gives all of it up at the first marker that makes
 * no sense, but draws what comes before. Fails with the `reason` of the first attempt where nothing helps.
 */
export async function drawReadablePart(
  path: string,
  draw: (jpeg: Uint8Array) => Promise<Buffer>,
  reason: unknown,
): Promise<Buffer> {
  const file = await readFile(path);
  const ends = markersAfter(file, firstScan(file));
  let picture: Buffer | null = null;
  let [readable, damaged] = [0, ends.length];
  while (readable < damaged) {
    const middle = (readable + damaged) >> 1;
    const part = await draw(file.subarray(0, ends[middle])).catch(() => null);
    if (part) readable = middle + 1;
    else damaged = middle;
    picture = part ?? picture;
  }
  if (picture) return picture;
  throw reason;
}

/** Where the picture itself begins; the end of a file that is no JPEG. */
function firstScan(file: Buffer): number {
  if (file.length < 4 || file.readUInt16BE(0) !== 0xffd8) return file.length;
  let place = 2;
  while (place + 4 <= file.length && file[place] === MARKER) {
    if (file[place + 1] === START_OF_SCAN) return place + 2;
    place += 2 + file.readUInt16BE(place + 2);
  }
  return file.length;
}

function markersAfter(file: Buffer, start: number): number[] {
  const places: number[] = [];
  for (let place = file.indexOf(MARKER, start); place >= 0; place = file.indexOf(MARKER, place + 1)) {
    if (isMarker(file[place + 1])) places.push(place);
  }
  return places;
}

/** Zeros and restarts belong to the picture's own data. */
const isMarker = (code = 0): boolean => code !== 0 && code !== MARKER && !(code >= 0xd0 && code <= 0xd7);
