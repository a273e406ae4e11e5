/** What the agencies' checks share: the record they read, its measured facts, and how a check answers. */
import type { AssetMetadata, TechnicalMetadata } from '../records/asset.ts';
import { itemsOf, textOf } from '../rules/text.ts';

/** An `AssetRecord` of the pages, or the same facts from the library's rows. Any field may be missing. */
export interface RequirementAsset {
  extension?: string | null | undefined;
  name?: string | null | undefined;
  type?: string | null | undefined;
  isVideo?: boolean | undefined;
  mediaKind?: string | null | undefined;
  /** In bytes. */
  size?: number | null | undefined;
  fileSizeBytes?: number | null | undefined;
  technical?: TechnicalMetadata | null | undefined;
  metadata?: AssetMetadata | null | undefined;
  /** An EPS file's companion of the same name. */
  epsJpegCompanionPath?: string | null | undefined;
  /** All that the main process says of it; null when the folder cannot be read. */
  hasJpegCompanion?: boolean | null | undefined;
  epsJpegTechnical?: TechnicalMetadata | null | undefined;
  /** The picture that serves as a vector's preview. */
  depositphotosPreviewPath?: string | null | undefined;
  epsPreviewPath?: string | null | undefined;
  svgPreviewPath?: string | null | undefined;
  depositphotosPreviewTechnical?: TechnicalMetadata | null | undefined;
}

/** One test of a check, with the message for an asset that fails it. */
type Test = readonly [fails: boolean, message: string];

/** The message of the first failed test, or the empty text. */
export function firstFailure(tests: readonly Test[]): string {
  return tests.find(([fails]) => fails)?.[1] ?? '';
}

/** The file type in capitals, without a dot: JPG, MP4. */
export function fileType(asset: RequirementAsset): string {
  return plainType(asset.extension || nameExtension(asset) || asset.type);
}

export function nameExtension(asset: RequirementAsset): string {
  const name = textOf(asset.name);
  return name.slice(name.lastIndexOf('.') + 1);
}

export function plainType(type: unknown): string {
  return textOf(type).replace(/^\./, '').toUpperCase();
}

export function isVideo(asset: RequirementAsset): boolean {
  return asset.isVideo === true || asset.mediaKind === 'video';
}

/** In bytes; NaN when unknown, which is above no limit. */
export function fileSize(asset: RequirementAsset): number {
  return measured(asset.size ?? asset.fileSizeBytes);
}

/** The measured values of a file; an unknown one is NaN, so that every comparison with it is false. */
export interface Measures {
  width: number;
  height: number;
  shortSide: number;
  longSide: number;
  pixels: number;
  hasDimensions: boolean;
  durationSeconds: number;
  frameRate: number;
  codec: string;
}

export function measuresOf(technical: TechnicalMetadata | null | undefined): Measures {
  const width = measured(technical?.width);
  const height = measured(technical?.height);
  return {
    width,
    height,
    shortSide: Math.min(width, height),
    longSide: Math.max(width, height),
    pixels: width * height,
    hasDimensions: width > 0 && height > 0,
    durationSeconds: measured(technical?.duration),
    frameRate: measured(technical?.frameRate),
    codec: textOf(technical?.codec),
  };
}

/** Files give 23.976 or 24000/1001 where an agency lists 23.98. */
export function matchesFrameRate(frameRate: number, accepted: readonly number[]): boolean {
  return accepted.some((rate) => Math.abs(rate - frameRate) < 0.011);
}

export function keywordCount(metadata: AssetMetadata | null | undefined): number {
  return itemsOf(metadata?.keywords).length;
}

function measured(value: unknown): number {
  return typeof value === 'number' ? value : Number.NaN;
}
