import type { AssetMetadata } from '../../../shared/records/asset.ts';
import type { InsightsRow } from '../../../shared/records/insights.ts';
import { textOf, trimmedText } from '../../../shared/rules/text.ts';
import { ui } from '../../../shared/ui.ts';
import type { MetadataPatch } from '../metadata/types.ts';

/** What the rows of one file can say of the fields that it has empty; null when it lacks nothing that they know. */
export function missingWords(metadata: AssetMetadata = {}, matched: readonly InsightsRow[]): MetadataPatch | null {
  const rows = matched.toSorted((one, other) => completeness(other) - completeness(one));
  const [best] = rows;
  const patch: MetadataPatch = {};
  for (const field of ['title', 'description', 'location'] as const) {
    if (!trimmedText(metadata[field])) patch[field] = firstText(rows, field);
  }
  if (!trimmedText(metadata.category)) patch.category = firstText(rows, 'category1');
  if (!trimmedText(metadata.category2)) patch.category2 = firstText(rows, 'category2');
  if (!hasKeywords(metadata.keywords)) patch.keywords = keywordsOf(best?.keywords);
  if (isUnset(metadata.editorial)) patch.editorial = anyYes(rows, 'is_editorial');
  if (isUnset(metadata.aiGenerated)) patch.aiGenerated = anyYes(rows, 'is_gen_tech');
  if (!trimmedText(metadata.releases)) patch.releases = releasesOf(rows);
  const known = Object.entries({ ...patch, ...priceOf(metadata, best) }).filter(([, value]) => !isEmpty(value));
  return known.length > 0 ? Object.fromEntries(known) : null;
}

function completeness(row: InsightsRow): number {
  const texts = [row.title, row.description, row.category1, row.location].filter((text) => trimmedText(text) !== '');
  const hasPrice = row.price_amount !== undefined && row.price_amount !== null;
  return texts.length + Number(keywordsOf(row.keywords).length > 0) + Number(hasPrice);
}

const firstText = (rows: readonly InsightsRow[], field: string) =>
  rows.map((row) => trimmedText(row[field])).find((text) => text !== '');

/** Older records have them as a text. */
const hasKeywords = (value: unknown) => (Array.isArray(value) ? value.length > 0 : trimmedText(value) !== '');

/** A list as JSON, or words between signs. */
function keywordsOf(value: unknown): string[] {
  const items = Array.isArray(value) ? value : (parsedList(textOf(value)) ?? textOf(value).split(/[,;|]/));
  return items.map(trimmedText).filter(Boolean);
}

function parsedList(text: string): unknown[] | null {
  try {
    const value: unknown = JSON.parse(text);
    return Array.isArray(value) ? value : null;
  } catch {
    return null;
  }
}

/** Yes as soon as one row says so; nothing when none says anything. */
function anyYes(rows: readonly InsightsRow[], flag: string): boolean | undefined {
  const values = rows.map((row) => row[flag]).filter((value) => value !== undefined && value !== null);
  return values.length > 0 ? values.some((value) => Boolean(Number(value))) : undefined;
}

function releasesOf(rows: readonly InsightsRow[]): string | undefined {
  const [model, property] = [anyYes(rows, 'has_model_release'), anyYes(rows, 'has_property_release')];
  if (model === undefined && property === undefined) return undefined;
  if (model && property) return ui('Model and property release attached');
  if (model) return ui('Model release attached');
  return property ? ui('Property release attached') : ui('No releases required');
}

/** The currency belongs to the price: one typed by hand has none and is in dollars. */
function priceOf({ price }: AssetMetadata, row: InsightsRow | undefined): MetadataPatch {
  const amount = isUnset(row?.price_amount) ? Number.NaN : Number(row?.price_amount);
  if (!isUnset(price) || !Number.isFinite(amount)) return {};
  return { price: amount, priceCurrency: trimmedText(row?.price_currency) };
}

const isUnset = (value: unknown) => value === undefined || value === null || value === '';
const isEmpty = (value: unknown) => isUnset(value) || (Array.isArray(value) && value.length === 0);
