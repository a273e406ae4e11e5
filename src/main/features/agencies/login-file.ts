import { readFile, rename, rm } from 'node:fs/promises';
import { errorCode, isRecord } from '../../../shared/values.ts';
import { createChain } from '../../platform/chain.ts';
import { writeSecretFile } from '../../security/secret-file.ts';
import type { SecureStorage } from '../../security/secure-storage.ts';

export type LoginStorage = Pick<SecureStorage, 'encryptSecurely' | 'decryptSecurely' | 'isSecureStorageAvailable'>;

/** One record, encrypted in a file of its own. */
export interface LoginFile<T> {
  /** Rejects with the code "ENOENT" when nothing is saved. */
  read(): Promise<T>;
  /**
   * Reads, changes and writes in one step that no other change can come between; null for nothing saved. What can no
   * longer be read stays beside the file as a backup.
   */
  change(change: (saved: T | null) => T | null): Promise<void>;
  remove(): Promise<void>;
}

export function createLoginFile<T extends object>(path: string, storage: LoginStorage): LoginFile<T> {
  const inTurn = createChain();

  const decrypt = async (data: Buffer): Promise<T> => {
    const record: unknown = JSON.parse(await storage.decryptSecurely(data));
    if (!isRecord(record)) throw new Error('The saved login is no record.');
    return record as T;
  };
  /** Null also when the file was unreadable and has been set aside. */
  const readOrSetAside = async (): Promise<T | null> => {
    const data = await readFile(path).catch((error) => {
      if (errorCode(error) === 'ENOENT') return null;
      throw error;
    });
    if (!data) return null;
    try {
      return await decrypt(data);
    } catch (error) {
      // With a locked keychain, the file may be in order.
      if (!(await storage.isSecureStorageAvailable())) throw error;
      await rename(path, `${path}.unreadable-${Date.now()}`);
      return null;
    }
  };

  return {
    read: async () => decrypt(await readFile(path)),
    change: (change) =>
      inTurn(async () => {
        const changed = change(await readOrSetAside());
        if (changed) await writeSecretFile(path, JSON.stringify(changed), storage);
        else await rm(path, { force: true });
      }),
    remove: () =>
      inTurn(async () => {
        if (await storage.isSecureStorageAvailable()) await readOrSetAside();
        await rm(path, { force: true });
      }),
  };
}
