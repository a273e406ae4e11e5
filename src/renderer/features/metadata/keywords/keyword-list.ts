import { itemsOf, textOf } from '../../../../shared/rules/text.ts';

/** Agencies ask for so many; more or fewer are only remarked. */
export const ADVISED_KEYWORDS = { from: 7, to: 50 };
/** Agencies weigh the first ones most. */
export const PRIORITY_KEYWORDS = 10;

export function keywordsOf(asset: { metadata?: { keywords?: unknown } } | undefined): string[] {
  return itemsOf(asset?.metadata?.keywords).map(textOf);
}

/**
 * The list with the keywords of a text at its end, divided as they are when the file is read again. Null when they are
 * all blank or present in any letter case.
 */
export function withKeywords(keywords: readonly string[], text: string): string[] | null {
  const known = new Map(keywords.map((keyword) => [foldedKeyword(keyword), keyword]));
  const entered = text.split(/[,;]/).map((part) => part.trim());
  for (const term of entered) if (term && !known.has(foldedKeyword(term))) known.set(foldedKeyword(term), term);
  const added = [...known.values()].slice(new Set(keywords.map(foldedKeyword)).size);
  return added.length > 0 ? [...keywords, ...added] : null;
}

export function withoutKeyword(keywords: readonly string[], keyword: string): string[] {
  return keywords.filter((present) => present !== keyword);
}

export function foldedKeyword(keyword: string): string {
  return keyword.trim().toLocaleLowerCase();
}
