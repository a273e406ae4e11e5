import { IMAGE_EXTENSIONS } from '../../../shared/rules/media-types.ts';
import { pictureHead } from '../../integrations/media-tools/open-picture.ts';
import { extensionOf } from '../../platform/file-names.ts';
import { epsDimensions, type ImageDimensions, illustratorDimensions } from './vector-size.ts';

const LARGE_IMAGE_PIXELS = 24_000_000;
/** Some formats are held whole while they are decoded: this many take a gigabyte. */
const HUGE_IMAGE_PIXELS = 250_000_000;

const colorSpaces: Record<string, string> = { srgb: 'sRGB', rgb: 'RGB', cmyk: 'CMYK', 'b-w': 'Grayscale' };

/**
 * An image's size as it is shown, without decoding it; empty when it names none. Fails for a file that cannot
 * be read.
 */
export async function imageDimensions(path: string): Promise<ImageDimensions> {
  const extension = extensionOf(path);
  if (extension === '.eps') return epsDimensions(path);
  if (extension === '.ai') return illustratorDimensions(path);
  const { format, width, height, orientation = 1, space = '' } = await pictureHead(path);
  if (!width || !height) return {};
  // A HEIC header already tells the size after rotation. Phones also give JPEGs this name.
  if (format === 'heif') return { width, height };
  const colorSpace = colorSpaces[space.toLowerCase()];
  const size = orientation >= 5 ? { width: height, height: width } : { width, height };
  return colorSpace ? { ...size, colorSpace } : size;
}

/**
 * How much decoding a file takes: of heavy ones few are drawn at once, of a huge one no other beside it. Drawings are made
 * in processes of their own, and take no room from photos.
 */
export type Workload = 'light' | 'heavy' | 'huge' | 'drawing' | 'slow drawing';

/** Whether a file is an image, and what decoding it takes. Never fails. */
export async function imageWorkload(path: string): Promise<{ isImage: boolean; workload: Workload }> {
  const extension = extensionOf(path);
  if (!IMAGE_EXTENSIONS.has(extension)) return { isImage: false, workload: 'light' };
  if (extension === '.svg') return { isImage: true, workload: 'drawing' };
  if (extension === '.heic') return { isImage: true, workload: 'heavy' };
  try {
    const { width = 0, height = 0 } = await imageDimensions(path);
    const pixels = width * height;
    const isLarge = pixels >= LARGE_IMAGE_PIXELS;
    return { isImage: true, workload: pixels >= HUGE_IMAGE_PIXELS ? 'huge' : isLarge ? 'heavy' : 'light' };
  } catch {
    return { isImage: true, workload: 'heavy' };
  }
}
