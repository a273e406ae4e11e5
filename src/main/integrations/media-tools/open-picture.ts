import sharp, { type Metadata, type Sharp, type SharpOptions } from 'sharp';

// Decoded pictures would pile up in memory; whoever draws decides how much runs at once.
sharp.cache(false);
sharp.concurrency(2);

/** Panoramas have hundreds of millions of pixels; a damaged file of a few kilobytes can claim any number. */
const MOST_PIXELS = 1_000_000_000;
/** So many that are held whole while they are decoded take up to two gigabytes. */
const MOST_HELD_PIXELS = 300_000_000;
const HELD_FORMATS = new Set(['gif', 'heif', 'webp']);

type Source = string | Uint8Array;

/**
 * The one way to the pixels of a picture from anywhere: nobody else decodes one. Fails for a file that would take more
 * memory than the computer may have.
 */
export async function openPicture(source: Source, options: SharpOptions = {}): Promise<Sharp> {
  const { width = 0, height = 0, format, isProgressive } = await pictureHead(source);
  const isHeld = isProgressive || HELD_FORMATS.has(format ?? '');
  if (isHeld && width * height > MOST_HELD_PIXELS) throw new Error('This picture has too many pixels.');
  return sharp(source, { ...options, limitInputPixels: MOST_PIXELS });
}

/** What a picture says of itself, without decoding it. */
export const pictureHead = (source: Source): Promise<Metadata> =>
  sharp(source, { failOn: 'none', limitInputPixels: MOST_PIXELS }).metadata();
