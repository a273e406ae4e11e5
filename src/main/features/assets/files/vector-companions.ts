import { dirname, join, parse, resolve } from 'node:path';
import type { AssetRecord, FileMove } from '../../../../shared/records/asset.ts';
import { EPS_PREVIEW_EXTENSIONS, VECTOR_EXTENSIONS } from '../../../../shared/rules/media-types.ts';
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

export async function findEpsCompanions(path: string, list?: ListFolder): Promise<Required<VectorCompanions>> {
  const files = extensionOf(path) === '.eps' ? await findVectorRasterCompanions(path, list) : [];
  return { previewPath: firstOf(files, EPS_PREVIEW_EXTENSIONS), jpegPath: firstOf(files, JPEG_EXTENSIONS) };
}

export async function findSvgCompanions(path: string, list?: ListFolder): Promise<VectorCompanions> {
  const files = extensionOf(path) !== '.eps' ? await findVectorRasterCompanions(path, list) : [];
  return { previewPath: firstOf(files, EPS_PREVIEW_EXTENSIONS) };
}

/** Null for a file that is no vector. */
export async function findVectorPreviewCompanions(path: string, list?: ListFolder): Promise<VectorCompanions | null> {
  if (!isVector(path)) return null;
  return extensionOf(path) === '.eps' ? findEpsCompanions(path, list) : findSvgCompanions(path, list);
}

/** Every raster companion of a vector file, in the folder's order; none when the folder cannot be listed. */
export async function findVectorRasterCompanions(path: string, list: ListFolder = listFolder): Promise<string[]> {
  if (!isVector(path)) return [];
  try {
    const files = (await list(dirname(path))).filter((entry) => entry.isFile()).map(({ name }) => name);
    return rasterCompanionsAmong(path, files);
  } catch {
    return [];
  }
}

/** The same for names that are already known. */
export function rasterCompanionsAmong(path: string, names: readonly string[]): string[] {
  const stem = stemOf(path);
  return names
    .filter((name) => EPS_PREVIEW_EXTENSIONS.includes(extensionOf(name)) && stemOf(name) === stem)
    .map((name) => join(dirname(path), name));
}

export function companionsAmong(path: string, names: readonly string[]): VectorCompanions | null {
  if (!isVector(path)) return null;
  const files = rasterCompanionsAmong(path, names);
  const previewPath = firstOf(files, EPS_PREVIEW_EXTENSIONS);
  return extensionOf(path) === '.eps' ? { previewPath, jpegPath: firstOf(files, JPEG_EXTENSIONS) } : { previewPath };
}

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

/** The first file of the most preferred extension that any file has. */
function firstOf(files: readonly string[], extensions: readonly string[]): string | null {
  for (const extension of extensions) {
    const file = files.find((candidate) => extensionOf(candidate) === extension);
    if (file) return file;
  }
  return null;
}
