/*
 * Checks how account texts are looked up, when they stay in English, and that the merged table is
 * tidy.
 */
import { expect, test } from 'vitest';
import { accountStrings, translateAccountText } from './account-texts.ts';

// "constructor" and "toString" are inherited by plain objects, so an unguarded property lookup
// would find them.
test.each([
  ['Later', 'es', 'Más tarde'],
  ['Later', 'nl', 'Later'],
  ['Later', 'fr', 'Later'],
  ['Later', 'ES', 'Later'],
  ['later', 'es', 'later'],
  ['Later ', 'es', 'Later '],
  ['Expires Mar 5, 2025', 'de', 'Verfallen am Mar 5, 2025'],
  ['Expires ', 'de', 'Expires '],
  ['Expires Mar 5, 2025', 'en', 'Expires Mar 5, 2025'],
  ['constructor', 'es', 'constructor'],
  ['Later', 'toString', 'Later'],
])('The account text "%s" in "%s" reads "%s"', (text, language, expected) => {
  expect(translateAccountText(text, language)).toBe(expected);
});

test('No translation is empty or has blanks at its ends', () => {
  // An empty text is compared with "missing" and therefore fails.
  for (const [text, entry] of Object.entries(accountStrings))
    for (const translation of [text, ...entry]) expect(translation.trim()).toBe(translation || 'missing');
});
