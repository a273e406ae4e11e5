/*
 * Maps an upload item to one of four portal submission types and lists the local files it goes out
 * with, both from the item's own fields and without reading the disk.
 */
import { extname } from 'node:path';
import type { GettyUploadItem } from '../types.ts';

/** The portal's names for what a batch can hold. */
export type SubmissionType =
  'istock_creative_still' | 'istock_editorial_still' | 'istock_creative_illustration' | 'istock_creative_video';

export function submissionType({ mediaKind, metadata, filename }: GettyUploadItem): SubmissionType {
  // The order decides: an editorial .eps is an editorial still, because the illustration checks
  // below come after the editorial one.
  if (mediaKind === 'video') return 'istock_creative_video';
  if (metadata.editorial === true) return 'istock_editorial_still';
  const categories = `${metadata.category ?? ''} ${metadata.category2 ?? ''}`;
  const isDrawn = metadata.illustration === true || /illustrat/i.test(categories) || /\.(ai|eps)$/i.test(filename);
  return isDrawn ? 'istock_creative_illustration' : 'istock_creative_still';
}

/** An EPS goes together with its JPEG. */
export function mediaPathsForItem({ filename, filePath, epsJpegCompanionPath }: GettyUploadItem): string[] {
  const isEps = extname(filename || filePath).toLowerCase() === '.eps';
  return isEps && epsJpegCompanionPath ? [filePath, epsJpegCompanionPath] : [filePath];
}
