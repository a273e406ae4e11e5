/*
 * Pins the order that the two ranking steps give, with each result reduced to its keywords or
 * their first letters.
 */
import { expect, test } from 'vitest';
import { balanceSuggestionWordCounts, diversifyRankedCandidates } from './suggestion-ranking.ts';

test('a near-synonym of a better suggestion only fills what is left', () => {
  const a = { keyword: 'A', score: 0.91, vector: Float32Array.of(1, 0) };
  // Its dot product with A is 0.9, above 0.82, so B is held back; C against A gives 0.3.
  const b = { keyword: 'B', score: 0.88, vector: Float32Array.of(0.9, 0.436) };
  const c = { keyword: 'C', score: 0.8, vector: Float32Array.of(0.3, 0.954) };
  const chosen = (limit: number) => diversifyRankedCandidates([a, b, c], limit).map(({ keyword }) => keyword);
  expect(chosen(2)).toEqual(['A', 'C']);
  expect(chosen(3)).toEqual(['A', 'C', 'B']);
});

test('single words come most often, phrases in between', () => {
  const ranked = ['a a', 'b', 'c', 'd d d', 'e', 'f f', 'g'].map((keyword) => ({ keyword }));
  expect(
    balanceSuggestionWordCounts(ranked, 7)
      .map(({ keyword }) => keyword[0])
      .join(''),
  ).toBe('bcaedfg');
  // No list takes four-word keywords: eight steps place b and c, then a and d follow in ranked
  // order.
  const phrases = ['a a a a', 'b b', 'c c', 'd d'].map((keyword) => ({ keyword }));
  expect(
    balanceSuggestionWordCounts(phrases, 4)
      .map(({ keyword }) => keyword[0])
      .join(''),
  ).toBe('bcad');
});
