import type { SparseTable } from './word-pairs.ts';

const ROUNDS = 3;

/**
 * The few directions in which the rows of a symmetrical table differ most: `size` numbers for each row, so that rows
 * which are alike get numbers that are alike.
 */
export function reduceTable(table: SparseTable, size: number): Float32Array {
  const rows = table.starts.length - 1;
  let random = 1;
  let found: Float32Array = new Float32Array(rows * size).map(() => {
    random = (random * 48271) % 2147483647;
    return random / 2147483647 - 0.5;
  });
  for (let round = 0; round < ROUNDS; round++) {
    found = times(table, found, size);
    makeOrthonormal(found, size);
  }
  const result = times(table, found, size);
  const lengths = new Float64Array(size);
  for (let place = 0; place < result.length; place++) {
    lengths[place % size] = (lengths[place % size] ?? 0) + (result[place] ?? 0) ** 2;
  }
  // The strongest directions are those that nearly all words share: they count less than they would.
  return result.map((value, place) => value / ((lengths[place % size] ?? 0) ** 0.25 || 1));
}

function times({ starts, columns, values }: SparseTable, factor: Float32Array, size: number): Float32Array {
  const product = new Float32Array(factor.length);
  for (let row = 0; row < starts.length - 1; row++) {
    const to = row * size;
    for (let place = starts[row] as number; place < (starts[row + 1] as number); place++) {
      const from = (columns[place] as number) * size;
      const value = values[place] as number;
      for (let k = 0; k < size; k++) (product[to + k] as number) += value * (factor[from + k] as number);
    }
  }
  return product;
}

/** Makes the columns stand at right angles, each of length one (by Cholesky's decomposition). */
function makeOrthonormal(table: Float32Array, size: number): void {
  const lower = decomposed(products(table, size), size);
  for (let row = 0; row < table.length; row += size) {
    for (let i = 0; i < size; i++) {
      let value = table[row + i] as number;
      for (let j = 0; j < i; j++) value -= (lower[i * size + j] as number) * (table[row + j] as number);
      table[row + i] = value / (lower[i * size + i] as number);
    }
  }
}

function products(table: Float32Array, size: number): Float64Array {
  const result = new Float64Array(size * size);
  for (let row = 0; row < table.length; row += size) {
    for (let i = 0; i < size; i++) {
      const value = table[row + i] as number;
      for (let j = 0; j <= i; j++) (result[i * size + j] as number) += value * (table[row + j] as number);
    }
  }
  return result;
}

function decomposed(products: Float64Array, size: number): Float64Array {
  const lower = new Float64Array(size * size);
  for (let i = 0; i < size; i++) {
    for (let j = 0; j <= i; j++) {
      let value = products[i * size + j] as number;
      for (let k = 0; k < j; k++) value -= (lower[i * size + k] as number) * (lower[j * size + k] as number);
      lower[i * size + j] = i === j ? Math.sqrt(Math.max(value, 1e-12)) : value / (lower[j * size + j] as number);
    }
  }
  return lower;
}
