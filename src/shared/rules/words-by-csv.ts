import { agencyNamed } from '../agencies/index.ts';
import type { UploadJob } from '../records/upload.ts';

/**
 * Whether the agency has got this file without its words, and takes them only in a table that the user hands over: nothing
 * is written into videos and AI files.
 */
export function needsCsv({
  agency,
  filename,
  mediaKind,
}: Pick<UploadJob, 'agency' | 'filename' | 'mediaKind'>): boolean {
  const { csv, packagedVectors } = agencyNamed(agency) ?? {};
  if (!csv || csv.isSentByItself) return false;
  return mediaKind === 'video' || (/\.ai$/i.test(filename) && !packagedVectors?.test(filename));
}
