import { expect, test } from 'vitest';
import { createSecureStorage, type KeychainEntry } from './secure-storage.ts';

/** A keychain that can be locked; each program name has its own entry. */
function createKeychain() {
  const secrets = new Map<string, string>();
  const keychain = { isLocked: false, reads: 0, secrets };
  const open = (service: string): KeychainEntry => {
    if (keychain.isLocked) throw new Error('NoStorageAccess');
    return {
      read: async () => {
        keychain.reads++;
        return secrets.get(service) ?? null;
      },
      write: async (secret) => void secrets.set(service, secret),
    };
  };
  return { keychain, open };
}

test('a locked keychain counts as unavailable, and the key in it outlives the lock', async () => {
  const { keychain, open } = createKeychain();
  const sealed = await createSecureStorage(() => 'Ferlane', open).encrypt('Grüße');
  keychain.isLocked = true;
  const storage = createSecureStorage(() => 'Ferlane', open);
  expect(await storage.isAvailable()).toBe(false);
  await expect(storage.encrypt('x')).rejects.toThrow('NoStorageAccess');
  keychain.isLocked = false;
  expect([await storage.isAvailable(), await storage.decrypt(sealed)]).toEqual([true, 'Grüße']);
});

test('the keychain is asked once, also by calls at the same time', async () => {
  const { keychain, open } = createKeychain();
  const storage = createSecureStorage(() => 'Ferlane', open);
  const sealed = await Promise.all(['a', 'b', 'c'].map((text) => storage.encrypt(text)));
  const { reads } = keychain;
  expect(await Promise.all(sealed.map((data) => storage.decrypt(data)))).toEqual(['a', 'b', 'c']);
  expect(keychain.reads).toBe(reads);
});

test('data that were changed, or sealed under another name, are refused', async () => {
  const { keychain, open } = createKeychain();
  let name = 'Ferlane';
  const storage = createSecureStorage(() => name, open);
  const sealed = await storage.encrypt('secret');
  const changed = Buffer.from(sealed);
  changed[changed.length - 1] = (changed.at(-1) ?? 0) ^ 1;
  await expect(storage.decrypt(changed)).rejects.toThrow();
  await expect(storage.decrypt(Buffer.from('secret'))).rejects.toThrow('not encrypted by this program');
  name = 'pellwick';
  await expect(storage.decrypt(sealed)).rejects.toThrow('holds no key');
  // Reading under a former name must not leave a new key there.
  expect([...keychain.secrets.keys()]).toEqual(['Ferlane']);
});
