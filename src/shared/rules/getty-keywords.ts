/**
 * Getty Images / iStock takes only terms of its own vocabulary. An asset holds them beside its ordinary keywords, with
 * a record of where each came from. Nothing here changes its arguments.
 */
import type { AssetMetadata, GettyKeywordMapping } from '../records/asset.ts';
import { ui } from '../ui.ts';
import { itemsOf, textOf, trimmedText } from './text.ts';

export const GETTY_KEYWORD_LIMIT = 50;

export interface GettyDictionary {
  version: string;
  /** Asked for normalized terms. */
  terms: { has(term: string): boolean };
}

export interface GettyApproval {
  /** The term that the keywords were mapped from; empty for those picked or typed directly. */
  source?: string;
  origin?: string;
  confidence?: string;
  dictionaryVersion?: string;
  /** Gives way to whatever the user has decided. */
  automatic?: boolean;
}

/** Two terms are the same keyword when these are equal. */
export function normalize(term: unknown): string {
  return String(term || '')
    .normalize('NFKC')
    .trim()
    .toLowerCase();
}

/** Tells whether title and description are still those for which a keyword was approved. */
export function contextKey({ title, description }: AssetMetadata): string {
  return JSON.stringify([trimmedText(title), trimmedText(description)]);
}

export function pairKey(source: unknown, keyword: unknown): string {
  return JSON.stringify([normalize(source), normalize(keyword)]);
}

/** Each keyword once: at its first place, in its last spelling. */
export function unique(words: unknown): string[] {
  const byKey = new Map(itemsOf(words).map((word) => [normalize(word), trimmedText(word)]));
  byKey.delete('');
  return [...byKey.values()];
}

export function rejected(metadata: AssetMetadata, source: unknown, keyword: unknown): boolean {
  return (
    itemsOf(metadata.gettyKeywordRejections).includes(pairKey(source, keyword)) ||
    includesKeyword(metadata.gettyKeywordExclusions, keyword)
  );
}

/** Gives every approved keyword its row, and marks those that the dictionary lacks. */
export function reconcile(metadata: AssetMetadata, dictionary?: GettyDictionary): AssetMetadata {
  const gettyKeywords = unique(metadata.gettyKeywords);
  const rows = mappingsOf(metadata);
  const named = new Set(rows.map(({ keyword }) => normalize(keyword)));
  const missingRows = gettyKeywords.filter((keyword) => !named.has(normalize(keyword)));
  return {
    ...metadata,
    gettyKeywords,
    gettyKeywordMappings: [...rows, ...missingRows.map((keyword) => ({ source: '', keyword, origin: 'manual' }))].map(
      (row) => reviewed(row, dictionary),
    ),
    ...(dictionary && { gettyDictionaryVersion: dictionary.version }),
  };
}

function reviewed(row: GettyKeywordMapping, dictionary: GettyDictionary | undefined): GettyKeywordMapping {
  const isMissing = !!dictionary && row.origin !== 'custom' && !dictionary.terms.has(normalize(row.keyword));
  return {
    ...row,
    needsReview: isMissing,
    reviewReason: isMissing ? ui('Missing from the current Getty dictionary') : '',
    ...(dictionary && !isMissing && { dictionaryVersion: dictionary.version }),
  };
}

/** Fails at the limit, unless the approval is automatic. */
export function approve(
  metadata: AssetMetadata,
  words: readonly string[],
  approval: GettyApproval = {},
): AssetMetadata {
  const { source = '', origin = 'manual', confidence = 'review', dictionaryVersion, automatic = false } = approval;
  const result: AssetMetadata = { ...metadata };
  const keywords = unique(metadata.gettyKeywords);
  const rows = mappingsOf(metadata);

  for (const keyword of unique(words)) {
    const pair = pairKey(source, keyword);
    const place = rows.findIndex((row) => pairKey(row.source, row.keyword) === pair);
    const isDecided = rejected(result, source, keyword) || (place >= 0 && rows[place]?.origin !== 'automatic');
    if (automatic && isDecided) continue;

    if (!includesKeyword(keywords, keyword)) {
      if (keywords.length >= GETTY_KEYWORD_LIMIT) {
        if (automatic) continue;
        throw new Error(ui('Getty allows 50 keywords. Remove a keyword before adding another.'));
      }
      keywords.push(keyword);
    }
    rows.splice(place < 0 ? rows.length : place, 1, {
      source,
      keyword,
      origin,
      confidence,
      contextKey: contextKey(metadata),
      ...(dictionaryVersion !== undefined && { dictionaryVersion }),
      needsReview: false,
      reviewReason: '',
    });
    if (!automatic) Object.assign(result, withoutRefusal(result, keyword, pair));
  }
  return {
    ...result,
    gettyKeywords: keywords,
    gettyKeywordMappings: rows,
    ...(dictionaryVersion !== undefined && { gettyDictionaryVersion: dictionaryVersion }),
  };
}

/** What the user approves is refused no longer. */
function withoutRefusal(metadata: AssetMetadata, keyword: string, pair: string): AssetMetadata {
  const { gettyKeywordExclusions, gettyKeywordRejections } = metadata;
  return {
    gettyKeywordExclusions: texts(gettyKeywordExclusions).filter((word) => normalize(word) !== normalize(keyword)),
    gettyKeywordRejections: texts(gettyKeywordRejections).filter((rejection) => rejection !== pair),
  };
}

/** What stands against an upload; empty when nothing does. Only a dictionary can find keywords that need a review. */
export function issues(metadata: AssetMetadata, dictionary?: GettyDictionary): string[] {
  const keywords = unique(metadata.gettyKeywords);
  const surplus = keywords.length - GETTY_KEYWORD_LIMIT;
  const toReview = mappingsOf(reconcile(metadata, dictionary))
    .filter((row) => row.needsReview && includesKeyword(keywords, row.keyword))
    .map((row) => row.keyword);
  return [
    ...(keywords.length === 0 ? [ui('Approve at least one Getty keyword.')] : []),
    ...(surplus > 0
      ? [ui`Getty has ${keywords.length} keywords; remove ${surplus} to reach the limit of ${GETTY_KEYWORD_LIMIT}.`]
      : []),
    ...(toReview.length > 0 ? [ui`Review Getty keywords: ${unique(toReview).join(', ')}.`] : []),
  ];
}

/** The keyword column of Getty's metadata CSV. Fails with what stands against the upload. */
export function exportKeywords(metadata: AssetMetadata): string {
  const problems = issues(metadata);
  if (problems.length > 0) throw new Error(problems.join(' '));
  return unique(metadata.gettyKeywords).join(',');
}

export function mappingsOf({ gettyKeywordMappings }: AssetMetadata): GettyKeywordMapping[] {
  return itemsOf(gettyKeywordMappings).filter((row): row is GettyKeywordMapping => !!row && typeof row === 'object');
}

function includesKeyword(words: unknown, keyword: unknown): boolean {
  const key = normalize(keyword);
  return itemsOf(words).some((word) => normalize(word) === key);
}

function texts(list: unknown): string[] {
  return itemsOf(list).map(textOf);
}
