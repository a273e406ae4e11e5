/*
 * Turns one row of a CSV into metadata for an asset. applyRecord copies what the asset has and
 * sends text, keywords, place, price and yes/no cells through one local write function. That
 * function applies the overwrite mode, so a field set without it would ignore the user's choice.
 */
import type { AssetMetadata } from '../../../shared/records/asset.ts';
import { textOf } from '../../../shared/rules/text.ts';
import { type CsvImportConfig, SEPARATORS } from './config.ts';

const TEXT_FIELDS = ['title', 'description', 'category', 'category2', 'camera', 'copyright', 'creator', 'releases'];
const CHOICES = ['editorial', 'illustration', 'aiGenerated'];
const YES = new Set(['1', 'true', 'yes', 'y', 'editorial']);
const DECIMAL = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?$/i;

export const parseBoolean = (value: unknown): boolean => YES.has(textOf(value).trim().toLowerCase());

/** The metadata with the cells of one row. Blank cells change nothing. */
export function applyRecord(
  existing: AssetMetadata | undefined,
  values: Readonly<Record<string, string>>,
  config: Pick<CsvImportConfig, 'columns' | 'overwrite'>,
): AssetMetadata {
  const metadata: AssetMetadata = { ...existing };
  const write = (field: string, value: unknown) => {
    // Under 'fill-empty' a title 'Dune' stays when the row says 'Beach'; under 'overwrite' it
    // becomes 'Beach'.
    if (hasValue(value) && !(config.overwrite === 'fill-empty' && hasValue(metadata[field]))) metadata[field] = value;
  };

  for (const field of TEXT_FIELDS) write(field, values[field]);
  write('keywords', splitKeywords(values.keywords, config));
  write('location', values.location || [values.city, values.region, values.country].filter(Boolean).join(', '));
  // The pattern is tested first because Number('') is 0 and Number('0x10') is 16. '1e999' passes
  // it, becomes Infinity and is dropped by isFinite.
  const price = DECIMAL.test(values.price ?? '') ? Number(values.price) : Number.NaN;
  if (Number.isFinite(price)) write('price', price);
  // Empty cells are skipped before parsing, as parseBoolean would turn them into a false that
  // counts as a value.
  for (const field of CHOICES) if (values[field]) write(field, parseBoolean(values[field]));
  return metadata;
}

/** No and 0 are values too. */
function hasValue(value: unknown): boolean {
  return Array.isArray(value) ? value.length > 0 : textOf(value).trim() !== '';
}

/** Of keywords that differ in capitals only, the last one is written at the place of the first. */
function splitKeywords(cell = '', { columns }: Pick<CsvImportConfig, 'columns'>): string[] {
  const separator = columns.find(({ field }) => field === 'keywords')?.separator ?? 'any';
  const keywords = cell.split(SEPARATORS[separator]).map((keyword) => keyword.trim());
  // 'Sea, sky, SEA' gives ['SEA', 'sky'], since a Map keeps a key's first position when its value
  // is replaced.
  return [...new Map(keywords.filter(Boolean).map((keyword) => [keyword.toLowerCase(), keyword])).values()];
}
