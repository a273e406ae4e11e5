import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { link } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { moveFileWithoutOverwrite, renameFilesAtomically } from './move-files.ts';
import { withoutPrivileges } from './without-privileges.fixture.ts';

vi.mock('node:fs/promises', async (load) => {
  const promises = await load<typeof import('node:fs/promises')>();
  return { ...promises, link: vi.fn(promises.link) };
});

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'ferlane-moves-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const write = (...names: string[]) => names.forEach((name) => void writeFileSync(join(folder, name), name));
const move = (from: string, to: string) => ({ from: join(folder, from), to: join(folder, to) });
/** Each file's name with what it holds: its first name. */
const contents = () =>
  Object.fromEntries(readdirSync(folder).map((name) => [name, readFileSync(join(folder, name), 'utf8')]));

describe('renaming several files', () => {
  test('lets them take each other’s names', async () => {
    write('a.jpg', 'b.jpg');
    const moves = [move('a.jpg', 'b.jpg'), move('b.jpg', 'a.jpg')];
    expect(await renameFilesAtomically(moves, folder)).toEqual({ ok: true });
    expect(contents()).toEqual({ 'a.jpg': 'b.jpg', 'b.jpg': 'a.jpg' });
  });

  test.each([
    ['gone.jpg', 'new.jpg', /^Rename failed: ENOENT/],
    ['b.jpg', 'taken.jpg', /^Rename failed: EEXIST/],
  ])('gives all of them their names back when %s cannot become %s', async (from, to, message) => {
    write('a.jpg', 'b.jpg', 'taken.jpg');
    const result = await renameFilesAtomically([move('a.jpg', 'new-a.jpg'), move(from, to)], folder);
    expect(result).toMatchObject({ ok: false, error: expect.stringMatching(message), problems: [] });
    expect(contents()).toEqual({ 'a.jpg': 'a.jpg', 'b.jpg': 'b.jpg', 'taken.jpg': 'taken.jpg' });
  });

  test('works for names as long as the disk allows', async () => {
    const long = `${'写'.repeat(83)}.jpg`;
    write(long);
    expect(await renameFilesAtomically([move(long, 'short.jpg')], folder)).toEqual({ ok: true });
    expect(contents()).toEqual({ 'short.jpg': long });
  });
});

describe('moving a file', () => {
  test('works on disks that know no hard links, and never replaces another one there either', async () => {
    write('a.jpg', 'b.jpg');
    for (const _move of [1, 2]) {
      vi.mocked(link).mockRejectedValueOnce(Object.assign(new Error('exFAT on Windows'), { code: 'EISDIR' }));
    }
    const [free, taken] = [move('a.jpg', 'c.jpg'), move('c.jpg', 'b.jpg')];
    await moveFileWithoutOverwrite(free.from, free.to);
    await expect(moveFileWithoutOverwrite(taken.from, taken.to)).rejects.toMatchObject({ code: 'EEXIST' });
    expect(contents()).toEqual({ 'b.jpg': 'b.jpg', 'c.jpg': 'a.jpg' });
  });

  test('never replaces another one', async () => {
    write('a.jpg', 'b.jpg');
    const { from, to } = move('a.jpg', 'b.jpg');
    await expect(moveFileWithoutOverwrite(from, to)).rejects.toMatchObject({ code: 'EEXIST' });
    expect(contents()).toEqual({ 'a.jpg': 'a.jpg', 'b.jpg': 'b.jpg' });
  });

  const otherDisk = '/dev/shm';
  const hasOtherDisk = existsSync(otherDisk) && statSync(otherDisk).dev !== statSync(tmpdir()).dev;
  test.skipIf(!hasOtherDisk)('to another disk keeps its time, and never replaces another one either', async () => {
    const target = mkdtempSync(join(otherDisk, 'ferlane-moves-'));
    try {
      write('a.jpg', 'b.jpg');
      const { from } = move('a.jpg', '');
      utimesSync(from, 1_700_000_000.123, 1_700_000_000.123);
      const { mtime } = statSync(from);
      await moveFileWithoutOverwrite(from, join(target, 'a.jpg'));
      expect(readdirSync(target)).toEqual(['a.jpg']);
      expect(statSync(join(target, 'a.jpg')).mtime.toISOString()).toBe(mtime.toISOString());

      const other = moveFileWithoutOverwrite(join(folder, 'b.jpg'), join(target, 'a.jpg'));
      await expect(other).rejects.toMatchObject({ code: 'EEXIST' });
      expect(readFileSync(join(target, 'a.jpg'), 'utf8')).toBe('a.jpg');
      expect(contents()).toEqual({ 'b.jpg': 'b.jpg' });
    } finally {
      rmSync(target, { recursive: true });
    }
  });

  test('into or out of a read-only folder leaves it at its source', async () => {
    write('a.jpg');
    const locked = join(folder, 'locked');
    mkdirSync(locked);
    writeFileSync(join(locked, 'b.jpg'), 'b.jpg');
    chmodSync(folder, 0o777);
    chmodSync(locked, 0o555);
    await withoutPrivileges(async () => {
      const into = moveFileWithoutOverwrite(join(folder, 'a.jpg'), join(locked, 'a.jpg'));
      await expect(into).rejects.toMatchObject({ code: 'EACCES' });
      const outOf = moveFileWithoutOverwrite(join(locked, 'b.jpg'), join(folder, 'b.jpg'));
      await expect(outOf).rejects.toMatchObject({ code: 'EACCES' });
    });
    chmodSync(locked, 0o777);
    expect([readdirSync(folder), readdirSync(locked)]).toEqual([['a.jpg', 'locked'], ['b.jpg']]);
  });
});
