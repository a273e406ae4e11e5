/*
 * Tests the guard around secure storage and the migration of old credential files, with a desktop
 * in memory but real files in a temporary profile. The tests share `control.keychain`, the switch
 * that locks the storage, and `profilePath`; `afterEach` unlocks the one and deletes the other.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { createMemoryDesktop } from '../../desktop/memory.fixture.ts';
import { migrateLegacyCredentials } from './legacy-credentials.ts';
import { createSecureStorage } from './secure-storage.ts';

const { app, secureStorage, control } = createMemoryDesktop();
const storage = createSecureStorage(app, secureStorage);
/**
 * The beginning is enough, as `toThrow` looks for a string anywhere in the message.
 */
const UNAVAILABLE = 'Secure credential storage is unavailable on this device.';

let profilePath = '';
afterEach(() => {
  control.keychain = true;
  rmSync(profilePath, { recursive: true, force: true });
});

/**
 * Call it once in a test: a second call would replace `profilePath`, and the first folder would
 * never be deleted.
 */
function profile(files: Record<string, string | Buffer>) {
  profilePath = mkdtempSync(join(tmpdir(), 'ferlane-credentials-'));
  for (const [name, content] of Object.entries(files)) writeFileSync(join(profilePath, name), content);
  return {
    migrate: (readLegacy: Parameters<typeof migrateLegacyCredentials>[0]['readLegacy']) =>
      migrateLegacyCredentials({ ...storage, profilePath, readLegacy }),
    read: (name: string) => readFileSync(join(profilePath, name)),
  };
}
const [pond5, getty, adobe] = [
  'pond5-ftps-credentials.enc',
  'getty-images-browser-credentials.enc',
  'adobe-stock-sftp-credentials.enc',
] as const;

test('a locked keychain, and one that keeps plain text, encrypt nothing', async () => {
  const plain = createSecureStorage(app, { ...secureStorage, backend: async () => 'basic_text' });
  expect(await plain.isSecureStorageAvailable()).toBe(false);
  await expect(plain.encryptSecurely('secret')).rejects.toThrow(UNAVAILABLE);
  // This has to come before the keychain is locked, since encrypting needs it as well.
  const sealed = await storage.encryptSecurely('secret');
  control.keychain = false;
  await expect(storage.decryptSecurely(sealed)).rejects.toThrow(UNAVAILABLE);
  expect(await storage.secureStorageRuntimeDetails()).toMatchObject({ asyncAvailable: false, packaged: false });
  // Unlocked while the program runs, it is there at the next call.
  control.keychain = true;
  expect(await storage.decryptSecurely(sealed)).toBe('secret');
});

test('only files that the present key does not open are encrypted anew, with a backup of the first state', async () => {
  const current = await storage.encryptSecurely('current');
  // Plain strings stand for files under the old key: the present storage cannot open them.
  const { migrate, read } = profile({ [adobe]: current, [getty]: 'old getty', [pond5]: 'old pond5' });
  // The 7 is not a string, so that file counts as unrecovered although the reader answered for it.
  const readLegacy = vi.fn(async () => ({ [pond5]: 'user and password', [getty]: 7 }));
  expect(await migrate(readLegacy)).toEqual({ migrated: [pond5], unrecovered: [getty] });
  // The order is that of `CREDENTIAL_FILES`. The Adobe file opens with the present key and is not
  // asked for; names without a file are skipped.
  expect(readLegacy).toHaveBeenCalledWith(profilePath, [getty, pond5]);
  expect(await storage.decryptSecurely(read(pond5))).toBe('user and password');
  expect([read(adobe), String(read(getty))]).toEqual([current, 'old getty']);

  // The file is unreadable once more and migrates again, but the copy to the backup refuses to
  // overwrite, so the first state stays there.
  writeFileSync(join(profilePath, pond5), 'restored from elsewhere');
  expect((await migrate(readLegacy)).migrated).toEqual([pond5]);
  expect(String(read(`${pond5}.legacy-encrypted-backup`))).toBe('old pond5');
  expect(readdirSync(profilePath).filter((name) => name.includes('migrating'))).toEqual([]);
});

test('without a reader or a keychain no file changes, and an unreadable file is an error', async () => {
  const { migrate, read } = profile({ [pond5]: 'old' });
  const failing = { migrated: [], unrecovered: [pond5] };
  // A reader that fails counts as one that answers nothing: the migration itself does not reject.
  expect(await migrate(() => Promise.reject(new Error('timed out')))).toEqual(failing);
  control.keychain = false;
  // Here the text is there, but encrypting it fails, and that comes before the backup or any other
  // write.
  expect(await migrate(async () => ({ [pond5]: 'text' }))).toEqual(failing);
  expect(String(read(pond5))).toBe('old');
  // A folder under the file's name makes reading fail with something other than `ENOENT`, the one
  // error that means there is nothing to migrate.
  mkdirSync(join(profilePath, getty));
  await expect(migrate(async () => ({}))).rejects.toThrow('EISDIR');
});
