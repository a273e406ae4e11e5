/*
 * Reads a ten-byte file in chunks of at most four bytes, with no speed limit set, and compares the
 * chunks given out, also those before a failure.
 */
import { createHash } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { createSourceReader, createSpeedLimit } from './speed-limit.ts';

const folder = mkdtempSync(join(tmpdir(), 'ferlane-'));
const path = join(folder, 'photo.jpg');
afterAll(() => rmSync(folder, { recursive: true, force: true }));

const hashOf = (text: string) => createHash('sha256').update(text).digest('hex');

test.each([
  { name: 'a file is read to its end', size: 10, chunks: ['1234', '5678', '90'] },
  { name: 'what was added to it stays', size: 5, chunks: ['1234', '5'] },
  { name: 'of a cut upload, the rest is read', size: 10, offset: 6, chunks: ['7890'] },
  { name: 'a changed file does not get to its end', size: 10, expected: '123456789!', chunks: ['1234', '5678'] },
  { name: 'nor does one that has become shorter', size: 12, chunks: ['1234', '5678'] },
])('$name', async ({ size, offset = 0, expected = '1234567890', chunks }) => {
  writeFileSync(path, '1234567890');
  const seen: string[] = [];
  // Covers the file from its first byte even for a cut upload, because the reader hashes the
  // skipped part too. For size 5 it is the hash of "12345".
  const fingerprint = hashOf(expected.slice(0, size));
  const reading = async () => {
    const source = createSourceReader(createSpeedLimit())({ path, size, offset, fingerprint }, 4);
    for await (const chunk of source) seen.push(String(chunk));
  };
  const isWhole = size <= 10 && expected === '1234567890';
  await (isWhole ? reading() : expect(reading()).rejects.toMatchObject({ failureCode: 'source-changed' }));
  // In the failing cases "90" is missing: the last chunk is held back.
  expect(seen).toEqual(chunks);
});
