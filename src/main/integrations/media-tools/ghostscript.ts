import { readdirSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { reportMissingProgram } from './missing-program.ts';
import { firstExisting, placesOnPath } from './program-search.ts';
import { runProgram } from './run-program.ts';

const LIMITS = { timeoutMs: 30_000, maxOutputBytes: 8 * 1024 * 1024 };
const MEMORY = '-K1000000';

/** The installed Ghostscript, or null. */
export function ghostscriptExecutable(
  platform: NodeJS.Platform = process.platform,
  env: NodeJS.ProcessEnv = process.env,
): string | null {
  const found = firstExisting(platform === 'win32' ? windowsPlaces(env) : unixPlaces(env));
  if (!found) reportMissingProgram('Ghostscript', 'EPS and Illustrator files without an embedded preview get none.');
  return found ?? null;
}

/**
 * Draws a PostScript file, which is a program of its own: it can read, overwrite and delete whatever lies in the
 * temporary folder, so it gets an empty one.
 */
export async function drawPostScript(program: string, path: string, outputPath: string, device: string[]) {
  const temporary = await mkdtemp(join(tmpdir(), 'ferlane-postscript-'));
  const env = { ...process.env, TMPDIR: temporary, TEMP: temporary, TMP: temporary };
  const mode = ['-dSAFER', '-dBATCH', '-dNOPAUSE', MEMORY];
  try {
    await runProgram(program, [...mode, ...device, `-sOutputFile=${outputPath}`, path], { ...LIMITS, env });
  } finally {
    await rm(temporary, { recursive: true, force: true });
  }
}

function unixPlaces(env: NodeJS.ProcessEnv): string[] {
  return ['/opt/homebrew/bin/gs', '/usr/local/bin/gs', '/usr/bin/gs', ...placesOnPath('gs', env.PATH)];
}

function windowsPlaces(env: NodeJS.ProcessEnv): string[] {
  const installed = [env.ProgramFiles, env['ProgramFiles(x86)']].flatMap((root) => (root ? versions(root) : []));
  return [
    ...installed.flatMap((folder) => ['gswin64c.exe', 'gswin32c.exe'].map((name) => join(folder, 'bin', name))),
    ...['gswin64c.exe', 'gswin32c.exe', 'gs.exe'].flatMap((name) => placesOnPath(name, env.PATH)),
  ];
}

/** Its version folders below an install root, the newest first. */
function versions(root: string): string[] {
  const folder = join(root, 'gs');
  const newestFirst = (a: string, b: string) => b.localeCompare(a, 'en', { numeric: true });
  try {
    return readdirSync(folder)
      .sort(newestFirst)
      .map((version) => join(folder, version));
  } catch {
    return [];
  }
}
