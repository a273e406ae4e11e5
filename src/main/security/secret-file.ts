import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { SecureStorage } from './secure-storage.ts';

export type Encryption = Pick<SecureStorage, 'encryptSecurely' | 'decryptSecurely'>;

export const readSecretFile = async (path: string, { decryptSecurely }: Encryption): Promise<string> =>
  decryptSecurely(await readFile(path));

/** Replaces the file as a whole, readable for its owner alone, unless the text is no longer wanted once encrypted. */
export async function writeSecretFile(
  path: string,
  text: string,
  { encryptSecurely }: Encryption,
  isCurrent = () => true,
): Promise<void> {
  const data = await encryptSecurely(text);
  if (!isCurrent()) return;
  await mkdir(dirname(path), { recursive: true });
  await writeFile(`${path}.tmp`, data, { mode: 0o600 });
  await rename(`${path}.tmp`, path);
}
