import { type AssetIndex, assetIndex } from '../../runtime/keys.ts';
import { ui } from '../../runtime/text.ts';
import type { WorkspaceState } from '../../state/workspace-state.ts';
import { createSlicedWork } from '../gallery/sliced-work.ts';
import { drawnItems, indexOfItem } from './drawn-items.ts';
import type { SelectionController } from './types.ts';

/** So few items are looked up one by one; for more, one pass over all is faster. */
const FEW = 4;
/** What may stand on the screen before the active item. */
const BESIDE_ACTIVE = 20;

/**
 * Marks what is drawn, and tells how many are selected. Only items whose mark changes are touched, those
 * around the active one first: a filmstrip may hold tens of thousands.
 */
export function createSelectionMarks(
  { view }: Pick<WorkspaceState, 'view'>,
  deps: { grid: HTMLElement },
): SelectionController['syncInspectorSelectionUI'] {
  let active = assetIndex(-1);
  let selected: ReadonlySet<AssetIndex> = new Set();
  const marks = createSlicedWork((item: HTMLElement) => {
    const index = indexOfItem(item);
    item.classList.toggle('selected', index === active);
    item.classList.toggle('multi-selected', index !== active && selected.has(index));
  });

  return (index, indexes) => {
    active = index;
    selected = indexes;
    const items = indexes.size > FEW ? drawnItems(deps.grid) : markedItems(deps.grid, [index, ...indexes]);
    const first = Math.max(0, items.findIndex((item) => indexOfItem(item) === index) - BESIDE_ACTIVE);
    marks.replace([...items.slice(first), ...items.slice(0, first)]);
    showCount(view.selectionCount, indexes.size);
  };
}

/** The items that carry a mark, and those that are to have one. */
function markedItems(grid: HTMLElement, indexes: readonly AssetIndex[]): HTMLElement[] {
  const wanted = indexes.map((index) => `.asset-card[data-asset-index="${index}"], [data-showcase-index="${index}"]`);
  return [...grid.querySelectorAll<HTMLElement>(['.selected', '.multi-selected', ...wanted].join())];
}

function showCount(place: HTMLElement | null, count: number): void {
  if (!place) return;
  place.hidden = count < 2;
  const text = ui`${count} selected`;
  if (place.textContent !== text) place.textContent = text;
}
