import sharp, { type Sharp } from 'sharp';
import { ui } from '../../../shared/ui.ts';
import { openPicture, pictureHead } from '../../integrations/media-tools/open-picture.ts';

const MAX_PREVIEW_BYTES = 4_000_000;
const MIN_FALLBACK_PIXELS = 256;
const SHRINKING = 0.85;
const QUALITIES = [88, 80, 70, 60, 50, 40, 30, 20, 10];
const SMALLER_QUALITIES = [80, 60, 40];

/** A picture as JPEG within these limits: its quality is lowered first, then its size. One that fits is left as it is. */
export async function prepareMetadataPreview(
  bytes: Uint8Array,
  maxPixels: number,
  maxBytes = MAX_PREVIEW_BYTES,
): Promise<Uint8Array> {
  const { width = 0, height = 0, orientation = 1 } = await pictureHead(bytes);
  const isJpeg = bytes[0] === 0xff && bytes[1] === 0xd8 && bytes[2] === 0xff;
  const isFitting = bytes.length <= maxBytes && Math.max(width, height) <= maxPixels;
  if (isJpeg && isFitting && orientation === 1) return bytes;

  const own = await smallEnough(bytes, maxPixels, QUALITIES, maxBytes);
  if (own) return own;
  for (let edge = smaller(maxPixels); edge >= MIN_FALLBACK_PIXELS; edge = smaller(edge)) {
    const fitted = await smallEnough(bytes, edge, SMALLER_QUALITIES, maxBytes);
    if (fitted) return fitted;
  }
  throw new Error(ui('This preview cannot fit within 4 MB, even at a reduced resolution.'));
}

/** A photo as JPEG, without what else its file says: nobody is told where it was taken who need not know. */
export const drawPhoto = async (path: string, edge: number): Promise<Buffer> =>
  (await fitted(path, edge)).jpeg({ quality: QUALITIES[0] }).toBuffer();

const fitted = async (source: string | Uint8Array, edge: number): Promise<Sharp> =>
  (await openPicture(source, { pages: 1 }))
    .rotate()
    .resize(edge, edge, { fit: 'inside', withoutEnlargement: true })
    .flatten({ background: '#ffffff' });

const smaller = (edge: number): number => Math.floor(edge * SHRINKING);

/** The best of these qualities at which the picture fits. It is read and scaled once for all of them. */
async function smallEnough(bytes: Uint8Array, edge: number, qualities: number[], maxBytes: number) {
  const picture = await fitted(bytes, edge);
  const { data, info } = await picture.toColorspace('srgb').raw().toBuffer({ resolveWithObject: true });
  const { width, height, channels } = info;
  for (const quality of qualities) {
    const encoded = await sharp(data, { raw: { width, height, channels } }).jpeg({ quality }).toBuffer();
    if (encoded.length <= maxBytes) return encoded;
  }
  return null;
}
