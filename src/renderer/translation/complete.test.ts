/*
 * Checks the translation tables from two sides. The first test takes the texts collected from the
 * program, drops those matching `SAME`, and reports the place of each one that `isTranslated`
 * rejects. The second walks the tables in `all` and compares each translation with its key. Both
 * gather failures into a list and expect it empty, so one run shows them together.
 */
import { expect, test } from 'vitest';
import { accountStrings } from '../../shared/translation/account-texts.ts';
import type { TranslationTable } from '../../shared/translation/table.ts';
import { agencyMessages, amazingAerialMessages } from './agency-messages.ts';
import { attributeStrings } from './attribute-strings.ts';
import { textsOfProgram } from './marked-texts.fixture.ts';
import { translateAttribute, translateText } from './translate-text.ts';
import { tables } from './ui-strings.ts';

/** Names, formats and units that are the same in every language. A number with a comma or a point is not. */
const SAME =
  /^(?!.*\d[.,]\d)(?:[\d\s.,:;()×–\-+%/{}·~"“”]|JPE?G|PNG|TIFF?|MP4|MOV|CSV|ZIP|SFTP|FTPS?|MB\/s|Ferlane|SQLite|px|fps|MP)*$/;

test('every text that the program shows has a translation', () => {
  const missing = textsOfProgram().filter(({ text }) => !SAME.test(text) && !isTranslated(text));
  expect(missing.map(({ text, place }) => `${place} ${text}`)).toEqual([]);
});

/** A text with parts is tried with numbers and with names in them. */
function isTranslated(text: string): boolean {
  // Needed for words like Browser, which Dutch and German leave unchanged: comparing output alone
  // would call them untranslated.
  if (known.has(text)) return true;
  const samples = ['3', 'xyz', 'SVG'].map((part) => text.trim().replace(/\{\d\}/g, part));
  // One sample must change in all three languages; different samples cannot cover different
  // languages.
  return samples.some((sample) =>
    ['es', 'nl', 'de'].every((to) => translateText(sample, to) !== sample || translateAttribute(sample, to) !== sample),
  );
}

const all: [string, TranslationTable][] = [
  ...Object.entries({ ...tables, accountStrings, attributeStrings }),
  ['agencyMessages', agencyMessages],
  ['amazingAerialMessages', amazingAerialMessages],
];
/**
 * Keys may write a part as {1#}; dropping the # lets them equal program texts with {1}.
 */
const known = new Set(all.flatMap(([, table]) => Object.keys(table).map((text) => text.replaceAll('#}', '}'))));

test('translations keep the marks, numbers and parts of their texts; no text stands in two tables', () => {
  // The point of a closing Min. or Sek. belongs to the abbreviation, so it is removed before end
  // marks are compared.
  const end = (text: string) => /[.…:!?⌄→]?$/.exec(text.replace(/(Min|Sek)\.$/, ''))?.[0];
  // Sorting allows another word order, and {1t} counts as {1}; a repeated part still counts twice.
  const parts = (text: string) =>
    [...text.matchAll(/\{(\d|a)[#t]?\}/g)]
      .map(([, name]) => name)
      .sort()
      .join();
  const wrong = all.flatMap(([name, table]) =>
    Object.entries(table).flatMap(([text, translations]) =>
      translations
        .filter((translation) => {
          const isWhole = translation !== '' && !translation.includes('...');
          // Agency message translations need exactly one {a}, whatever their key holds.
          const hasParts = name.endsWith('Messages') ? parts(translation) === 'a' : parts(translation) === parts(text);
          return !(isWhole && hasParts && end(translation) === end(text));
        })
        .map((translation) => `${name}: ${text} → ${translation}`),
    ),
  );
  expect(wrong).toEqual([]);
  const texts = Object.values(tables).flatMap((table) => Object.keys(table));
  expect(texts.filter((text, place) => texts.indexOf(text) !== place)).toEqual([]);
});
