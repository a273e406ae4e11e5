import { type Meaning, wordsOfTerm } from './wordnet.ts';

/** A symmetrical table of which only the filled places are kept, row by row. */
export interface SparseTable {
  /** Where each row begins, and where the last one ends. */
  starts: Uint32Array;
  columns: Uint32Array;
  values: Float32Array;
}

/** Words that stand together in one meaning, with how much that says about them. */
interface Group {
  own: number[];
  told: number[];
  above: number[];
}

/**
 * How much more often than by chance two words stand together: a word with its explanation, with what it is a
 * kind of, and the explaining words among themselves.
 */
export function relateWords(
  meanings: ReadonlyMap<string, Meaning>,
  wordCount: number,
  idsOf: (words: string[]) => number[],
): SparseTable {
  const groups: Group[] = [];
  const groupsOf: number[][] = Array.from({ length: wordCount }, () => []);
  for (const { terms, near, explanation, isNamed } of meanings.values()) {
    // Places and people would crowd out everything else.
    if (isNamed) continue;
    const own = idsOf(terms.flatMap(wordsOfTerm));
    const told = idsOf(explanation).filter((id) => !own.includes(id));
    const above = idsOf(near.flatMap((id) => meanings.get(id)?.terms ?? []).flatMap(wordsOfTerm));
    for (const id of new Set([...own, ...told, ...above])) groupsOf[id]?.push(groups.length);
    groups.push({ own, told, above });
  }
  return surprising(countTogether(groups, groupsOf));
}

function countTogether(groups: Group[], groupsOf: number[][]): SparseTable {
  const starts = new Uint32Array(groupsOf.length + 1);
  const columns: number[] = [];
  const values: number[] = [];
  const weights = new Float32Array(groupsOf.length);
  let met: number[] = [];
  const add = (others: number[], weight: number) => {
    for (const other of others) {
      if (weights[other] === 0) met.push(other);
      (weights[other] as number) += weight;
    }
  };
  for (const [word, places] of groupsOf.entries()) {
    for (const place of places) {
      const { own, told, above } = groups[place] as Group;
      if (own.includes(word)) {
        add(told, 2);
        add(above, 1.5);
        add(own, 3);
      } else if (told.includes(word)) {
        add(own, 2);
        add(told, 0.5);
      }
      if (above.includes(word)) add(own, 1.5);
    }
    for (const other of met) {
      if (other !== word) {
        columns.push(other);
        values.push(weights[other] as number);
      }
      weights[other] = 0;
    }
    met = [];
    starts[word + 1] = columns.length;
  }
  return { starts, columns: Uint32Array.from(columns), values: Float32Array.from(values) };
}

/** Leaves what is more than chance; the largest words count a little less than they are. */
function surprising({ starts, columns, values }: SparseTable): SparseTable {
  const rows = starts.length - 1;
  const expected = new Float64Array(rows);
  for (let row = 0; row < rows; row++) {
    const sum = values.subarray(starts[row], starts[row + 1]).reduce((a, b) => a + b, 0);
    expected[row] = sum ** 0.875;
  }
  const all = expected.reduce((a, b) => a + b, 0);
  const result = {
    starts: new Uint32Array(rows + 1),
    columns: new Uint32Array(columns.length),
    values: new Float32Array(columns.length),
  };
  let kept = 0;
  for (let row = 0; row < rows; row++) {
    for (let place = starts[row] ?? 0; place < (starts[row + 1] ?? 0); place++) {
      const column = columns[place] ?? 0;
      const weight = values[place] ?? 0;
      const surprise = Math.log((weight * all) / ((expected[row] ?? 0) * (expected[column] ?? 0)));
      if (!(surprise > 0)) continue;
      result.columns[kept] = column;
      result.values[kept++] = surprise * Math.min(1, weight / 2);
    }
    result.starts[row + 1] = kept;
  }
  return result;
}
