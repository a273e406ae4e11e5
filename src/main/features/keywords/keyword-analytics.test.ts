import { join } from 'node:path';
import { expect, it, test } from 'vitest';
import { openKeywordAnalytics } from './keyword-analytics.ts';
import { temporaryFolder, writeAnalytics, writeKeywordTable } from './keyword-data.fixture.ts';

const open = (...rows: Parameters<typeof writeAnalytics>[1]) =>
  openKeywordAnalytics(writeAnalytics(join(temporaryFolder(), 'analytics.sqlite'), rows));

const placed = (keyword: string, placement: number): Parameters<typeof writeAnalytics>[1][number] => [
  keyword,
  '10-100',
  placement,
  0,
];

it('tells where a placement stands among all of them', () => {
  const percentiles = (...placements: number[]) => {
    const words = placements.map((_, index) => `word ${index}`);
    const found = open(...placements.map((placement, index) => placed(`word ${index}`, placement))).lookup(words);
    return words.map((word) => found[word]?.positionPercentile);
  };
  expect(percentiles(7)).toEqual([0.5]);
  expect(percentiles(7, 7)).toEqual([0.5, 0.5]);
  expect(percentiles(3, 1, 2)).toEqual([1, 0, 0.5]);
});

it('looks keywords up in any spelling, and leaves out what it does not know', () => {
  const { lookup } = open(placed('Cat', 1), placed('dog', 2));
  expect(Object.keys(lookup(['Cat', 'cat ', '', 'toString']))).toEqual(['cat']);
  expect(lookup('cat')).toEqual({});
});

it('completes with stored spellings, the best placed first', () => {
  const many = Array.from({ length: 30 }, (_, index) =>
    placed(`car ${String.fromCharCode(97 + index / 2)}${index}`, 9),
  );
  const { complete } = open(placed('ca', 1), placed('cat', 5), placed('Cable', 2), placed('4 cats', 1), ...many);
  expect(complete('c')).toEqual([]);
  expect(complete(' CA', 3)).toEqual(['Cable', 'cat', 'car a0']);
  expect([0, 100, -3, 2.7].map((limit) => complete('ca', limit).length)).toEqual([8, 20, 1, 2]);
  expect(complete('4 c')).toEqual([]);
});

test('a file without the figures is refused by name', () => {
  const file = writeKeywordTable(join(temporaryFolder(), 'a.sqlite'), 'keyword, frequency_band, average_placement', []);
  expect(() => openKeywordAnalytics(file)).toThrow('Keyword analytics database is missing the trending_score column.');
});
