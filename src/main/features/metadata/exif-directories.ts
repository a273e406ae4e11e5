/** How many bytes a value has, by its format; 129 is text in UTF-8. */
const SIZES: Partial<Record<number, number>> = {
  ...Object.fromEntries([1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8, 4].map((size, place) => [place + 1, size])),
  129: 1,
};
/** Lead to the camera's settings, to the place, and to notes for other programs. */
const POINTERS = new Set([0x8769, 0x8825, 0xa005]);
const WHOLE_NUMBERS = new Set([1, 3, 4, 6, 8, 9, 13]);
const LONG = 4;
const ENTRY_BYTES = 12;

/**
 * Looks for entries of a photo's camera data that cannot be right: a format that does not exist, a value outside of the
 * data. Puts in order what it finds, in place: a pointer that still leads somewhere gets its format back, other entries go.
 * Answers whether there was anything.
 */
export function mendDirectories(exif: Buffer): boolean {
  const order = exif.toString('latin1', 0, 2);
  if (exif.length < 8 || (order !== 'II' && order !== 'MM')) return false;
  const isLittle = order === 'II';
  const short = (place: number) => (isLittle ? exif.readUInt16LE(place) : exif.readUInt16BE(place));
  const long = (place: number) => (isLittle ? exif.readUInt32LE(place) : exif.readUInt32BE(place));
  const writeShort = (value: number, place: number) =>
    isLittle ? exif.writeUInt16LE(value, place) : exif.writeUInt16BE(value, place);
  const writeLong = (value: number, place: number) =>
    isLittle ? exif.writeUInt32LE(value, place) : exif.writeUInt32BE(value, place);
  const seen = new Set<number>();
  return mend(long(4));

  function isDirectory(start: number): boolean {
    return start >= 8 && start + 2 <= exif.length && short(start) > 0 && endOf(start) <= exif.length;
  }

  function endOf(start: number): number {
    return start + 2 + short(start) * ENTRY_BYTES;
  }

  function mend(start: number): boolean {
    if (seen.has(start)) return false;
    seen.add(start);
    if (!isDirectory(start)) return true;
    const end = endOf(start);
    const places = Array.from({ length: short(start) }, (_, index) => start + 2 + index * ENTRY_BYTES);
    const states = places.map((place) => mendEntry(place));
    const kept = places.filter((_, index) => states[index] !== 'lost');
    if (kept.length < places.length) {
      // What follows a directory leads to the next one, and moves up with its end.
      const rest = Buffer.concat([...kept.map((place) => entryAt(place)), exif.subarray(end, end + 4)]);
      writeShort(kept.length, start);
      exif.fill(0, start + 2, Math.min(end + 4, exif.length));
      rest.copy(exif, start + 2);
    }
    return states.some((state) => state !== 'sound');
  }

  function entryAt(place: number): Buffer {
    return Buffer.from(exif.subarray(place, place + ENTRY_BYTES));
  }

  function mendEntry(place: number): 'sound' | 'mended' | 'lost' {
    const [tag, format, value] = [short(place), short(place + 2), long(place + 8)];
    if (POINTERS.has(tag)) {
      if (!isDirectory(value)) return 'lost';
      const isDamaged = mend(value);
      if (WHOLE_NUMBERS.has(format) && !isDamaged) return 'sound';
      writeShort(LONG, place + 2);
      writeLong(1, place + 4);
      return 'mended';
    }
    const bytes = (SIZES[format] ?? Number.POSITIVE_INFINITY) * long(place + 4);
    return bytes <= 4 || value + bytes <= exif.length ? 'sound' : 'lost';
  }
}
