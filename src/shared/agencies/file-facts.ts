import type { AssetRecord, TechnicalMetadata } from '../records/asset.ts';
import { trimmedText } from '../rules/text.ts';

/** The size and colour of a picture. An unknown measure is NaN, so that every comparison with it is false. */
interface PictureFacts {
  width: number;
  height: number;
  shortSide: number;
  longSide: number;
  megapixels: number;
  /** Empty when unknown. */
  color: string;
}

/** What the agencies' technical requirements read of a file. */
export interface FileFacts extends PictureFacts {
  /** In capitals, with one name for each format: JPEG, TIFF, MOV. */
  type: string;
  /** Decimal, as the agencies count. */
  megabytes: number;
  durationSeconds: number;
  frameRate: number;
  codec: string;
  /** An EPS file's JPEG of the same name. */
  companion: PictureFacts | null;
  /** Beside a vector of any kind. */
  hasJpegBeside: boolean;
  hasCreationDate: boolean;
}

const SAME_FORMAT: ReadonlyMap<string, string> = new Map([
  ['JPG', 'JPEG'],
  ['TIF', 'TIFF'],
]);

/** `technicalOf` tells what the page knows of another file, for companions that the record says nothing about. */
export function fileFacts(
  asset: AssetRecord,
  technical: TechnicalMetadata,
  technicalOf: (path: string) => TechnicalMetadata | undefined,
): FileFacts {
  const type = (asset.type ?? '').toUpperCase();
  const { width, height, shortSide, longSide, megapixels, color } = pictureFacts(technical);
  // Written out: made for each file of a large folder, and copying fields takes ten times as long.
  return {
    width,
    height,
    shortSide,
    longSide,
    megapixels,
    color,
    type: SAME_FORMAT.get(type) ?? type,
    megabytes: known(asset.size) / 1_000_000,
    durationSeconds: known(technical.duration),
    frameRate: known(technical.frameRate),
    codec: trimmedText(technical.codec),
    companion: type === 'EPS' ? companionFacts(asset, technicalOf) : null,
    hasJpegBeside: Boolean(asset.epsJpegCompanionPath) || /\.jpe?g$/i.test(asset.svgPreviewPath ?? ''),
    hasCreationDate: Boolean(technical.captured || asset.modified),
  };
}

function companionFacts(
  { epsJpegCompanionPath: path, epsJpegTechnical: own }: AssetRecord,
  technicalOf: (path: string) => TechnicalMetadata | undefined,
): PictureFacts | null {
  if (!path) return null;
  const isComplete = own?.width && own.height && own.colorSpace;
  const listed = isComplete ? undefined : technicalOf(path);
  return pictureFacts({
    width: own?.width || listed?.width || null,
    height: own?.height || listed?.height || null,
    colorSpace: own?.colorSpace || listed?.colorSpace || '',
  });
}

function pictureFacts(technical: TechnicalMetadata): PictureFacts {
  const width = known(technical.width);
  const height = known(technical.height);
  return {
    width,
    height,
    shortSide: Math.min(width, height),
    longSide: Math.max(width, height),
    megapixels: (width * height) / 1_000_000,
    color: trimmedText(technical.colorSpace),
  };
}

function known(value: unknown): number {
  return typeof value === 'number' && value > 0 ? value : Number.NaN;
}
