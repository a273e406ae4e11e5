/*
 * Checks the lookup of translated texts and the reading of the stored interface language, both of
 * which fall back to English instead of failing.
 */
import { expect, test } from 'vitest';
import { currentLanguage, translate } from './translate.ts';

test('Menus and dialogs are translated, and unknown texts and languages stay English', () => {
  expect(translate('Quit Ferlane?', 'es')).toBe('¿Salir de Ferlane?');
  expect(translate('Error:', 'es')).toBe('Error:');
  // The table holds this text with {1#} and {2#} in place of the numbers, so a rule has to match
  // it and carry 9 and 8 over into the German sentence.
  const newer =
    'This database was created by a newer version of Ferlane (schema version 9; this version supports up to 8). Update Ferlane to open it. The database has not been changed.';
  expect(translate(newer, 'de')).toContain('Schemaversion 9; diese Version kennt sie bis 8');
  expect(translate('Quit Ferlane?', 'fr')).toBe('Quit Ferlane?');
  expect(translate('Something else', 'de')).toBe('Something else');
});

test('The interface language is the stored one, and English whenever it cannot be read', () => {
  const stored = (value: unknown) => () => ({ getPreference: () => value });
  // A language without translations comes back as stored; it is translate that then gives the
  // English text.
  expect(currentLanguage(stored('fr'))).toBe('fr');
  expect(currentLanguage(stored(''))).toBe('en');
  expect(currentLanguage(stored(null))).toBe('en');
  expect(currentLanguage(() => null)).toBe('en');
  expect(currentLanguage()).toBe('en');
  const broken = () => {
    throw new Error('The database is closed.');
  };
  expect(currentLanguage(broken)).toBe('en');
});
