import type { AssetMetadata, AssetRecord, GettyKeywordMapping } from '../../../shared/records/asset.ts';
import { sameValue } from '../../../shared/rules/field-values.ts';
import { itemsOf, textOf, trimmedText } from '../../../shared/rules/text.ts';
import { ui } from '../../../shared/ui.ts';
import { addEditorialPrefixOnce, editorialPrefix, stripEditorialPrefix } from './form/editorial-prefix.ts';
import type { MetadataPatch } from './types.ts';

/** The page's clipboard: values by metadata field, in the order in which they were copied. */
export interface CopiedMetadata {
  fields: ReadonlyMap<string, unknown>;
  /** Where the copied Getty keywords came from: a check asks for it. */
  gettyKeywordMappings: readonly GettyKeywordMapping[];
  sourceName: string;
  /** "location", "delivery details": as it stands in buttons, toasts and questions. */
  label: string;
}

export const DELIVERY_DETAILS = ['location', 'category', 'category2', 'price', 'releases', 'shotSpeed'];

/** All that describes a photo, and may describe the next one too. */
const WORDS = ['title', 'description', 'keywords', 'location', 'category', 'category2'];

const LABELS: Readonly<Record<string, string>> = {
  title: ui('Title'),
  description: ui('Description'),
  keywords: ui('keywords'),
  location: ui('location'),
  category: ui('Category 1'),
  category2: ui('Category 2'),
  price: ui('price'),
  releases: ui('releases'),
  shotSpeed: ui('shot speed'),
  copyright: ui('Copyright'),
  creator: ui('Created by'),
};

export function labelFor(fields: readonly string[]): string {
  const [field, ...others] = fields;
  return field && others.length === 0 ? (LABELS[field] ?? field) : ui('copied values');
}

/** Keywords stand for themselves and for the Getty keywords, a title for itself without its editorial caption. */
export function copiedValue({ metadata }: AssetRecord, field: string): unknown {
  if (field === 'title') return plainTitle(metadata);
  if (field !== 'keywords') return metadata?.[field] ?? '';
  return { keywords: [...itemsOf(metadata?.keywords)], gettyKeywords: [...itemsOf(metadata?.gettyKeywords)] };
}

/** As another program would want to paste it: an editorial title keeps its caption. */
export function clipboardText(source: AssetRecord, fields: readonly string[]): string {
  return fields
    .map((field) => (field === 'keywords' ? keywordLines(source) : plainText(source.metadata?.[field])))
    .filter(Boolean)
    .join(', ');
}

/** What the asset does not have is not copied: pasting must not erase it elsewhere. */
export function wordFields(source: AssetRecord): string[] {
  return WORDS.filter((field) => hasText(copiedValue(source, field)));
}

export function differs(asset: AssetRecord, { fields }: CopiedMetadata): boolean {
  return [...fields].some(([field, value]) => !sameValue(copiedValue(asset, field), value));
}

/** Pasting would replace something that the asset holds. */
export function overwrites(asset: AssetRecord, { fields }: CopiedMetadata): boolean {
  return [...fields].some(([field, value]) => {
    const present = copiedValue(asset, field);
    return !sameValue(present, value) && hasText(present);
  });
}

export function pastePatch(asset: AssetRecord, { fields, gettyKeywordMappings }: CopiedMetadata): MetadataPatch {
  const patch: Record<string, unknown> = {};
  for (const [field, value] of fields) {
    if (field === 'keywords') Object.assign(patch, structuredClone(value), { gettyKeywordMappings });
    else patch[field] = value;
  }
  const changesTitle = fields.has('title') || (fields.has('location') && asset.metadata?.editorial);
  return changesTitle ? { ...patch, ...retitled(asset, patch) } : patch;
}

/** An editorial title names the day and the place of its own asset. */
function retitled(asset: AssetRecord, { title = plainTitle(asset.metadata), location }: MetadataPatch): MetadataPatch {
  const { editorial, location: present } = asset.metadata ?? {};
  const prefix = editorial ? editorialPrefix(asset, location ?? present) : '';
  return { title: addEditorialPrefixOnce(title, prefix), editorialPrefix: prefix };
}

function plainTitle({ title, editorialPrefix: recorded }: AssetMetadata = {}): string {
  return stripEditorialPrefix(textOf(title), textOf(recorded));
}

function keywordLines({ metadata }: AssetRecord): string {
  const [keywords, gettyKeywords] = [itemsOf(metadata?.keywords), itemsOf(metadata?.gettyKeywords)];
  const lines = [
    keywords.length > 0 && `Keywords: ${keywords.join(', ')}`,
    gettyKeywords.length > 0 && `Getty keywords: ${gettyKeywords.join(', ')}`,
  ];
  return lines.filter(Boolean).join('\n');
}

function plainText(value: unknown): string {
  return Array.isArray(value) ? value.filter(Boolean).join(', ') : trimmedText(value);
}

function hasText(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return trimmedText(value) !== '';
  return Object.values(value).some((part) => (Array.isArray(part) ? part.length > 0 : hasText(part)));
}
