import type { AssetIndex } from '../../runtime/keys.ts';
import { ui } from '../../runtime/text.ts';
import type { WorkspaceState } from '../../state/workspace-state.ts';
import { drawnItems, indexOfItem } from './drawn-items.ts';

/** So few items are looked up one by one; for more, one pass over all is faster. */
const FEW = 4;

/** Marks what is drawn, and tells how many are selected. Only items whose mark changes are touched. */
export function markSelection(
  { view }: Pick<WorkspaceState, 'view'>,
  grid: HTMLElement,
  active: AssetIndex,
  indexes: ReadonlySet<AssetIndex>,
): void {
  for (const item of indexes.size > FEW ? drawnItems(grid) : markedItems(grid, [active, ...indexes])) {
    const index = indexOfItem(item);
    item.classList.toggle('selected', index === active);
    item.classList.toggle('multi-selected', index !== active && indexes.has(index));
  }
  const count = view.selectionCount;
  if (!count) return;
  count.hidden = indexes.size < 2;
  const text = ui`${indexes.size} selected`;
  if (count.textContent !== text) count.textContent = text;
}

/** The items that carry a mark, and those that are to have one. */
function markedItems(grid: HTMLElement, indexes: readonly AssetIndex[]): NodeListOf<HTMLElement> {
  const wanted = indexes.map((index) => `.asset-card[data-asset-index="${index}"], [data-showcase-index="${index}"]`);
  return grid.querySelectorAll(['.selected', '.multi-selected', ...wanted].join());
}
