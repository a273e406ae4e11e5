import type { Dirent } from 'node:fs';
import { dirname, join, parse, resolve } from 'node:path';
import type { AssetRecord, FileMove } from '../../../../shared/records/asset.ts';
import { EPS_PREVIEW_EXTENSIONS, VECTOR_EXTENSIONS } from '../../../../shared/rules/media-types.ts';
import { picturesByStem, preferredFile } from '../../../persistence/helpers/companion-files.ts';
import { extensionOf, stemOf } from '../../../platform/file-names.ts';
import { type ListFolder, listFolder } from '../folder-listing.ts';

/** The raster files of the same stem beside a vector file that serve as its preview. */
export interface VectorCompanions {
  previewPath: string | null;
  /** `.eps` only. */
  jpegPath?: string | null;
}

export type CompanionFields = Pick<AssetRecord, 'epsPreviewPath' | 'epsJpegCompanionPath' | 'svgPreviewPath'>;

const JPEG_EXTENSIONS = ['.jpg', '.jpeg'];

/** Null for a file that is no vector. */
export async function findVectorPreviewCompanions(path: string, list?: ListFolder): Promise<VectorCompanions | null> {
  if (!isVector(path)) return null;
  return extensionOf(path) === '.eps' ? findEpsCompanions(path, list) : findSvgCompanions(path, list);
}

/** Both null for a file that is no EPS. */
export async function findEpsCompanions(path: string, list?: ListFolder): Promise<Required<VectorCompanions>> {
  return epsCompanions(extensionOf(path) === '.eps' ? await findVectorRasterCompanions(path, list) : []);
}

/** Of an SVG or AI file; null for any other. */
export async function findSvgCompanions(path: string, list?: ListFolder): Promise<VectorCompanions> {
  return svgCompanions(extensionOf(path) === '.eps' ? [] : await findVectorRasterCompanions(path, list));
}

/** Every raster companion of a vector file, in the folder's order; none when the folder cannot be listed. */
export async function findVectorRasterCompanions(path: string, list: ListFolder = listFolder): Promise<string[]> {
  return isVector(path) ? rasterCompanionsAmong(path, await list(dirname(path)).catch(() => [])) : [];
}

/** Null for a file that is no vector. */
export function companionsAmong(path: string, listing: readonly Dirent[]): VectorCompanions | null {
  if (!isVector(path)) return null;
  const files = rasterCompanionsAmong(path, listing);
  return extensionOf(path) === '.eps' ? epsCompanions(files) : svgCompanions(files);
}

const epsCompanions = (files: readonly string[]): Required<VectorCompanions> => ({
  previewPath: preferredFile(files, EPS_PREVIEW_EXTENSIONS),
  jpegPath: preferredFile(files, JPEG_EXTENSIONS),
});

const svgCompanions = (files: readonly string[]): VectorCompanions => ({
  previewPath: preferredFile(files, EPS_PREVIEW_EXTENSIONS),
});

function rasterCompanionsAmong(path: string, listing: readonly Dirent[]): string[] {
  const names = rasterNames.get(listing) ?? picturesByStem(listing);
  rasterNames.set(listing, names);
  return (names.get(stemOf(path)) ?? []).map((name) => join(dirname(path), name));
}

/** Sorted once for each listing, which can serve thousands of vector files. */
const rasterNames = new WeakMap<readonly Dirent[], Map<string, string[]>>();

/** The file type alone decides which fields appear. */
export function vectorCompanionFields(path: string, companions?: VectorCompanions | null): CompanionFields {
  if (!isVector(path)) return {};
  const previewPath = companions?.previewPath ?? null;
  if (extensionOf(path) !== '.eps') return { svgPreviewPath: previewPath };
  return { epsPreviewPath: previewPath, epsJpegCompanionPath: companions?.jpegPath ?? null };
}

/** The moves that give a renamed vector file's companions its new stem. */
export async function vectorRenameMoves(from: string, to: string, list?: ListFolder): Promise<FileMove[]> {
  const companions = await findVectorRasterCompanions(from, list);
  return companions
    .map((companion) => ({ from: companion, to: join(dirname(to), parse(to).name + parse(companion).ext) }))
    .filter((move) => move.from !== move.to);
}

/** The given files followed by the companions of the vector files among them. */
export async function withCompanions(paths: readonly string[], list?: ListFolder): Promise<string[]> {
  const companions = await Promise.all(paths.map((path) => findVectorRasterCompanions(path, list)));
  return [...new Set([...paths, ...companions.flat()].map((path) => resolve(path)))];
}

export const isVector = (path: string): boolean => VECTOR_EXTENSIONS.has(extensionOf(path));
