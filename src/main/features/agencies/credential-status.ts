import type { CredentialStatus, ServerAddress } from '../../../shared/records/agency.ts';
import { ui } from '../../../shared/ui.ts';
import { errorCode, errorText } from '../../../shared/values.ts';
import type { SecureStorage } from '../../security/secure-storage.ts';

interface Login {
  /** For the log. */
  title: string;
  read(): Promise<{ username?: string; password?: string } & Partial<ServerAddress>>;
  /** Where the file of an earlier version lacks them. */
  defaults?: ServerAddress;
}

/** What a page may know of a saved login: never the password. */
export async function credentialStatus(
  { title, read, defaults }: Login,
  { isSecureStorageAvailable, secureStorageRuntimeDetails }: SecureStorage,
): Promise<CredentialStatus> {
  if (!(await isSecureStorageAvailable())) {
    const diagnostics = await secureStorageRuntimeDetails();
    console.warn('Ferlane secure storage unavailable:', diagnostics);
    return { configured: false, secureStorageAvailable: false, platform: process.platform, diagnostics };
  }
  try {
    const { username = '', password, host = defaults?.host, port = defaults?.port } = await read();
    return {
      configured: Boolean(username && password),
      secureStorageAvailable: true,
      username,
      ...(host !== undefined && { host }),
      ...(port !== undefined && { port }),
    };
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return { configured: false, secureStorageAvailable: true };
    console.warn(`Unable to read saved ${title} credentials:`, errorText(error));
    return { configured: false, secureStorageAvailable: true, error: ui('Saved credentials could not be read.') };
  }
}
