/*
 * Builds composed texts with the program's own message functions, so that a new wording there is
 * tested without a copy here. The export messages are made for each CSV agency and scope, the
 * Getty issues for an empty and a crowded file. Each text then goes through `translateText`, and
 * fails if it comes back unchanged or still holds an English word.
 */
import { expect, test } from 'vitest';
import { agencies } from '../../shared/agencies/index.ts';
import { agencyCsvs, csvAgencies } from '../../shared/exports/agency-csvs.ts';
import { issues as gettyKeywordIssues } from '../../shared/rules/getty-keywords.ts';
import { emptyMessage, savedMessage, scopes } from '../features/file-actions/export-messages.ts';
import { translateText } from './translate-text.ts';

type Scope = keyof typeof scopes;

const asset = (name: string, metadata = {}) => ({ name, path: `/p/${name}`, isVideo: name.endsWith('.mov'), metadata });
const ASSETS = [
  asset('pier.jpg', { title: 'Kai', description: 'x'.repeat(300), keywords: ['kai'] }),
  asset('pier.mov', { title: 'Kai' }),
  asset('pier.txt'),
  asset('kai.xyz'),
];

/**
 * Three texts per agency and scope: the empty message, then the saved one zipped and unzipped.
 */
const exports = csvAgencies.flatMap((agency) =>
  (Object.keys(scopes) as Scope[]).flatMap((scope) => [
    emptyMessage(agency, scope),
    ...[true, false].map((zipped) => {
      const { taken } = agencyCsvs(agency, ASSETS);
      return savedMessage({ agency, scope, zipped, inScope: ASSETS.length, taken }).text;
    }),
  ]),
);

/**
 * `keyword(52)` gives q0 to q51, so the mapping for q1 refers to a keyword in the list.
 */
const keyword = (count: number) => Array.from({ length: count }, (_, place) => `q${place}`);
const mappings = [{ source: 'q1', keyword: 'q1', needsReview: true }] as never;
const gettyKeywords = [
  gettyKeywordIssues({}),
  gettyKeywordIssues({ gettyKeywords: keyword(52), gettyKeywordMappings: mappings }),
].map((issues) => issues.join(' '));

/** What English has, and none of the others. */
const ENGLISH =
  /\b(the|with|for|all|saved|files?|videos? had|assets?|this|there|are|at least|remove|review|has|exceeds?)\b/i;
/**
 * A name may hold a word that ENGLISH looks for, so names are cut out before that check.
 */
const NAMES = new RegExp([...agencies.map(({ name }) => name), 'Ferlane'].join('|'), 'g');

test.each(['es', 'nl', 'de'])('texts of several sentences are whole in %s', (language) => {
  const english = [...exports, ...gettyKeywords].filter((text) => {
    const translated = translateText(text, language);
    return translated === text || ENGLISH.test(translated.replace(NAMES, ''));
  });
  // Comparing lists instead of a count makes a failure print each text beside its translation.
  expect(english.map((text) => `${text} → ${translateText(text, language)}`)).toEqual([]);
});
