import { itemsOf, textOf } from '../../../../shared/rules/text.ts';

/** Agencies ask for so many; more or fewer are only remarked. */
export const ADVISED_KEYWORDS = { from: 7, to: 50 };
/** Agencies weigh the first ones most. */
export const PRIORITY_KEYWORDS = 10;

export function keywordsOf(asset: { metadata?: { keywords?: unknown } } | undefined): string[] {
  return itemsOf(asset?.metadata?.keywords).map(textOf);
}

/** The list with the keyword at its end; null when it is blank or present in any letter case. */
export function withKeyword(keywords: readonly string[], keyword: string): string[] | null {
  const term = keyword.trim();
  const folded = foldedKeyword(term);
  if (!term || keywords.some((present) => foldedKeyword(present) === folded)) return null;
  return [...keywords, term];
}

export function withoutKeyword(keywords: readonly string[], keyword: string): string[] {
  return keywords.filter((present) => present !== keyword);
}

export function foldedKeyword(keyword: string): string {
  return keyword.trim().toLocaleLowerCase();
}
