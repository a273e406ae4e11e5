import { createReadStream } from 'node:fs';
import { type FileHandle, open, stat, unlink } from 'node:fs/promises';
import { basename } from 'node:path';
import { crc32 } from 'node:zlib';

const MAX_32 = 0xffffffff;
const TOO_LARGE = 'This file is too large for a standard ZIP archive.';
const UTF8_NAME = 0x0800;

/**
 * Writes whole files, uncompressed, into a new archive and answers its size. An existing file at
 * `outputPath` is never touched; after a failure nothing is left behind.
 */
export async function createZipArchive(filePaths: string[], outputPath: string): Promise<number> {
  if (!Array.isArray(filePaths) || filePaths.length === 0 || filePaths.length > 0xffff) {
    throw new Error('A ZIP archive requires at least one file.');
  }
  const output = await open(outputPath, 'wx');
  try {
    await writeArchive(filePaths, output);
    await output.close();
    return (await stat(outputPath)).size;
  } catch (error) {
    await output.close().catch(() => {});
    await unlink(outputPath).catch(() => {});
    throw error;
  }
}

async function writeArchive(filePaths: string[], output: FileHandle): Promise<void> {
  const directory: Buffer[] = [];
  let offset = 0;
  for (const path of filePaths) {
    if (offset > MAX_32) throw new Error(TOO_LARGE);
    const entry = await describe(path);
    await output.writeFile(localHeader(entry));
    await copy(path, output, entry.crc);
    directory.push(directoryHeader(entry, offset));
    offset += 30 + entry.name.length + entry.size;
  }
  const headers = Buffer.concat(directory);
  if (offset + headers.length > MAX_32) throw new Error(TOO_LARGE);
  await output.writeFile(headers);
  await output.writeFile(endRecord(filePaths.length, headers.length, offset));
}

interface Entry {
  name: Buffer;
  size: number;
  crc: number;
  time: number;
  date: number;
}

async function describe(path: string): Promise<Entry> {
  const file = await stat(path);
  if (!file.isFile() || file.size > MAX_32) throw new Error(TOO_LARGE);
  const name = Buffer.from(basename(path), 'utf8');
  if (name.length > 0xffff) throw new Error('A ZIP entry filename is too long.');
  let [size, crc] = [0, 0];
  for await (const chunk of createReadStream(path)) {
    size += chunk.length;
    crc = crc32(chunk, crc);
  }
  return { name, size, crc, ...dosTime(file.mtime) };
}

async function copy(path: string, output: FileHandle, expectedCrc: number): Promise<void> {
  let crc = 0;
  for await (const chunk of createReadStream(path)) {
    crc = crc32(chunk, crc);
    // Unlike `write`, it goes on until every byte is written: a disk that fills up is an error, not a short file.
    await output.writeFile(chunk);
  }
  // The header already names size and checksum: a file that changed meanwhile would make a broken archive.
  if (crc !== expectedCrc) throw new Error('A file changed while it was added to the ZIP archive.');
}

/** The format holds the years 1980 to 2107 and even seconds. */
function dosTime(modified: Date): { time: number; date: number } {
  const year = Math.min(2107, Math.max(1980, modified.getFullYear()));
  return {
    time: modified.getHours() * 2048 + modified.getMinutes() * 32 + Math.floor(modified.getSeconds() / 2),
    date: (year - 1980) * 512 + (modified.getMonth() + 1) * 32 + modified.getDate(),
  };
}

function localHeader({ name, size, crc, time, date }: Entry): Buffer {
  const header = Buffer.alloc(30);
  header.writeUInt32LE(0x04034b50, 0);
  writeCommon(header, 4, { size, crc, time, date, nameLength: name.length });
  return Buffer.concat([header, name]);
}

function directoryHeader({ name, size, crc, time, date }: Entry, offset: number): Buffer {
  const header = Buffer.alloc(46);
  header.writeUInt32LE(0x02014b50, 0);
  header.writeUInt16LE(20, 4);
  writeCommon(header, 6, { size, crc, time, date, nameLength: name.length });
  header.writeUInt32LE(0x20, 38);
  header.writeUInt32LE(offset, 42);
  return Buffer.concat([header, name]);
}

type Common = Omit<Entry, 'name'> & { nameLength: number };

/** The run of fields that both headers share, from "version needed" to the name's length. */
function writeCommon(header: Buffer, at: number, { size, crc, time, date, nameLength }: Common): void {
  header.writeUInt16LE(20, at);
  header.writeUInt16LE(UTF8_NAME, at + 2);
  header.writeUInt16LE(time, at + 6);
  header.writeUInt16LE(date, at + 8);
  header.writeUInt32LE(crc, at + 10);
  header.writeUInt32LE(size, at + 14);
  header.writeUInt32LE(size, at + 18);
  header.writeUInt16LE(nameLength, at + 22);
}

function endRecord(count: number, size: number, offset: number): Buffer {
  const record = Buffer.alloc(22);
  record.writeUInt32LE(0x06054b50, 0);
  record.writeUInt16LE(count, 8);
  record.writeUInt16LE(count, 10);
  record.writeUInt32LE(size, 12);
  record.writeUInt32LE(offset, 16);
  return record;
}
