import type { AssetIndex } from '../../runtime/keys.ts';
import type { SelectionModifiers } from './types.ts';

export interface Selection {
  /** The active asset. */
  index: AssetIndex;
  /** Where Shift ranges begin. */
  anchor: AssetIndex;
  /** In the order in which they were added. */
  indexes: ReadonlySet<AssetIndex>;
}

const PLAIN: SelectionModifiers = { shiftKey: false, metaKey: false, ctrlKey: false };

/** What a click selects. `order` tells the drawn assets from first to last. */
export function select(
  current: Selection,
  clicked: AssetIndex,
  { shiftKey, metaKey, ctrlKey }: SelectionModifiers = PLAIN,
  order: () => AssetIndex[],
): Selection {
  const { anchor } = current;
  const isRemoved = current.indexes.has(clicked) && current.indexes.size > 1;
  if (shiftKey && isRemoved) {
    const rest = without(current, clicked);
    return { ...rest, anchor: anchor === clicked ? rest.index : anchor };
  }
  if (shiftKey) {
    const indexes = new Set([...current.indexes, ...rangeBetween(anchor, clicked, order())]);
    return { index: clicked, anchor, indexes };
  }
  if (metaKey || ctrlKey) {
    const indexes = new Set(current.indexes).add(clicked);
    return { ...(isRemoved ? without(current, clicked) : { index: clicked, indexes }), anchor: clicked };
  }
  return { index: clicked, anchor: clicked, indexes: new Set([clicked]) };
}

/** The last added of those that remain becomes the active one. */
function without({ indexes }: Selection, removed: AssetIndex) {
  const rest = [...indexes].filter((index) => index !== removed);
  return { index: rest.at(-1) ?? removed, indexes: new Set(rest) };
}

/** Both ends included, the clicked one last; it alone when the anchor is not drawn. */
function rangeBetween(anchor: AssetIndex, clicked: AssetIndex, order: AssetIndex[]): AssetIndex[] {
  const [from, to] = [order.indexOf(anchor), order.indexOf(clicked)];
  if (from < 0 || to < 0) return [clicked];
  return from <= to ? order.slice(from, to + 1) : order.slice(to, from + 1).reverse();
}

/** What a rubber band selects: it changes each asset it touches, and never leaves nothing selected. */
export function toggleTouched(
  base: ReadonlySet<AssetIndex>,
  touched: readonly AssetIndex[],
  previous: AssetIndex,
): Pick<Selection, 'index' | 'indexes'> {
  const indexes = new Set(base);
  for (const index of touched) {
    if (!indexes.has(index)) indexes.add(index);
    else if (base.size > 1) indexes.delete(index);
  }
  const lastTouched = touched.at(-1);
  if (indexes.size === 0 && lastTouched !== undefined) indexes.add(lastTouched);
  const active = touched.findLast((index) => indexes.has(index));
  return { index: active ?? (indexes.has(previous) ? previous : ([...indexes].at(-1) ?? previous)), indexes };
}
