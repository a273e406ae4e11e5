import { createKeyedRows, type Row } from './keyed-rows.ts';
import { placeChildren, removeAfter } from './place-children.ts';

interface LongListOptions<Item> {
  createRow(item: Item): Row<Item>;
  /** In pixels, until a part has been drawn. */
  rowHeight: number;
  className?: string;
  /** The element that scrolls, when that is not the page's own workspace. */
  root?: HTMLElement;
}

/** Rows that are drawn and removed together. */
const ROWS_IN_PART = 40;
/** How far beyond the visible area rows are drawn, so that none is missing while it scrolls. */
const MARGIN = '600px';

interface Part<Item> {
  element: HTMLElement;
  items: ReadonlyMap<string, Item>;
  isNear: boolean;
  draw: ReturnType<typeof createKeyedRows<Item>>;
}

/**
 * Draws any number of rows into `place`, as several lists of which only those near the visible ones hold their rows.
 * Rows stay the same elements from one drawing to the next.
 */
export function createLongList<Item>(place: HTMLElement, options: LongListOptions<Item>) {
  const parts: Part<Item>[] = [];
  const byElement = new WeakMap<Element, Part<Item>>();
  const observer = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) {
        const part = byElement.get(target);
        if (!part || part.isNear === isIntersecting) continue;
        part.isNear = isIntersecting;
        drawPart(part);
      }
    },
    { rootMargin: MARGIN, root: options.root ?? null },
  );

  function createPart(isNear: boolean): Part<Item> {
    const element = document.createElement('ul');
    element.className = options.className ?? '';
    const part = { element, items: new Map(), isNear, draw: createKeyedRows(options.createRow) };
    byElement.set(element, part);
    observer.observe(element);
    return part;
  }

  function drawPart({ element, items, isNear, draw }: Part<Item>): void {
    if (isNear) {
      element.style.removeProperty('height');
      draw(element, items);
      return;
    }
    const height = element.childElementCount > 0 ? element.offsetHeight : items.size * options.rowHeight;
    element.style.setProperty('height', `${height}px`);
    draw(element, new Map());
  }

  return (items: ReadonlyMap<string, Item>): void => {
    const entries = [...items];
    const count = Math.ceil(entries.length / ROWS_IN_PART);
    for (const { element } of parts.splice(count)) observer.unobserve(element);
    while (parts.length < count) parts.push(createPart(parts.length === 0));
    for (const [index, part] of parts.entries()) {
      part.items = new Map(entries.slice(index * ROWS_IN_PART, (index + 1) * ROWS_IN_PART));
      drawPart(part);
    }
    placeChildren(
      place,
      parts.map(({ element }) => element),
    );
    removeAfter(place, parts.length);
  };
}
