/** Where the grid's cards can go, read from the page once for a whole pass. */
export interface GridMetrics {
  /** The grid's full client width, to notice later changes. */
  clientWidth: number;
  /** What is left for cards between the paddings, at least 1. */
  innerWidth: number;
  thumbnailSize: number;
  gap: number;
}

interface JustifiedRow<Item> {
  items: Item[];
  /** Stretched to the grid's width; the last row keeps its natural size. */
  isFilled: boolean;
}

const DEFAULT_SIZE = 178;
const DEFAULT_GAP = 11;
const OVERFLOW = 1.35;
const STRETCH = 1.4;

export function measureGrid(grid: HTMLElement): GridMetrics {
  const style = getComputedStyle(grid);
  const pixels = (value: string, fallback: number) => {
    const size = Number.parseFloat(value);
    return Number.isFinite(size) ? size : fallback;
  };
  const padding = pixels(style.paddingLeft, 0) + pixels(style.paddingRight, 0);
  const { clientWidth } = grid;
  return {
    clientWidth,
    innerWidth: Math.max(1, clientWidth - padding),
    thumbnailSize: pixels(style.getPropertyValue('--thumb-size'), 0) || DEFAULT_SIZE,
    gap: pixels(style.columnGap, DEFAULT_GAP),
  };
}

/** Groups items into rows whose shapes, side by side, fill the width at about the chosen height. */
export function groupIntoRows<Item>(
  items: readonly Item[],
  ratioOf: (item: Item) => number,
  { innerWidth, thumbnailSize }: Pick<GridMetrics, 'innerWidth' | 'thumbnailSize'>,
): JustifiedRow<Item>[] {
  const target = innerWidth / thumbnailSize;
  const rows: JustifiedRow<Item>[] = [];
  let open: Item[] = [];
  let sum = 0;
  const close = (isFilled: boolean) => {
    if (open.length > 0) rows.push({ items: open, isFilled });
    open = [];
    sum = 0;
  };
  for (const item of items) {
    const ratio = ratioOf(item);
    if (open.length >= 2 && sum + ratio > OVERFLOW * target) close(true);
    open.push(item);
    sum += ratio;
    if (sum >= target) close(true);
  }
  close(false);
  return rows;
}

export function rowHeight(ratios: readonly number[], isFilled: boolean, metrics: GridMetrics): number {
  const { innerWidth, gap, thumbnailSize } = metrics;
  const available = Math.max(1, innerWidth - gap * (ratios.length - 1));
  const largest = isFilled ? STRETCH * thumbnailSize : thumbnailSize;
  return Math.min(largest, available / ratios.reduce((sum, ratio) => sum + ratio, 0));
}
