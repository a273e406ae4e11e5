import { VECTOR_EXTENSIONS } from '../../../shared/rules/media-types.ts';
import { ui } from '../../../shared/ui.ts';

const BYTES_PER_MB = 1_000_000;

/** Agencies count in decimal megabytes; nothing for an unknown size. */
export function uploadSize(bytes: number | null | undefined): string {
  if (!bytes || bytes < 0 || !Number.isFinite(bytes)) return '';
  if (bytes < BYTES_PER_MB / 10) return `${Math.ceil(bytes / 1000)} kB`;
  return bytes >= 1000 * BYTES_PER_MB
    ? `${(bytes / (1000 * BYTES_PER_MB)).toFixed(2)} GB`
    : `${(bytes / BYTES_PER_MB).toFixed(1)} MB`;
}

/** The name of the folder that holds the file. */
export const folderOf = (sourcePath: string): string =>
  sourcePath.split(/[/\\]/).filter(Boolean).at(-2) ?? ui('Library');

/** What kind of file it is, and whether the agency gets all of it. */
export function mediaName(file: { mediaKind: string; filename: string; withoutSound?: 0 | 1 }): string {
  if (file.mediaKind === 'video') return file.withoutSound ? ui('Video without sound') : ui('Video');
  const extension = file.filename.slice(file.filename.lastIndexOf('.')).toLowerCase();
  return VECTOR_EXTENSIONS.has(extension) ? ui('Vector') : ui('Photo');
}

/** The facts of a line; each is translated by itself. */
export const joined = (...facts: (string | null | undefined)[]): string => facts.filter(Boolean).join(' · ');

/** The error's own text, which comes from the main process, or the given one. */
export const reasonOf = (error: unknown, otherwise: string): string =>
  (error instanceof Error && error.message) || otherwise;
