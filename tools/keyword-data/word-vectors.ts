import { reduceTable } from './reduction.ts';
import { createVocabulary } from './vocabulary.ts';
import { relateWords } from './word-pairs.ts';
import { type Meaning, wordsOfTerm } from './wordnet.ts';

export const DIMENSIONS = 768;
/** So many numbers of a vector are used; the rest stays empty. */
const USED = 160;
/** Below it a phrase means something else than its words do: no "white hope" for a white rose. */
const LITERAL = 0.4;

interface WordVectors {
  vectorOf(word: string): Float32Array;
  /** Whether a phrase speaks of what its words speak of. */
  isLiteral(phrase: string): boolean;
}

/** Words that stand together in WordNet's explanations get vectors that lie near each other. */
export function createWordVectors(
  meanings: ReadonlyMap<string, Meaning>,
  tokens: readonly string[],
  counts: ReadonlyMap<string, number>,
): WordVectors {
  const { size, idOf } = createVocabulary(tokens);
  const idsOf = (words: string[]) => [...new Set(words.map(idOf))].filter((id) => id !== undefined);
  const table = reduceTable(relateWords(meanings, size, idsOf), USED);
  for (let start = 0; start < table.length; start += USED) makeUnit(table.subarray(start, start + USED));

  const add = (sum: Float32Array, word: string) => {
    const id = idOf(word);
    if (id === undefined) return;
    // Words that everybody uses say less about a text.
    const weight = Math.min(1, 1 / Math.log10(10 + (counts.get(word) ?? 0) / 200));
    for (let k = 0; k < USED; k++) (sum[k] as number) += weight * (table[id * USED + k] as number);
  };
  const directionOf = (words: string[]) => {
    const sum = new Float32Array(USED);
    for (const word of words) add(sum, word);
    makeUnit(sum);
    return sum;
  };

  const told = wordsAroundPhrases(meanings);
  return {
    vectorOf: (word) => {
      const vector = new Float32Array(DIMENSIONS);
      add(vector, word);
      return vector;
    },
    isLiteral: (phrase) => {
      const [own, others] = [phrase.split(' '), told.get(phrase) ?? []].map(directionOf) as [
        Float32Array,
        Float32Array,
      ];
      return own.reduce((sum, value, place) => sum + value * (others[place] ?? 0), 0) >= LITERAL;
    },
  };
}

/** For each phrase the words that explain it, apart from its own. */
function wordsAroundPhrases(meanings: ReadonlyMap<string, Meaning>): Map<string, string[]> {
  const found = new Map<string, string[]>();
  for (const { terms, near, explanation } of meanings.values()) {
    const around = () => [...explanation, ...near.flatMap((id) => meanings.get(id)?.terms ?? []).flatMap(wordsOfTerm)];
    for (const term of terms) {
      const own = wordsOfTerm(term);
      // The first meaning is the most common one.
      if (own.length > 1 && !found.has(term)) {
        found.set(
          term,
          around().filter((word) => !own.includes(word)),
        );
      }
    }
  }
  return found;
}

function makeUnit(vector: Float32Array): void {
  let squares = 0;
  for (const value of vector) squares += value * value;
  const factor = 1 / (Math.sqrt(squares) || 1);
  for (let k = 0; k < vector.length; k++) (vector[k] as number) *= factor;
}
