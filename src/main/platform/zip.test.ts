/*
 * Has archives from `createZipArchive` read by the `unzip` command and by yauzl, so that an error
 * in the format cannot hide behind a reader of the same making. The second test goes through the
 * failures and looks at what is left on the disk.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterAll, expect, test } from 'vitest';
import yauzl from 'yauzl';
import { createZipArchive } from './zip.ts';

const folder = mkdtempSync(join(tmpdir(), 'ferlane-zip-'));
afterAll(() => rmSync(folder, { recursive: true }));
const file = (name: string, content: string | Buffer) => {
  writeFileSync(join(folder, name), content);
  return join(folder, name);
};

test('other programs read the archive: names, content, times', async () => {
  const [photo, empty] = [file('Küste 海.jpg', Buffer.alloc(300_000, 7)), file('empty.csv', '')];
  utimesSync(photo, new Date(1975, 0, 1, 10, 30, 15), new Date(1975, 0, 1, 10, 30, 15));
  utimesSync(empty, new Date(2200, 0, 1), new Date(2200, 0, 1));
  const archive = join(folder, 'a.zip');
  expect(await createZipArchive([photo, empty], archive)).toBe(statSync(archive).size);
  // `-t` checks the content of every entry against its checksum, and an exit code other than 0
  // throws here.
  execFileSync('unzip', ['-t', archive]);

  const zip = await promisify<string, yauzl.Options, yauzl.ZipFile>(yauzl.open)(archive, { autoClose: true });
  const entries: yauzl.Entry[] = [];
  await new Promise((resolve) => zip.on('entry', (entry) => entries.push(entry)).on('end', resolve));
  expect(entries.map((entry) => [entry.fileName, entry.uncompressedSize])).toEqual([
    ['Küste 海.jpg', 300_000],
    ['empty.csv', 0],
  ]);
  // Only the year is raised, from 1975 to 1980. Seconds are stored halved: 15 becomes 7 and is
  // read as 14.
  expect(entries[0]?.getLastModDate({ timezone: 'local' })).toEqual(new Date(1980, 0, 1, 10, 30, 14));
  // The year sits above the lower nine bits, counted from 1980: 2200 is lowered to 2107, which
  // gives 127.
  expect((entries[1]?.lastModFileDate ?? 0) >> 9).toBe(127);
});

test('a failure leaves nothing behind, and an existing file alone', async () => {
  const existing = file('taken.zip', 'mine');
  // Opening fails before the cleanup can apply, so the file is not deleted.
  await expect(createZipArchive([existing], existing)).rejects.toThrow('EEXIST');
  expect(readFileSync(existing, 'utf8')).toBe('mine');
  const partial = join(folder, 'partial.zip');
  // The first file is already written when the second one fails, so there is a partial archive to
  // remove.
  await expect(createZipArchive([existing, join(folder, 'missing')], partial)).rejects.toThrow('ENOENT');
  await expect(createZipArchive([existing, folder], partial)).rejects.toThrow('too large');
  expect(existsSync(partial)).toBe(false);
  await expect(createZipArchive([], partial)).rejects.toThrow('at least one file');
});
