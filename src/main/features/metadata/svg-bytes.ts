import { ui } from '../../../shared/ui.ts';

/** An SVG file's text, its encoding and the byte-order mark before it. */
interface DecodedSvg {
  text: string;
  mark: Buffer;
  encoding: 'utf8' | 'utf16le' | 'utf16be';
}

const NO_MARK = Buffer.alloc(0);
const UTF8_MARK = Buffer.from([0xef, 0xbb, 0xbf]);

/** Fails for encodings that could not be written back to the byte. */
export function decodeSvg(bytes: Buffer): DecodedSvg {
  const start = bytes.toString('hex', 0, 4);
  if (start.startsWith('fffe')) return utf16(bytes, 2, 'utf16le');
  if (start.startsWith('feff')) return utf16(bytes, 2, 'utf16be');
  if (start === '003c003f') return utf16(bytes, 0, 'utf16be');
  if (start === '3c003f00') return utf16(bytes, 0, 'utf16le');
  return utf8(bytes);
}

export function encodeSvg({ text, mark, encoding }: DecodedSvg): Buffer {
  const body = Buffer.from(text, encoding === 'utf8' ? 'utf8' : 'utf16le');
  return Buffer.concat([mark, encoding === 'utf16be' ? body.swap16() : body]);
}

function utf16(bytes: Buffer, markLength: number, encoding: 'utf16le' | 'utf16be'): DecodedSvg {
  const body = bytes.subarray(markLength);
  if (body.length % 2 !== 0) throw new Error(ui('This SVG file is damaged: its UTF-16 text ends in half a character.'));
  const littleEndian = encoding === 'utf16le' ? body : Buffer.from(body).swap16();
  return { text: littleEndian.toString('utf16le'), mark: bytes.subarray(0, markLength), encoding };
}

function utf8(bytes: Buffer): DecodedSvg {
  const mark = bytes.subarray(0, 3).equals(UTF8_MARK) ? UTF8_MARK : NO_MARK;
  const body = bytes.subarray(mark.length);
  refuseOtherEncodings(body.toString('latin1', 0, 1024));
  const text = body.toString('utf8');
  if (!Buffer.from(text, 'utf8').equals(body)) {
    throw new Error(ui('This SVG file is not valid UTF-8. Save it as UTF-8 in your vector editor and try again.'));
  }
  return { text, mark, encoding: 'utf8' };
}

function refuseOtherEncodings(start: string): void {
  const [, name = 'UTF-8'] = /^\s*<\?xml\s[^>]*?\bencoding\s*=\s*["']([^"']+)["']/.exec(start) ?? [];
  if (/^utf-?8$/i.test(name)) return;
  throw new Error(ui`SVG metadata writing supports UTF-8 and UTF-16 XML encodings; this file declares ${name}.`);
}
