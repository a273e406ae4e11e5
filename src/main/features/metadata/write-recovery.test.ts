import { appendFileSync, existsSync, linkSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { createMediaFolder } from './media.fixture.ts';
import { isTemporaryFileOpen } from './temporary-file.ts';
import { createExiftoolRecovery } from './write-recovery.ts';

const folder = createMediaFolder();
const BUSY = 'The metadata temporary file may still be in use or has changed.';

function interruptedWrite(name: string) {
  const source = join(folder, name);
  const temporary = `${source}_exiftool_tmp`;
  writeFileSync(source, 'photo');
  writeFileSync(temporary, 'leftover');
  const write = vi.fn(async () => {
    if (existsSync(temporary)) throw new Error(`Temporary file already exists: ${temporary}`);
    return 'written';
  });
  return { source, temporary, write };
}

test.each<[string, (files: { source: string; temporary: string }) => void]>([
  ['the photo has a second name', ({ source }) => linkSync(source, `${source}.link`)],
  ['the photo is empty', ({ source }) => writeFileSync(source, '')],
  [
    'the leftover is a link',
    ({ source, temporary }) => {
      rmSync(temporary);
      symlinkSync(source, temporary);
    },
  ],
])('nobody is asked when %s', async (situation, arrange) => {
  const { source, temporary, write } = interruptedWrite(`${situation}.jpg`);
  arrange({ source, temporary });
  const confirmRecovery = vi.fn(async () => true);
  const recover = createExiftoolRecovery({ confirmRecovery, pause: async () => {} });
  await expect(recover(source, write)).rejects.toThrow(BUSY);
  expect(confirmRecovery).not.toHaveBeenCalled();
  expect(existsSync(temporary)).toBe(true);
});

test('a leftover that changes while waiting or while the user decides is left alone', async () => {
  const { source, temporary, write } = interruptedWrite('growing.jpg');
  const grow = async () => appendFileSync(temporary, 'more');
  const confirmRecovery = vi.fn(async () => true);
  await expect(createExiftoolRecovery({ confirmRecovery, pause: grow })(source, write)).rejects.toThrow(BUSY);
  expect(confirmRecovery).not.toHaveBeenCalled();

  const growThenAgree = async () => grow().then(() => true);
  const recover = createExiftoolRecovery({ confirmRecovery: growThenAgree, pause: async () => {} });
  await expect(recover(source, write)).rejects.toThrow(BUSY);
  expect(existsSync(temporary)).toBe(true);
});

test('the write is tried once more, never twice, and other failures pass unchanged', async () => {
  const { source, temporary } = interruptedWrite('stubborn.jpg');
  const recover = createExiftoolRecovery({ confirmRecovery: async () => true, pause: async () => {} });
  const refusal = new Error(`TEMPORARY FILE already exists: ${temporary.replaceAll('/', '\\')}`);
  const write = vi.fn().mockRejectedValue(refusal);
  await expect(recover(source, write)).rejects.toBe(refusal);
  expect(write).toHaveBeenCalledTimes(2);

  const aboutAnother = new Error('Temporary file already exists: /other.jpg_exiftool_tmp');
  await expect(recover(source, vi.fn().mockRejectedValue(aboutAnother))).rejects.toBe(aboutAnother);
});

test('what this very write left when ExifTool was killed goes without a question', async () => {
  const { source, temporary, write } = interruptedWrite('killed.jpg');
  rmSync(temporary);
  const killed = async () => {
    writeFileSync(temporary, 'half a photo');
    throw Object.assign(new Error('ExifTool ended.'), { code: 'EINTR' });
  };
  const confirmRecovery = vi.fn(async () => true);
  const recover = createExiftoolRecovery({ confirmRecovery });
  write.mockImplementationOnce(killed).mockImplementationOnce(killed);
  await expect(recover(source, write)).rejects.toThrow('ExifTool ended.');
  expect(existsSync(temporary)).toBe(false);
  write.mockImplementationOnce(killed);
  expect(await recover(source, write)).toEqual({ result: 'written' });
  expect([confirmRecovery.mock.calls.length, existsSync(temporary)]).toEqual([0, false]);
});

test('a file that a program holds open is recognised', async () => {
  const { temporary } = interruptedWrite('open.jpg');
  const handle = await open(temporary, 'r+');
  // On a busy machine one look may take too long.
  await vi.waitFor(async () => expect(await isTemporaryFileOpen(temporary)).toBe(true));
  await handle.close();
  await vi.waitFor(async () => expect(await isTemporaryFileOpen(temporary)).toBe(false));
  expect(await isTemporaryFileOpen(temporary, 'aix')).toBeNull();
});
