import { describe, expect, it } from 'vitest';
import type { AssetMetadata } from '../records/asset.ts';
import { approve, exportKeywords, issues, normalize, pairKey, reconcile, rejected, unique } from './getty-keywords.ts';

const fifty = Array.from({ length: 50 }, (_, index) => `word ${index}`);
const dictionary = { version: 'v2', terms: new Set(['dog']) };

it('takes spellings of one keyword as one, at its first place and in its last form', () => {
  expect(normalize(' ＤＯＧ ')).toBe('dog');
  expect(unique(['Dog', ' cat ', 'dog', ' '])).toEqual(['dog', 'cat']);
});

describe('the limit of 50', () => {
  const full: AssetMetadata = { gettyKeywords: [...fifty.slice(1), 'Dog'] };

  it('refuses a further keyword, but not one that is approved already', () => {
    expect(() => approve(full, ['cat'])).toThrow('Getty allows 50 keywords. Remove a keyword before adding another.');
    const again = approve(full, ['dog']);
    expect(again.gettyKeywords?.at(-1)).toBe('Dog');
    expect(again.gettyKeywordMappings).toMatchObject([{ source: '', keyword: 'dog', origin: 'manual' }]);
  });

  it('lets an automatic approval pass without adding', () => {
    expect(approve(full, ['cat'], { automatic: true }).gettyKeywords).toEqual(full.gettyKeywords);
  });
});

it('approves nothing automatically that the user has decided otherwise', () => {
  const metadata: AssetMetadata = {
    gettyKeywords: ['sand'],
    gettyKeywordMappings: [{ source: 'Beach', keyword: 'Sand', origin: 'manual' }],
    gettyKeywordExclusions: ['sea'],
    gettyKeywordRejections: [pairKey('beach ', 'SHORE')],
  };
  const words = ['sand', 'sea', 'shore', 'dune'];
  const result = approve(metadata, words, { source: 'beach', origin: 'automatic', automatic: true });
  expect(result.gettyKeywords).toEqual(['sand', 'dune']);
  expect(result.gettyKeywordMappings?.map(({ origin }) => origin)).toEqual(['manual', 'automatic']);
  expect(rejected(metadata, 'water', 'shore')).toBe(false);

  const byHand = approve(metadata, ['Sea', 'shore'], { source: 'beach', dictionaryVersion: 'v2' });
  expect(byHand).toMatchObject({
    gettyKeywords: ['sand', 'Sea', 'shore'],
    gettyKeywordExclusions: [],
    gettyKeywordRejections: [],
    gettyDictionaryVersion: 'v2',
  });
});

it('marks approved keywords that the dictionary lacks, unless the user typed them as their own', () => {
  const metadata: AssetMetadata = {
    gettyKeywords: ['Dog', 'wolf', 'my cat'],
    gettyKeywordMappings: [
      { source: '', keyword: 'my cat', origin: 'custom' },
      { source: '', keyword: 'removed', origin: 'manual', dictionaryVersion: 'v1' },
    ],
  };
  expect(issues(metadata, dictionary)).toEqual(['Review Getty keywords: wolf.']);
  const checked = reconcile(metadata, dictionary);
  expect(checked.gettyKeywordMappings?.map((row) => [row.keyword, row.needsReview, row.dictionaryVersion])).toEqual([
    ['my cat', false, 'v2'],
    ['removed', true, 'v1'],
    ['Dog', false, 'v2'],
    ['wolf', true, undefined],
  ]);
  expect(reconcile(checked).gettyKeywordMappings?.some((row) => row.needsReview)).toBe(false);
  expect(exportKeywords(checked)).toBe('Dog,wolf,my cat');
});

it.each([
  [[], 'Approve at least one Getty keyword.'],
  [[...fifty, 'one more'], 'Getty has 51 keywords; remove 1 to reach the limit of 50.'],
])('exports nothing that stands against an upload', (gettyKeywords, message) => {
  expect(() => exportKeywords({ gettyKeywords })).toThrow(message);
});
