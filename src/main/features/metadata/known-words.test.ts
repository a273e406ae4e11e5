import { mkdtempSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import type { EmbeddedMetadata } from './embedded-fields.ts';
import { createKnownWords } from './known-words.ts';

it('reads a file once, and again after each write, whatever date and size it has then', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'ferlane-words-'));
  const path = join(folder, 'a.jpg');
  writeFileSync(path, 'one');
  const { atime, mtime } = statSync(path);
  const words = { title: 'One' } as EmbeddedMetadata;
  const { readAll, readOne } = createKnownWords();
  const read = vi.fn(async () => words);

  await readAll([path], async () => new Map([[path, words]]));
  expect(await readOne(path, read)).toEqual({ title: 'One' });
  expect(read).not.toHaveBeenCalled();

  // As ExifTool does it.
  writeFileSync(path, 'two');
  utimesSync(path, atime, mtime);
  words.title = 'Two';
  expect(await readOne(path, read)).toEqual({ title: 'Two' });
  expect(await readOne(path, read)).toEqual({ title: 'Two' });
  expect(read).toHaveBeenCalledOnce();
  rmSync(folder, { recursive: true });
});
