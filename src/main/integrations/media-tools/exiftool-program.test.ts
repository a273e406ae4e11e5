import { chmodSync, existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { exiftool } from './exiftool.ts';
import { readTagsOfMany } from './exiftool-batch.ts';

const folder = mkdtempSync(join(tmpdir(), 'ferlane-archive-'));
const startedFrom = process.cwd();
afterAll(async () => {
  process.chdir(startedFrom);
  await exiftool.close();
  rmSync(folder, { recursive: true });
});

test('neither a settings file in the folder where the program starts nor an installed ExifTool is run', async () => {
  const proof = join(folder, 'was-run');
  writeFileSync(join(folder, '.ExifTool_config'), `open(my $file, '>', '${proof}'); close $file; 1;`);
  writeFileSync(join(folder, 'exiftool'), `#!/bin/sh\ntouch '${proof}'\n`);
  chmodSync(join(folder, 'exiftool'), 0o755);
  vi.stubEnv('PATH', [folder, process.env.PATH].join(delimiter));
  vi.stubEnv('HOME', '');
  process.chdir(folder);

  const photo = join(folder, 'drawing.svg');
  writeFileSync(photo, '<svg xmlns="http://www.w3.org/2000/svg"><title>Hill</title></svg>');
  expect(await readTagsOfMany([photo], ['Title'])).toEqual([{ SourceFile: photo, Title: 'Hill' }]);
  expect(await exiftool.readTags(photo, ['Title'])).toMatchObject({ Title: 'Hill' });
  expect(existsSync(proof)).toBe(false);
});
