import type { AssetRecord } from '../../../../shared/records/asset.ts';

type Compare = (a: AssetRecord, b: AssetRecord) => number;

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

/** The records as the page shows them; newest first for any mode that is not known. */
export const inDisplayOrder = (records: readonly AssetRecord[], sortMode: unknown): AssetRecord[] =>
  records.toSorted(Object.hasOwn(ORDERS, String(sortMode)) ? ORDERS[String(sortMode)] : newestFirst);
