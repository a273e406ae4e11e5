import type { TechnicalMetadata } from '../../../shared/records/asset.ts';
import { VECTOR_EXTENSIONS } from '../../../shared/rules/media-types.ts';
import { exiftoolReader } from '../../integrations/media-tools/exiftool.ts';
import type { TagRecord } from '../../integrations/media-tools/exiftool-records.ts';
import { extensionOf } from '../../platform/file-names.ts';
import { imageDimensions } from '../previews/image-dimensions.ts';
import type { ImageDimensions } from '../previews/vector-size.ts';
import { parseImageTags, readTagBytes } from './image-tags.ts';
import { takesNoWords } from './photo-repair.ts';
import { normalizeTechnicalMetadata, TECHNICAL_TAGS } from './technical-fields.ts';

const SIZE_TAGS = ['ImageWidth', 'ExifImageWidth', 'ImageHeight', 'ExifImageHeight'];

type PhotoTags = { tags: TagRecord } & Pick<TechnicalMetadata, 'isDamaged'>;

/**
 * When and with what a picture was taken, where, its colour space and its size in pixels. What cannot be
 * read is left out; it never fails.
 */
export async function readTechnicalMetadata(path: string): Promise<TechnicalMetadata> {
  const isVector = VECTOR_EXTENSIONS.has(extensionOf(path));
  const [{ tags, ...damage }, dimensions] = await Promise.all([
    isVector ? readWithExifTool(path).then((tags): PhotoTags => ({ tags })) : readPhotoTags(path),
    imageDimensions(path).catch((): ImageDimensions => ({})),
  ]);
  const isMeasured = !isVector && dimensions.width && dimensions.height;
  const size = isMeasured ? {} : sizeOf(isVector ? tags : await readWithExifTool(path));
  return { ...normalizeTechnicalMetadata(tags), ...dimensions, ...size, ...damage };
}

/** In this process, which takes a tenth of the time; ExifTool reads what is too large for that. */
async function readPhotoTags(path: string): Promise<PhotoTags> {
  const bytes = await readTagBytes(path).catch(() => Buffer.alloc(0));
  if (!bytes) return { tags: await readWithExifTool(path) };
  const [tags, isDamaged] = await Promise.all([parseImageTags(bytes).catch(() => ({})), takesNoWords(bytes)]);
  return isDamaged ? { tags, isDamaged } : { tags };
}

function readWithExifTool(path: string): Promise<TagRecord> {
  return exiftoolReader.readTags(path, [...TECHNICAL_TAGS, ...SIZE_TAGS], ['-n']).catch(() => ({}));
}

/** A size is one in plain numbers; an SVG can also have "100mm". */
function sizeOf(tags: TagRecord): { width?: number; height?: number } {
  const width = Number(tags.ImageWidth ?? tags.ExifImageWidth);
  const height = Number(tags.ImageHeight ?? tags.ExifImageHeight);
  return width > 0 && height > 0 ? { width, height } : {};
}
