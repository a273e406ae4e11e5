import { ui } from '../../../shared/ui.ts';
import { setText } from '../../runtime/elements.ts';
import type { AssetIndex } from '../../runtime/keys.ts';
import { countHidden } from '../../state/selected-assets.ts';
import type { WorkspaceState } from '../../state/workspace-state.ts';
import type { GalleryController } from '../gallery/types.ts';
import { drawnItems, indexOfItem } from './drawn-items.ts';
import type { SelectionController } from './types.ts';

/** Marks what is drawn, and tells how many are selected. */
export function createSelectionMarks(
  { assets, selection, view }: Pick<WorkspaceState, 'assets' | 'selection' | 'view'>,
  deps: Pick<GalleryController, 'drawActive' | 'getVisibleAssets' | 'shownOrder'> & { grid: HTMLElement },
): Pick<SelectionController, 'syncInspectorSelectionUI' | 'markDrawnItems'> {
  function mark(active: AssetIndex, selected: ReadonlySet<AssetIndex>): void {
    for (const item of drawnItems(deps.grid)) {
      const index = indexOfItem(item);
      item.classList.toggle('selected', index === active);
      item.classList.toggle('multi-selected', index !== active && selected.has(index));
      item.ariaPressed = String(index === active || selected.has(index));
      makeStop(item, index === active);
    }
  }

  /** What is done to the selection is done to its hidden assets too. */
  function showCount(place: HTMLElement | null, selected: ReadonlySet<AssetIndex>): void {
    if (!place) return;
    place.hidden = selected.size < 2;
    if (place.hidden) return;
    // A rubber band asks with every step: what it touches is on the page.
    const page = new Set(deps.shownOrder());
    const others = [...selected].filter((index) => !page.has(index)).flatMap((index) => assets.items[index] ?? []);
    const hidden = others.length > 0 ? countHidden(others, deps.getVisibleAssets()) : 0;
    setText(place, hidden > 0 ? ui`${selected.size} selected, ${hidden} hidden` : ui`${selected.size} selected`);
  }

  return {
    syncInspectorSelectionUI(active, selected) {
      deps.drawActive();
      mark(active, selected);
      showCount(view.selectionCount, selected);
    },
    markDrawnItems: () => mark(selection.index, selection.indexes),
  };
}

/** Tab reaches the active item and then leaves the gallery; the arrow keys walk from there. */
function makeStop(item: HTMLElement, isStop: boolean): void {
  for (const control of [item, ...item.querySelectorAll<HTMLElement>('.video-play')]) {
    const tabIndex = isStop ? 0 : -1;
    if (control.tabIndex !== tabIndex) control.tabIndex = tabIndex;
  }
}
