import { execFile } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Desktop } from '../../desktop/types.ts';
import type { ReadLegacy } from './legacy-credentials.ts';

export const LEGACY_READER_SWITCH = '--ferlane-legacy-credential-reader';
const FORMER_NAME = 'pellwick';

/** Starts the program itself as the reader: the keychain gives a key by the program's name. */
export function createLegacyReader(executable: string, programArguments: string[]): ReadLegacy {
  return async (profilePath, names) => {
    const { stdout } = await promisify(execFile)(
      executable,
      [...programArguments, LEGACY_READER_SWITCH, profilePath, JSON.stringify(names)],
      { timeout: 30_000, maxBuffer: 4 * 1024 * 1024, windowsHide: true },
    );
    const texts: unknown = JSON.parse(stdout);
    return typeof texts === 'object' && texts !== null ? { ...texts } : {};
  };
}

/**
 * The child's whole work: decrypts the named files under the program's former name and prints them
 * as one JSON object. Nothing else may reach standard output, and no file ever holds the texts.
 */
export async function runLegacyReader(
  { app, secureStorage }: Pick<Desktop, 'app' | 'secureStorage'>,
  commandLine: string[],
): Promise<void> {
  const [profilePath = '', list = '[]'] = commandLine.slice(commandLine.indexOf(LEGACY_READER_SWITCH) + 1);
  app.setName(FORMER_NAME);
  const scratch = mkdtempSync(join(tmpdir(), 'ferlane-key-migration-'));
  process.on('exit', () => rmSync(scratch, { recursive: true, force: true }));
  app.setFolder('userData', scratch);
  app.setFolder('sessionData', scratch);

  const names: unknown = JSON.parse(list);
  const texts: Record<string, string> = {};
  for (const name of Array.isArray(names) ? names.map(String) : []) {
    try {
      texts[name] = await secureStorage.decrypt(await readFile(join(profilePath, name)));
    } catch {
      // A file this key does not open is simply absent from the answer.
    }
  }
  await new Promise<void>((resolve) => process.stdout.write(JSON.stringify(texts), () => resolve()));
}
