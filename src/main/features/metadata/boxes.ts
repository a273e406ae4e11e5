import { type FileHandle, open } from 'node:fs/promises';

/** One box of a QuickTime or MPEG-4 file: its four-character type and the range of its content. */
export interface Box {
  type: string;
  start: number;
  end: number;
}

export interface BoxFile {
  size: number;
  /** The bytes of a range; fewer when the file ends before it does, none once too many were read. */
  read(start: number, length: number): Promise<Buffer>;
}

const MAX_BOXES = 4096;
const MAX_PAYLOAD_BYTES = 256 * 1024;
/** What the boxes of one file may cost to read, each at least a page of the disk: thousands of ordinary ones. */
const MAX_READ_BYTES = 128 * 1024 * 1024;
const PAGE_BYTES = 4096;

/** Opens the file for `use`, and closes it in every case. */
export async function withBoxFile<Result>(path: string, use: (file: BoxFile) => Promise<Result>): Promise<Result> {
  const handle = await open(path, 'r');
  try {
    const { size } = await handle.stat();
    let left = MAX_READ_BYTES;
    const read = (start: number, length: number) => {
      left -= Math.max(length, PAGE_BYTES);
      return left < 0 ? Promise.resolve(Buffer.alloc(0)) : readRange(handle, start, length);
    };
    return await use({ size, read });
  } finally {
    await handle.close();
  }
}

/** The boxes of a range, up to the first whose header makes no sense. */
export async function boxes(file: BoxFile, start: number, end: number): Promise<Box[]> {
  const found: Box[] = [];
  let position = start;
  while (position + 8 <= end && found.length < MAX_BOXES) {
    const header = await file.read(position, 16);
    const length = boxLength(header, end - position);
    if (!length) break;
    found.push({
      type: header.toString('latin1', 4, 8),
      start: position + length.header,
      end: position + length.total,
    });
    position += length.total;
  }
  return found;
}

/** The first box of that type along a path of nested boxes. */
export async function boxAt(file: BoxFile, parent: Box, ...types: string[]): Promise<Box | undefined> {
  let box: Box | undefined = parent;
  for (const type of types) box = box && (await boxes(file, box.start, box.end)).find((child) => child.type === type);
  return box;
}

/** The content of a small box; null when it is empty or larger than what a field can need. */
export async function payload(file: BoxFile, box: Box | undefined, skip = 0): Promise<Buffer | null> {
  if (!box) return null;
  const length = box.end - box.start - skip;
  return length >= 1 && length <= MAX_PAYLOAD_BYTES ? file.read(box.start + skip, length) : null;
}

/** A big-endian number of 2, 4 or 8 bytes; 0 when the bytes end before it. */
export function numberAt(bytes: Buffer | null, offset: number, length: 2 | 4 | 8 = 4): number {
  if (!bytes || bytes.length < offset + length) return 0;
  return length === 8 ? Number(bytes.readBigUInt64BE(offset)) : bytes.readUIntBE(offset, length);
}

/** The UTF-8 text of some bytes without its NUL characters and surrounding blanks. */
export function textOf(bytes: Buffer): string {
  return bytes.toString('utf8').replaceAll('\0', '').trim();
}

async function readRange(handle: FileHandle, start: number, length: number): Promise<Buffer> {
  const buffer = Buffer.alloc(length);
  const { bytesRead } = await handle.read(buffer, 0, length, start);
  return buffer.subarray(0, bytesRead);
}

/** The length of a box and of its header; null when it cannot lie in the `available` bytes. */
function boxLength(header: Buffer, available: number): { header: number; total: number } | null {
  if (header.length < 8) return null;
  const stated = numberAt(header, 0);
  const large = stated === 1;
  if (large && header.length < 16) return null;
  const length = { header: large ? 16 : 8, total: large ? numberAt(header, 8, 8) : stated || available };
  const fits = Number.isSafeInteger(length.total) && length.total >= length.header && length.total <= available;
  return fits ? length : null;
}
