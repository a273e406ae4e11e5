import sharp from 'sharp';
import { IMAGE_EXTENSIONS } from '../../../shared/rules/media-types.ts';
import { extensionOf } from '../../platform/file-names.ts';
import { epsDimensions, type ImageDimensions, illustratorDimensions } from './vector-size.ts';

const LARGE_IMAGE_PIXELS = 24_000_000;

const colorSpaces: Record<string, string> = { srgb: 'sRGB', rgb: 'RGB', cmyk: 'CMYK', 'b-w': 'Grayscale' };

/**
 * An image's size as it is shown, without decoding it; empty when it names none. Fails for a file that cannot
 * be read.
 */
export async function imageDimensions(path: string): Promise<ImageDimensions> {
  const extension = extensionOf(path);
  if (extension === '.eps') return epsDimensions(path);
  if (extension === '.ai') return illustratorDimensions(path);
  const image = sharp(path, { failOn: 'none', limitInputPixels: false });
  const { format, width, height, orientation = 1, space = '' } = await image.metadata();
  if (!width || !height) return {};
  // A HEIC header already tells the size after rotation. Phones also give JPEGs this name.
  if (format === 'heif') return { width, height };
  const colorSpace = colorSpaces[space.toLowerCase()];
  const size = orientation >= 5 ? { width: height, height: width } : { width, height };
  return colorSpace ? { ...size, colorSpace } : size;
}

/** Whether a file is an image, and whether decoding it is heavy. Never fails. */
export async function imageWorkload(path: string): Promise<{ isImage: boolean; large: boolean }> {
  const extension = extensionOf(path);
  if (!IMAGE_EXTENSIONS.has(extension)) return { isImage: false, large: false };
  if (extension === '.heic') return { isImage: true, large: true };
  try {
    const { width = 0, height = 0 } = await imageDimensions(path);
    return { isImage: true, large: width * height >= LARGE_IMAGE_PIXELS };
  } catch {
    return { isImage: true, large: true };
  }
}
