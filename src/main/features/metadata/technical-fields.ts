import type { TechnicalMetadata } from '../../../shared/records/asset.ts';
import { coordinatesText } from '../../../shared/records/coordinates.ts';
import type { TagRecord } from '../../integrations/media-tools/exiftool-records.ts';
import { cameraName } from './camera.ts';

/** What the fields below are made of, for a reader that must be told. */
export const TECHNICAL_TAGS = [
  'DateTimeOriginal',
  'DateCreated',
  'CreateDate',
  'DateTimeDigitized',
  'OffsetTimeOriginal',
  'Make',
  'Model',
  'UniqueCameraModel',
  'HostComputer',
  'GPSLatitude',
  'GPSLatitudeRef',
  'GPSLongitude',
  'GPSLongitudeRef',
  'ProfileDescription',
  'ColorSpace',
] as const;

/** Capture date, camera, position and colour space from one tag record; all empty for anything else. */
export function normalizeTechnicalMetadata(
  record: unknown,
): Required<Pick<TechnicalMetadata, 'captured' | 'camera' | 'coordinates' | 'colorSpace'>> {
  const tags: TagRecord = typeof record === 'object' && record !== null ? { ...record } : {};
  return {
    captured: captureDate(tags),
    camera: cameraName(firstText(tags, 'Make'), firstText(tags, 'Model', 'UniqueCameraModel', 'HostComputer')),
    coordinates: coordinatesText(
      degrees(tags.latitude ?? tags.GPSLatitude, tags.GPSLatitudeRef),
      degrees(tags.longitude ?? tags.GPSLongitude, tags.GPSLongitudeRef),
    ),
    colorSpace: firstText(tags, 'ProfileDescription') || colorSpaceName(tags.ColorSpace),
  };
}

function firstText(tags: TagRecord, ...names: string[]): string {
  return names.map((name) => text(tags[name])).find(Boolean) ?? '';
}

function text(value: unknown): string {
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? '' : value.toISOString();
  return typeof value === 'string' ? value.trim() : '';
}

function captureDate(tags: TagRecord): string {
  const found = ['DateTimeOriginal', 'DateCreated', 'CreateDate', 'DateTimeDigitized'].map((tag) => text(tags[tag]));
  // Cameras whose clock was never set write zeros or blanks, old PostScript programs any text.
  const date = (found.find((candidate) => /^[1-9]\d{3}/.test(candidate)) ?? '')
    .replace(/^(\d{4})(\d{2})(\d{2})$/, '$1-$2-$3')
    .replace(/^(\d{4}):(\d{2}):(\d{2})/, '$1-$2-$3')
    .replace('T', ' ');
  const offset = firstText(tags, 'OffsetTimeOriginal');
  return date && offset && !/(?:z|[+-]\d{2}:?\d{2})$/i.test(date) ? `${date} UTC${offset}` : date;
}

function degrees(value: unknown, reference: unknown): number | null {
  const number = Array.isArray(value) ? fromParts(value) : plainNumber(value);
  return number !== null && /^[sw]$/i.test(text(reference)) ? -Math.abs(number) : number;
}

function fromParts([whole, minutes, seconds = 0]: unknown[]): number | null {
  const parts = [whole, minutes, seconds].map(Number);
  const [degree = Number.NaN, minute = Number.NaN, second = Number.NaN] = parts;
  const sum = degree + minute / 60 + second / 3600;
  return Number.isFinite(sum) ? sum : null;
}

function plainNumber(value: unknown): number | null {
  if (typeof value === 'number') return value;
  return typeof value === 'string' && /^\s*[+-]?\d+(?:\.\d+)?\s*$/.test(value) ? Number(value) : null;
}

function colorSpaceName(value: unknown): string {
  if (value === 1 || value === '1' || value === 'sRGB') return 'sRGB';
  return value === 2 || value === '2' || value === 'Adobe RGB' ? 'Adobe RGB' : '';
}
