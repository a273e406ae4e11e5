import type { RankedKeyword } from '../../../shared/records/keyword.ts';
import { dotProduct } from './sentence-model.ts';

/** From here on a keyword says what another one has said already. */
const SUGGESTION_DIVERSITY_THRESHOLD = 0.82;

/** The number of words of one keyword after another. */
const WORD_COUNTS = [1, 1, 2, 1, 3, 2, 1];

type Vector = Float32Array;

/** The best candidates that differ from each other; near-synonyms only fill what is left. */
export function diversifyRankedCandidates<C extends RankedKeyword & { vector?: Vector }>(
  ranked: readonly C[],
  limit: number,
  threshold = SUGGESTION_DIVERSITY_THRESHOLD,
  vectorOf: (candidate: C) => Vector | undefined = ({ vector }) => vector,
): RankedKeyword[] {
  const selected: C[] = [];
  const heldBack: C[] = [];
  const vectors: Vector[] = [];
  for (const candidate of ranked) {
    if (selected.length >= limit) break;
    const vector = vectorOf(candidate);
    if (vector && vectors.some((other) => dotProduct(vector, other) >= threshold)) {
      heldBack.push(candidate);
    } else {
      selected.push(candidate);
      if (vector) vectors.push(vector);
    }
  }
  return [...selected, ...heldBack].slice(0, limit).map(({ keyword, score }) => ({ keyword, score }));
}

/** Mixes single words and phrases, so that neither kind buries the other. */
export function balanceSuggestionWordCounts<C extends { keyword: string }>(ranked: readonly C[], limit: number): C[] {
  const most = Math.max(0, Math.trunc(limit) || 0);
  const waiting = new Set(ranked);
  const ofLength = (words: number) => ranked.filter(({ keyword }) => wordCount(keyword) === words);
  const byLength = [[], ofLength(1), ofLength(2), ofLength(3)];
  const placed: C[] = [];
  for (let step = 0; placed.length < most && step < 2 * most; step++) {
    const next = byLength[WORD_COUNTS[step % WORD_COUNTS.length] ?? 0]?.shift();
    if (!next) continue;
    placed.push(next);
    waiting.delete(next);
  }
  return [...placed, ...waiting].slice(0, most);
}

function wordCount(keyword: string): number {
  return keyword.trim().split(/\s+/).length;
}
