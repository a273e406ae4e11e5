import { exiftoolPath } from 'exiftool-vendored';

/** Without it ExifTool runs a settings file that lies in the folder where Ferlane was started. */
const NO_SETTINGS_FILE = ['-config', ''];

/** The ExifTool that belongs to the program, and its arguments. */
export async function exiftoolCommand(args: readonly string[]): Promise<[string, string[]]> {
  const program = await exiftoolPath();
  // The package would make do with any installed one, and an old one runs commands that a photo names.
  if (!program.includes('exiftool-vendored')) throw new Error('The ExifTool that belongs to Ferlane is missing.');
  return [program, [...NO_SETTINGS_FILE, ...args]];
}
