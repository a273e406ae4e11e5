/*
 * Checks the category lists for stills and videos, and the normalising of stored names.
 */
import { expect, test } from 'vitest';
import { categoriesFor, normalize } from './shutterstock-categories.ts';

test('videos are offered fewer categories', () => {
  expect(categoriesFor()).toHaveLength(26);
  // Seven of the 26 rows are marked image-only.
  expect(categoriesFor(true)).toHaveLength(19);
  expect(categoriesFor(true)).not.toContain('Vintage');
});

test.each([
  [' Art ', 'Arts'],
  ['Food and Drink', 'Food and drink'],
  ['art', 'art'],
  [undefined, ''],
])('%s is stored as "%s"', (value, name) => {
  expect(normalize(value)).toBe(name);
});
