import { type AssetIndex, assetIndex } from '../../runtime/keys.ts';

/** Items whose tops differ by less stand in one row. */
const SAME_ROW_PX = 4;

export const isShowcase = (grid: Element) => grid.classList.contains('showcase-view');

/** The gallery's cards or, in the showcase, the filmstrip's thumbnails, in page order. */
export function drawnItems(grid: Element): HTMLElement[] {
  return [...grid.querySelectorAll<HTMLElement>(isShowcase(grid) ? '.showcase-thumb' : '.asset-card')];
}

/** Asked for thousands of items at once, so without the detour of `dataset`. */
export function indexOfItem(item: HTMLElement): AssetIndex {
  return assetIndex(Number(item.getAttribute('data-asset-index') ?? item.getAttribute('data-showcase-index')));
}

/** Grouped by where they stand on the screen. */
export function rowsOf(items: readonly HTMLElement[]): HTMLElement[][] {
  const rows: { top: number; members: HTMLElement[] }[] = [];
  for (const item of items) {
    const { top } = item.getBoundingClientRect();
    const isBeside = (row: { top: number } | undefined) => row !== undefined && Math.abs(row.top - top) < SAME_ROW_PX;
    const last = rows.at(-1);
    const row = isBeside(last) ? last : rows.find(isBeside);
    if (row) row.members.push(item);
    else rows.push({ top, members: [item] });
  }
  return rows.map(({ members }) => members);
}

export function neighbour(items: readonly HTMLElement[], current: HTMLElement, step: number, isRound: boolean) {
  const next = items.indexOf(current) + step;
  return items[isRound ? (next + items.length) % items.length : next];
}

export function focusItem(item: HTMLElement): void {
  item.focus({ preventScroll: true });
  item.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}
