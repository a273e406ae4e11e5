import { open } from 'node:fs/promises';
import { ProgramError, runProgram } from '../../integrations/media-tools/run-program.ts';

/** Whether a process holds the file open; null when that cannot be told. */
export async function isTemporaryFileOpen(
  file: string,
  platform: NodeJS.Platform = process.platform,
): Promise<boolean | null> {
  if (platform === 'win32') return isLockedOnWindows(file);
  if (platform === 'darwin') return isListedByLsof('/usr/sbin/lsof', file);
  return platform === 'linux' ? isListedByLsof('lsof', file) : null;
}

async function isLockedOnWindows(file: string): Promise<true | null> {
  try {
    await (await open(file, 'r+')).close();
    return null;
  } catch (error) {
    const code = error instanceof Error && 'code' in error ? error.code : '';
    return code === 'EBUSY' || code === 'EPERM' || code === 'EACCES' ? true : null;
  }
}

async function isListedByLsof(lsof: string, file: string): Promise<boolean | null> {
  try {
    const { stdout } = await runProgram(lsof, ['-nP', '-F', 'p', '--', file], {
      timeoutMs: 3000,
      maxOutputBytes: 64 * 1024,
    });
    return /^p\d+$/m.test(stdout.toString('utf8')) ? true : null;
  } catch (error) {
    const noMatch = error instanceof ProgramError && error.code === 1 && !error.stdout.length && !error.stderr;
    return noMatch ? false : null;
  }
}
