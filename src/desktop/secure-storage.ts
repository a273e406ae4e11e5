import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { AsyncEntry } from '@napi-rs/keyring';
import type { DesktopSecureStorage } from './types.ts';

/** The one secret that the keychain holds for the program. */
export interface KeychainEntry {
  read(): Promise<string | null>;
  write(secret: string): Promise<void>;
}

const keyLength = 32;
const ivLength = 12;
const tagLength = 16;
/** First byte of everything encrypted, so that a later format can be told from this one. */
const format = 1;

/**
 * Encrypts with one random key, which lies in the system's keychain under the program's name and is
 * held in memory after its first use. Without the keychain nothing is encrypted at all.
 */
export function createSecureStorage(
  appName: () => string,
  openEntry: (service: string) => KeychainEntry = openKeychain,
): DesktopSecureStorage {
  const keys = new Map<string, Promise<Buffer>>();
  const getKey = async (mayCreate: boolean) => {
    const service = appName();
    const known = keys.get(service);
    if (known) return known;
    const key = readKey(() => openEntry(service), mayCreate);
    if (mayCreate) keys.set(service, key);
    // Asked again next time: by then the keychain may be unlocked.
    key.catch(() => keys.delete(service));
    return key;
  };
  return {
    isAvailable: () =>
      getKey(true).then(
        () => true,
        () => false,
      ),
    backend: async () => backends[process.platform] ?? 'secret-service',
    encrypt: async (text) => seal(text, await getKey(true)),
    decrypt: async (data) => open(data, await getKey(false)),
  };
}

const backends: Partial<Record<NodeJS.Platform, string>> = { darwin: 'keychain', win32: 'credential-manager' };

async function readKey(openEntry: () => KeychainEntry, mayCreate: boolean): Promise<Buffer> {
  const entry = openEntry();
  const stored = await entry.read();
  if (stored !== null) return checkedKey(stored);
  if (!mayCreate) throw new Error('The keychain holds no key of this program.');
  await entry.write(randomBytes(keyLength).toString('base64'));
  // Read back: what the keychain really kept is what later starts will find.
  return checkedKey((await entry.read()) ?? '');
}

function checkedKey(stored: string): Buffer {
  const key = Buffer.from(stored, 'base64');
  if (key.length !== keyLength) throw new Error('The key in the keychain is damaged.');
  return key;
}

function seal(text: string, key: Buffer): Buffer {
  const iv = randomBytes(ivLength);
  const cipher = createCipheriv('aes-256-gcm', key, iv);
  const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
  return Buffer.concat([Buffer.of(format), iv, cipher.getAuthTag(), sealed]);
}

function open(data: Buffer, key: Buffer): string {
  const start = 1 + ivLength + tagLength;
  if (data.length < start || data[0] !== format) throw new Error('These data were not encrypted by this program.');
  const decipher = createDecipheriv('aes-256-gcm', key, data.subarray(1, 1 + ivLength));
  decipher.setAuthTag(data.subarray(1 + ivLength, start));
  return Buffer.concat([decipher.update(data.subarray(start)), decipher.final()]).toString('utf8');
}

function openKeychain(service: string): KeychainEntry {
  // Without the option Linux falls back in silence to a store that forgets everything.
  const entry = new AsyncEntry(service, 'encryption key', { linux: { store: 'secret-service' } });
  return { read: () => entry.getPassword(), write: (secret) => entry.setPassword(secret) };
}
