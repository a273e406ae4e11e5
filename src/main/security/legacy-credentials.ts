import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { copyFile, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { SecureStorage } from './secure-storage.ts';

export const CREDENTIAL_FILES = [
  'adobe-stock-sftp-credentials.enc',
  'custom-agency-credentials.enc',
  'getty-images-browser-credentials.enc',
  'pond5-ftps-credentials.enc',
  'shutterstock-ftps-credentials.enc',
];

/** Answers the plain text of each named file that the former version's key still opens. */
export type ReadLegacy = (profilePath: string, names: string[]) => Promise<Record<string, unknown>>;

interface Dependencies extends Pick<SecureStorage, 'encryptSecurely' | 'decryptSecurely'> {
  profilePath: string;
  readLegacy: ReadLegacy;
}

/**
 * Credential files from before the product's present name are bound to the old key. They are
 * encrypted anew with the present one; the first old ciphertext stays beside each as a backup.
 */
export async function migrateLegacyCredentials(
  dependencies: Dependencies,
): Promise<{ migrated: string[]; unrecovered: string[] }> {
  const { profilePath, readLegacy } = dependencies;
  const candidates = await findUnreadable(dependencies);
  const result = { migrated: [] as string[], unrecovered: [] as string[] };
  if (candidates.length === 0) return result;
  const texts = await readLegacy(profilePath, candidates).catch(() => ({}) as Record<string, unknown>);
  for (const name of candidates) {
    const done = await reencrypt(join(profilePath, name), texts[name], dependencies.encryptSecurely);
    (done ? result.migrated : result.unrecovered).push(name);
  }
  return result;
}

/** A file that exists but cannot be read fails the start: its content may not be lost unseen. */
async function findUnreadable({ profilePath, decryptSecurely }: Dependencies): Promise<string[]> {
  const candidates: string[] = [];
  for (const name of CREDENTIAL_FILES) {
    const data = await readFile(join(profilePath, name)).catch((error) => {
      if (error.code === 'ENOENT') return null;
      throw error;
    });
    if (!data) continue;
    await decryptSecurely(data).catch(() => candidates.push(name));
  }
  return candidates;
}

async function reencrypt(path: string, text: unknown, encrypt: SecureStorage['encryptSecurely']): Promise<boolean> {
  if (typeof text !== 'string') return false;
  const temporary = `${path}.migrating-${randomUUID()}`;
  try {
    const data = await encrypt(text);
    await copyFile(path, `${path}.legacy-encrypted-backup`, constants.COPYFILE_EXCL).catch((error) => {
      if (error.code !== 'EEXIST') throw error;
    });
    await writeFile(temporary, data, { flag: 'wx', mode: 0o600 });
    await rename(temporary, path);
    return true;
  } catch {
    await rm(temporary, { force: true }).catch(() => {});
    return false;
  }
}
