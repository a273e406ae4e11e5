import type { ExifToolProcess, TagValues } from '../../integrations/media-tools/exiftool.ts';
import { isJpeg, readTagBytes } from './image-tags.ts';

const IPTC_RESOURCE = Buffer.from('8BIM\x04\x04', 'latin1');
const UTF8_MARK = Buffer.from([0x1c, 0x01, 0x5a, 0x00, 0x03, 0x1b, 0x25, 0x47]);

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
  if (bytes && isJpeg(bytes)) return bytes.includes(IPTC_RESOURCE) && !bytes.includes(UTF8_MARK);
  const { SourceFile, CodedCharacterSet, ...texts } = await exiftool.readTags(file, ['IPTC:all']);
  return CodedCharacterSet !== 'UTF8' && Object.keys(texts).length > 0;
}
