import type { ExifToolProcess, TagValues } from '../../integrations/media-tools/exiftool.ts';
import { isJpeg, readTagBytes } from './image-tags.ts';

const IPTC_RESOURCE = Buffer.from('8BIM\x04\x04', 'latin1');
const UTF8_MARK = Buffer.from([0x1c, 0x01, 0x5a, 0x00, 0x03, 0x1b, 0x25, 0x47]);

/** Without it ExifTool gives question marks for the accents that cameras and older programs stored. */
export const OLD_EXIF_TEXTS = ['-charset', 'exif=Latin'];

/** What the bytes 128 to 159 mean in the old Latin character set; Node's own decoder gives control characters. */
const LATIN_SIGNS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ';
const utf8 = new TextDecoder('utf-8', { fatal: true });
/** As in "CAFÉ™", whose last two signs would be one letter of another script in UTF-8. */
const LONE_FOREIGN_LETTER = /[A-Z][\u0250-\u02af\u0370-\u07ff](?![\u0250-\u02af\u0370-\u07ff])/;

/**
 * A text that ExifTool took for the old Latin character set, because nothing in the file says what it is:
 * programs often store UTF-8 without the mark for it, and "Zürich" would read "ZÃ¼rich".
 */
export function fromUnmarkedUtf8(text: string): string {
  const bytes = Array.from(text, latinByte);
  if (bytes.every((byte) => byte < 128) || bytes.some((byte) => byte > 255)) return text;
  try {
    const decoded = utf8.decode(Uint8Array.from(bytes));
    return LONE_FOREIGN_LETTER.test(decoded) ? text : decoded;
  } catch {
    return text;
  }
}

function latinByte(sign: string): number {
  const place = LATIN_SIGNS.indexOf(sign);
  return place < 0 ? (sign.codePointAt(0) ?? 0) : 128 + place;
}

/**
 * The options with which ExifTool also rewrites the file's other IPTC texts. Older programs stored them in
 * the character set of their time; once the file is marked as UTF-8, "Zürich" would no longer be readable.
 */
export async function recodingOptions(
  file: string,
  written: TagValues,
  exiftool: Pick<ExifToolProcess, 'readTags'>,
): Promise<string[]> {
  if (!(await hasOldIptcTexts(file, exiftool))) return [];
  const iptcTags = Object.keys(written).filter((tag) => tag.startsWith('IPTC:'));
  return ['-tagsfromfile', '@', '-IPTC:all', ...iptcTags.map((tag) => `--${tag}`)];
}

async function hasOldIptcTexts(file: string, exiftool: Pick<ExifToolProcess, 'readTags'>): Promise<boolean> {
  const bytes = await readTagBytes(file);
  if (bytes && isJpeg(bytes) && (!bytes.includes(IPTC_RESOURCE) || bytes.includes(UTF8_MARK))) return false;
  const { SourceFile, CodedCharacterSet, ...tags } = await exiftool.readTags(file, ['IPTC:all']);
  const texts = Object.values(tags).flat().map(String);
  return (
    CodedCharacterSet !== 'UTF8' && texts.some((text) => /[^\0-\x7f]/.test(text) && fromUnmarkedUtf8(text) === text)
  );
}
