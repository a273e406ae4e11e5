import { ui } from '../../../shared/ui.ts';

/** No name holds these characters: Unicode has them for a program's own use. */
const STAND_INS = { '\n': '\ufdd0', '\r': '\ufdd1' } as const;

/** ExifTool would look for a backslash before these characters where a name has a line break too. */
export const canBeNamed = (path: string): boolean => !/[\r\n]/.test(path) || !/[$@]/.test(path);

/**
 * ExifTool reads each line as an argument: what follows a line break in a name could be any option. Such a path passes
 * through the package with stand-ins, which `withLineBreaks` writes as ExifTool wants them.
 */
export function inOneLine(path: string): string {
  if (!canBeNamed(path)) {
    throw new Error(
      ui(
        'Its name holds a line break beside “$” or “@”. Ferlane keeps the changes, and writes them at the first start after it is renamed.',
      ),
    );
  }
  return path.replaceAll('\n', STAND_INS['\n']).replaceAll('\r', STAND_INS['\r']);
}

/** What ExifTool gets: a line with stand-ins becomes a string as in the language C. */
export function withLineBreaks(lines: string): string {
  return lines.replace(/^.*[\ufdd0\ufdd1].*$/gm, (line) => {
    const escaped = line.replaceAll('\\', '\\\\').replaceAll(STAND_INS['\n'], '\\n').replaceAll(STAND_INS['\r'], '\\r');
    return `#[CSTR]${escaped}`;
  });
}
