import { existsSync } from 'node:fs';
import { exiftoolPath } from 'exiftool-vendored';
import { parseTagRecords, QUOTED_VALUES, type TagRecord } from './exiftool-records.ts';
import { ProgramError, runProgram } from './run-program.ts';

const MAX_OUTPUT_BYTES = 32 * 1024 * 1024;

/**
 * Reads the named tags of several files in one run of the installed ExifTool, or of the bundled one where
 * none is installed. Null when neither can run; any other failure rejects, also when only one file is broken.
 */
export async function readTagsOfMany(files: string[], tags: readonly string[]): Promise<TagRecord[] | null> {
  const args = ['-json', ...QUOTED_VALUES, ...tags.map((tag) => `-${tag}`), ...files];
  const env = { ...process.env, LC_ALL: 'C', LANG: 'C' };
  for (const locate of [installedExifTool, exiftoolPath]) {
    try {
      const program = await locate();
      const { stdout } = await runProgram(program, args, { env, maxOutputBytes: MAX_OUTPUT_BYTES });
      return parseTagRecords(stdout.toString('utf8'));
    } catch (error) {
      if (!(error instanceof ProgramError && error.code === 'ENOENT')) throw error;
    }
  }
  return null;
}

function installedExifTool(): string {
  const places = ['/opt/homebrew/bin/exiftool', '/usr/local/bin/exiftool'];
  return places.find((file) => existsSync(file)) ?? 'exiftool';
}
