import type { InsightsRow, InsightsStatus } from '../../../shared/records/insights.ts';
import { normalize } from '../../../shared/rules/shutterstock-categories.ts';
import { itemsOf, textOf, trimmedText } from '../../../shared/rules/text.ts';
import { isRecord } from '../../../shared/values.ts';

type Columns = Record<string, unknown>;
type Supplement = Pick<
  InsightsRow,
  'description' | 'category1' | 'category2' | 'location' | 'insightsOnlineAt' | 'insightsUploadAt'
>;

/** Adobe Stock's numbers, which the companion app keeps in place of names. */
const CATEGORIES: Readonly<Record<string, string>> = {
  1: 'Animals/Wildlife',
  2: 'Buildings/Landmarks',
  3: 'Business/Finance',
  5: 'Nature',
  7: 'Food and Drink',
  10: 'Industrial',
  12: 'Education',
  13: 'People',
  15: 'Religion',
  18: 'Sports/Recreation',
  19: 'Technology',
  20: 'Transportation',
  21: 'Holidays',
};

const STATUSES: Readonly<Record<string, InsightsStatus>> = {
  not_submitted: 'Uploaded',
  ready_to_submit: 'Uploaded',
  not_ready: 'Uploaded',
  pending: 'In review',
  in_review: 'In review',
  online: 'Online',
  approved: 'Online',
  accepted: 'Online',
  rejected: 'Rejected',
  needs_edits: 'To correct',
  needs_action: 'To correct',
  correction_needed: 'To correct',
  to_revise: 'To correct',
  gone: 'Gone',
};

/** What every companion database says of a published file. */
export const FILE_COLUMNS = [
  'agency_id',
  'original_filename',
  'asset_type',
  'title',
  'keywords',
  'width_px',
  'height_px',
  'duration_seconds',
  'fps',
  'file_size_bytes',
  'is_editorial',
  'has_model_release',
  'has_property_release',
  'is_gen_tech',
  'price_amount',
  'price_currency',
];
export const ONLINE_COLUMNS = ['online_at', 'online_date', 'published_at', 'published_date', 'date_online'];
export const UPLOAD_COLUMNS = [
  'uploaded_at',
  'uploaded_date',
  'upload_date',
  'upload_timestamp',
  'date_uploaded',
  'submitted_at',
  'submitted_date',
  'date_submitted',
];
/** In the agency's own record the same names also stand in the other spelling, which comes first. */
const inBothSpellings = (columns: string[]) =>
  columns.flatMap((name) => [name.replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase()), name]);
const ONLINE_KEYS = inBothSpellings(ONLINE_COLUMNS);
const UPLOAD_KEYS = inBothSpellings(UPLOAD_COLUMNS);

/** Other texts, "5" for example, would be read as some date too. */
const ISO_DATE = /^\d{4}-\d\d/;

/** The delivery status of a submission; none for a state that is not known. */
export function mapSubmissionStatus(value: unknown): InsightsStatus | null {
  const state = trimmedText(value).toLowerCase();
  return (Object.hasOwn(STATUSES, state) && STATUSES[state]) || null;
}

/** A published file as a row for matching: its columns, completed from the agency's own record in `raw_json`. */
export function publishedRow({ raw_json, ...columns }: Columns): InsightsRow {
  return {
    ...(columns as InsightsRow),
    ...extractInsightsSupplementalFields({ raw_json, ...columns }),
    title: trimmedText(columns.title),
    insightsStatus: 'Online',
  };
}

export function extractInsightsSupplementalFields({ raw_json, ...row }: Columns): Supplement {
  const raw = parsedRecord(raw_json);
  const labels = itemsOf(raw.categories).map(insightsCategoryLabel).filter(Boolean);
  const descriptions = [raw.description, raw.caption, raw.localizedCaption, raw.seoCaption, row.description];
  return {
    description: descriptions.map(wordsOf).find(Boolean) ?? '',
    category1: insightsCategoryLabel(row.category1) || labels[0] || insightsCategoryLabel(raw.category),
    category2: insightsCategoryLabel(row.category2) || (labels[1] ?? ''),
    location: rawLocation(raw) || wordsOf(row.location),
    insightsOnlineAt: firstDate(row, ONLINE_COLUMNS, raw, ONLINE_KEYS),
    insightsUploadAt: firstDate(row, UPLOAD_COLUMNS, raw, UPLOAD_KEYS),
  };
}

/** The name of a category given as a text, as a number of Adobe Stock, or as a record with either. */
export function insightsCategoryLabel(value: unknown): string {
  const record = isRecord(value) ? value : null;
  const name =
    record &&
    [record.name, record.label, record.title]
      .map(textOf)
      .find((text) => text !== '')
      ?.trim();
  if (name) return normalize(name);
  const id = trimmedText(record ? (record.id ?? record.category_id) : value);
  if (/^\d+$/.test(id)) return normalize(CATEGORIES[id]);
  return normalize(wordsOf(value));
}

function rawLocation(raw: Columns): string {
  const { location } = raw;
  const named = wordsOf(location) || wordsOf(raw.locationName);
  if (named || !isRecord(location)) return named;
  const parts = ['name', 'city', 'region', 'state', 'province', 'country'].map((part) => wordsOf(location[part]));
  return [...new Set(parts.filter(Boolean))].join(', ');
}

function firstDate(row: Columns, columns: string[], raw: Columns, keys: string[]): string {
  const records = [raw, raw.agency, raw.delivery, raw.upload].filter(isRecord);
  const candidates = [...columns.map((name) => row[name]), ...keys.flatMap((key) => records.map((r) => r[key]))];
  for (const candidate of candidates) {
    const isDate = typeof candidate === 'number' || (typeof candidate === 'string' && ISO_DATE.test(candidate.trim()));
    const moment = isDate ? new Date(candidate) : null;
    if (moment && !Number.isNaN(moment.getTime())) return moment.toISOString();
  }
  return '';
}

function parsedRecord(text: unknown): Columns {
  try {
    const value: unknown = JSON.parse(String(text));
    return isRecord(value) ? value : {};
  } catch {
    return {};
  }
}

/** Only what is a text counts as one. */
const wordsOf = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');
