/*
 * Defines the Adobe Stock columns. Category takes the first source that is not empty: the first
 * category, its stored Adobe id, then the second pair alike.
 */
import { mappingsFor, normalize } from '../rules/shutterstock-categories.ts';
import { type CsvColumn, keywordsOf } from './csv.ts';

export const fields: readonly CsvColumn[] = [
  ['Filename', (asset) => asset.name],
  ['Title', (asset) => asset.metadata?.title],
  ['Keywords', (asset) => keywordsOf(asset, ', ')],
  [
    'Category',
    ({ metadata }) =>
      categoryNumber(metadata?.category) ||
      metadata?.adobeCategory1Id ||
      categoryNumber(metadata?.category2) ||
      metadata?.adobeCategory2Id,
  ],
  ['Releases', (asset) => asset.metadata?.releases],
];

/** The category that means nothing leaves the choice to the next source. */
function categoryNumber(category: unknown): string {
  const name = normalize(category);
  const known = name === 'Miscellaneous' ? undefined : mappingsFor().find(([own]) => own === name);
  // An unmapped name also ends as '', which is falsy, so the `||` chain moves on.
  return known?.[1] ?? '';
}
