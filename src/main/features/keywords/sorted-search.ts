/** The place of the first item that is not less than the value; the length when all are. */
export function firstNotLess<T extends string | number>(sorted: ArrayLike<T>, value: T): number {
  let from = 0;
  let to = sorted.length;
  while (from < to) {
    const middle = (from + to) >> 1;
    if ((sorted[middle] as T) < value) from = middle + 1;
    else to = middle;
  }
  return from;
}
