import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { createPickers } from './pickers.ts';

const folder = mkdtempSync(join(tmpdir(), 'ferlane-pickers-'));
afterAll(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/** A stand-in that notes its arguments and plays the user. */
function playZenity(script: string): void {
  const file = join(folder, 'zenity');
  writeFileSync(file, `#!/bin/sh\nprintf '%s\\n' "$@" >> "${folder}/arguments"\n${script}\n`);
  chmodSync(file, 0o755);
  vi.stubEnv('PATH', `${folder}${delimiter}/usr/bin${delimiter}/bin`);
}

test.runIf(process.platform === 'linux')('the system’s picker answers the path as it is, or nothing', async () => {
  const pickers = createPickers();
  playZenity(`printf '%s\\n' '/photos/Été “$(id)” '`);
  expect(await pickers.openFolder({ defaultPath: '/photos' })).toBe('/photos/Été “$(id)” ');
  expect(readFileSync(join(folder, 'arguments'), 'utf8')).toContain('--title=Ferlane\n');
  playZenity('exit 1');
  expect(await pickers.openFile()).toBeNull();
  playZenity('echo broken >&2; exit 255');
  await expect(pickers.openFile()).rejects.toThrow('broken');
});

test.runIf(process.platform === 'linux')('an open picker closes with the program', async () => {
  playZenity('exec sleep 60');
  const once = vi.spyOn(process, 'once');
  const answer = createPickers().openFolder();
  for (const [event, close] of once.mock.calls) if (event === 'exit') close();
  await expect(answer).rejects.toThrow();
  once.mockRestore();
});

test.runIf(process.platform === 'linux')(
  'a name without an ending gets one, and no file is replaced unasked',
  async () => {
    const taken = join(folder, 'prices.csv');
    writeFileSync(taken, '');
    // First the name alone; asked again with the complete one, the user chooses another.
    playZenity(`case "$*" in *prices.csv*) echo ${folder}/new;; *) echo ${folder}/prices;; esac`);
    const filters = [{ name: 'CSV spreadsheet', extensions: ['csv'] }];
    expect(await createPickers().saveFile({ filters })).toBe(join(folder, 'new.csv'));
  },
);
