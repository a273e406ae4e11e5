/** How an asset is written into the library's columns, and read back from them. */
import { basename, extname } from 'node:path';
import type { AssetMetadata, AssetRecord, TechnicalMetadata } from '../../../shared/records/asset.ts';
import { coordinatesText, readCoordinates } from '../../../shared/records/coordinates.ts';
import { isMetadataReady } from '../../../shared/rules/metadata-readiness.ts';
import { textOf, trimmedText } from '../../../shared/rules/text.ts';
import { parseJsonRecord } from '../helpers/json.ts';
import type { AssetColumns, AssetRow, MetadataRow } from './rows.ts';

/** An asset as far as its record needs it. */
export type RecordedAsset = Partial<AssetRecord>;

export function assetParams(asset: RecordedAsset): AssetColumns {
  const technical = asset.technical ?? {};
  const path = asset.path || asset.id || '';
  const width = numberOrNull(technical.width);
  const height = numberOrNull(technical.height);
  const place = readCoordinates(technical.coordinates);
  return {
    id: asset.id || path,
    source_path: path,
    original_filename: asset.name || basename(path),
    extension: (asset.type || fileTypeOf(asset.name || path)).toUpperCase(),
    media_kind: asset.isVideo ? 'video' : 'photo',
    file_size_bytes: numberOrNull(asset.size),
    modified_at: asset.modified || null,
    created_at: asset.created || technical.creationDate || null,
    pixel_width: width,
    pixel_height: height,
    duration_seconds: numberOrNull(technical.duration),
    orientation: width && height ? orientationOf(width, height) : null,
    frame_rate: numberOrNull(technical.frameRate),
    video_codec: technical.codec || null,
    color_space: technical.colorSpace || null,
    captured_at: technical.captured || asset.modified || null,
    capture_date_source: technical.captureDateSource || captureDateSourceOf(asset),
    camera_model: technical.camera || null,
    latitude: place?.latitude ?? null,
    longitude: place?.longitude ?? null,
    raw_metadata_json: null,
    technical_metadata_version: numberOrNull(asset.technicalMetadataVersion),
    has_audio: flagOrNull(technical.hasAudio),
    audio_silent: flagOrNull(technical.audioSilent),
    is_damaged: technical.isDamaged || width ? Number(technical.isDamaged === true) : null,
    is_cut: flagOrNull(technical.isCut),
  };
}

/** The extension in capitals, without its dot, as records name it. */
export function fileTypeOf(path: string): string {
  return extname(path).slice(1).toUpperCase();
}

export function technicalOf(row: AssetRow): TechnicalMetadata {
  return {
    captured: row.captured_at ?? '',
    captureDateSource: row.capture_date_source ?? '',
    creationDate: row.created_at ?? '',
    camera: row.camera_model ?? '',
    coordinates: coordinatesText(row.latitude, row.longitude),
    colorSpace: row.color_space ?? '',
    width: row.pixel_width,
    height: row.pixel_height,
    duration: row.duration_seconds,
    frameRate: row.frame_rate,
    codec: row.video_codec,
    hasAudio: row.has_audio === null ? null : row.has_audio !== 0,
    audioSilent: row.audio_silent === null ? null : row.audio_silent !== 0,
    ...(row.is_damaged && { isDamaged: true }),
    ...(row.is_cut && { isCut: true }),
  };
}

export function metadataParams(assetId: string, metadata: AssetMetadata = {}): MetadataRow {
  const {
    title,
    description,
    location,
    category,
    category2,
    aiGenerated,
    editorial,
    releases,
    price,
    shotSpeed,
    editorialPrefix,
    keywords: _inTheirOwnTable,
    ...extra
  } = metadata;
  return {
    asset_id: assetId,
    title: textOf(title),
    description: textOf(description),
    location: textOf(location),
    category: textOf(category),
    category_2: textOf(category2),
    ai_generated: aiGenerated || extra.aiDisclosure === 'AI generated' ? 1 : 0,
    editorial: editorial ? 1 : 0,
    releases: textOf(releases),
    price_usd: priceOrNull(price),
    shot_speed: textOf(shotSpeed),
    editorial_prefix: textOf(editorialPrefix),
    metadata_ready: isMetadataReady(metadata) ? 1 : 0,
    extra_json: JSON.stringify(extra),
    updated_at: new Date().toISOString(),
  };
}

/** An asset without a metadata row gets every default. */
export function metadataOf(row: MetadataRow | undefined, keywords: string[]): AssetMetadata {
  return {
    ...parseJsonRecord(row?.extra_json),
    title: row?.title ?? '',
    description: row?.description ?? '',
    location: row?.location ?? '',
    category: row?.category ?? '',
    category2: row?.category_2 ?? '',
    aiGenerated: Boolean(row?.ai_generated),
    editorial: Boolean(row?.editorial),
    releases: row?.releases ?? '',
    price: row?.price_usd ?? '',
    shotSpeed: row?.shot_speed ?? '',
    editorialPrefix: row?.editorial_prefix ?? '',
    keywords,
  };
}

function orientationOf(width: number, height: number): AssetColumns['orientation'] {
  if (width === height) return 'square';
  return width > height ? 'horizontal' : 'vertical';
}

function captureDateSourceOf({ technical, modified }: RecordedAsset): string | null {
  if (technical?.captured) return 'embedded';
  return modified ? 'modified_fallback' : null;
}

/** 0 and anything that is no number stand for "unknown". */
function numberOrNull(value: unknown): number | null {
  return Number(value) || null;
}

function flagOrNull(value: unknown): number | null {
  return typeof value === 'boolean' ? Number(value) : null;
}

/** 0 is a price; an empty text is none. */
function priceOrNull(value: unknown): number | null {
  const price = Number(value);
  return trimmedText(value) !== '' && Number.isFinite(price) ? price : null;
}
