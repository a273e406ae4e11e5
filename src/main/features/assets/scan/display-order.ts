import type { ListedAsset } from '../../../persistence/operations.ts';

type Compare = (a: ListedAsset, b: ListedAsset) => number;

const names = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });
const types = new Intl.Collator();

const byName: Compare = (a, b) => names.compare(a.name, b.name);
/** Times of one form: their text order is their time order. */
const byTime: Compare = (a, b) => (a.modified < b.modified ? -1 : a.modified > b.modified ? 1 : 0);

const ORDERS: Record<string, Compare> = {
  'name-asc': byName,
  'name-desc': (a, b) => byName(b, a),
  type: (a, b) => types.compare(a.type, b.type) || byName(a, b),
  'modified-asc': (a, b) => byTime(a, b) || byName(a, b),
};
const newestFirst: Compare = (a, b) => byTime(b, a) || byName(a, b);

/** Newest first for any mode that is not known. */
const orderNamed = (sortMode: unknown): Compare =>
  (Object.hasOwn(ORDERS, String(sortMode)) && ORDERS[String(sortMode)]) || newestFirst;

/** Which ones stand in front where the time decides; null where it does not. */
export function frontByTime(sortMode: unknown): 'newest' | 'oldest' | null {
  const compare = orderNamed(sortMode);
  if (compare === newestFirst) return 'newest';
  return compare === ORDERS['modified-asc'] ? 'oldest' : null;
}

/** The records as the page shows them. */
export const inDisplayOrder = <Item extends ListedAsset>(records: readonly Item[], sortMode: unknown): Item[] =>
  records.toSorted(orderNamed(sortMode));

/** The same, but only so many: most of the others need a single look. */
export function firstInDisplayOrder<Item extends ListedAsset>(
  records: Iterable<Item>,
  sortMode: unknown,
  count: number,
): Item[] {
  const compare = orderNamed(sortMode);
  const first: Item[] = [];
  for (const record of records) {
    const last = first.length === count ? first.at(-1) : undefined;
    if (last && compare(record, last) >= 0) continue;
    const place = first.findIndex((other) => compare(record, other) < 0);
    first.splice(place < 0 ? first.length : place, 0, record);
    if (last) first.pop();
  }
  return first;
}
