import { existsSync } from 'node:fs';
import { exiftoolPath } from 'exiftool-vendored';
import { parseTagRecords, QUOTED_VALUES, type TagRecord } from './exiftool-records.ts';
import { reportMissingProgram } from './missing-program.ts';
import { ProgramError, runProgram } from './run-program.ts';

const MAX_OUTPUT_BYTES = 32 * 1024 * 1024;
/** The exit status of a script whose interpreter is missing. */
const NO_PERL = 127;

/**
 * Reads the named tags of several files, given by their absolute paths, in one run of the installed ExifTool,
 * or of the bundled one where none is installed. Null when neither can run; any other failure rejects, also
 * when only one file is broken.
 */
export async function readTagsOfMany(
  files: string[],
  tags: readonly string[],
  options: readonly string[] = [],
): Promise<TagRecord[] | null> {
  // Windows would pass names as arguments in an old character set; from the input they are read as UTF-8.
  const read = [...options, ...tags.map((tag) => `-${tag}`)];
  const args = ['-json', ...QUOTED_VALUES, ...read, '-charset', 'filename=utf8', '-@', '-'];
  // There each line is an argument: the second line of a name could be any option.
  const input = files.filter((file) => !/[\r\n]/.test(file)).join('\n');
  const env = { ...process.env, LC_ALL: 'C', LANG: 'C' };
  for (const locate of [installedExifTool, exiftoolPath]) {
    try {
      const program = await locate();
      const { stdout } = await runProgram(program, args, { env, input, maxOutputBytes: MAX_OUTPUT_BYTES });
      return parseTagRecords(stdout.toString('utf8'));
    } catch (error) {
      if (!(error instanceof ProgramError && (error.code === 'ENOENT' || error.code === NO_PERL))) throw error;
    }
  }
  reportMissingProgram('ExifTool, or Perl that it needs,', 'files cannot take words, and only photos tell theirs.');
  return null;
}

function installedExifTool(): string {
  const places = ['/opt/homebrew/bin/exiftool', '/usr/local/bin/exiftool'];
  return places.find((file) => existsSync(file)) ?? 'exiftool';
}
