/*
 * Encrypts and decrypts through the desktop's storage, but only after a check that it is available
 * and does not keep plain text. Both ways pass `requireStorage`, which turns a negative check into
 * one message for the user; errors of the storage itself reach the caller as they are.
 */
import type { DesktopApp, DesktopSecureStorage } from '../../desktop/types.ts';
import type { SecureStorageDetails } from '../../shared/records/agency.ts';
import { ui } from '../../shared/ui.ts';
import { errorText } from '../../shared/values.ts';

export interface SecureStorage {
  isSecureStorageAvailable(): Promise<boolean>;
  secureStorageRuntimeDetails(): Promise<SecureStorageDetails>;
  encryptSecurely(text: string): Promise<Buffer>;
  decryptSecurely(data: Buffer): Promise<string>;
}

const UNAVAILABLE = ui(
  'Secure credential storage is unavailable on this device. Unlock or enable the system keychain/password store, then try again.',
);
/**
 * Other platforms ask the storage for its backend's name and fall back to a general one when that
 * fails.
 */
const backendNames: Record<string, string> = { darwin: 'macOS Keychain', win32: 'Windows DPAPI' };

/** Every secret on disk goes through here. Asked anew at each call: unlocking the keychain takes effect at once. */
export function createSecureStorage(app: DesktopApp, storage: DesktopSecureStorage): SecureStorage {
  // Only the storage's own errors become false: a failure of `whenReady` lies outside the `try`
  // and rejects.
  const isAvailable = async () => {
    await app.whenReady();
    try {
      // A store that keeps plain text would only pretend to protect.
      return (await storage.backend()) !== 'basic_text' && (await storage.isAvailable());
    } catch (error) {
      console.warn('Secure storage backend check failed:', errorText(error));
      return false;
    }
  };
  const requireStorage = async () => {
    if (!(await isAvailable())) throw new Error(UNAVAILABLE);
  };

  return {
    isSecureStorageAvailable: isAvailable,
    // It does not pass `requireStorage`, so a locked keychain can still be reported, with
    // `asyncAvailable` false.
    secureStorageRuntimeDetails: async () => ({
      platform: process.platform,
      backend: backendNames[process.platform] ?? ((await storage.backend().catch(() => '')) || 'Linux keyring'),
      syncAvailable: false,
      asyncAvailable: await isAvailable(),
      shellVersion: app.shellVersion(),
      appPath: app.appRoot(),
      packaged: app.isPackaged(),
    }),
    encryptSecurely: async (text) => {
      await requireStorage();
      return storage.encrypt(text);
    },
    // Locked storage and data under another key both reject: `findUnreadable` in the migration
    // takes either for an unreadable file.
    decryptSecurely: async (data) => {
      await requireStorage();
      return storage.decrypt(data);
    },
  };
}
