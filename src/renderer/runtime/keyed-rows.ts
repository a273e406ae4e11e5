import { placeChildren, removeAfter } from './place-children.ts';

export interface Row<Item> {
  element: HTMLElement;
  update(item: Item): void;
}

/**
 * Draws a list again and again without making its rows anew, so that focus, hover and the first half
 * of a double click survive. `first` are rows of somebody else's, which stay in front.
 */
export function createKeyedRows<Item>(create: (item: Item) => Row<Item>) {
  let rows = new Map<string, Row<Item>>();

  return (list: Element, items: ReadonlyMap<string, Item>, first: readonly Element[] = []): void => {
    const drawn = new Map<string, Row<Item>>();
    for (const [key, item] of items) {
      const row = rows.get(key) ?? create(item);
      row.update(item);
      drawn.set(key, row);
    }
    // Gone rows first: all that follow them would have to move.
    for (const [key, row] of rows) if (!drawn.has(key)) row.element.remove();
    rows = drawn;
    const elements = [...first, ...[...drawn.values()].map((row) => row.element)];
    placeChildren(list, elements);
    removeAfter(list, elements.length);
  };
}
