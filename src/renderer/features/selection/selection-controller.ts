/*
 * Joins the parts of the selection into one controller over the shared `state.selection`. Single
 * choices, select all and given assets go through `take`, which writes the state and then sets the
 * marks; the inspector is drawn afterwards. The rubber band and the detached selection write the
 * state themselves and get the same `mark` function.
 */
import type { WorkspaceContext } from '../../runtime/context.ts';
import { type AssetIndex, assetIndex } from '../../runtime/keys.ts';
import { activeAsset } from '../../state/selected-assets.ts';
import type { GalleryController } from '../gallery/types.ts';
import type { MetadataController } from '../metadata/types.ts';
import { dragSelectedAssets } from './asset-drag.ts';
import { createDetachedSelection } from './detached-selection.ts';
import { drawnItems, focusItem, indexOfItem, isShowcase } from './drawn-items.ts';
import { commitPendingEdit } from './pending-edit.ts';
import { createRubberBand } from './rubber-band.ts';
import { createSelectionMarks } from './selection-marks.ts';
import { type Selection, select } from './selection-rules.ts';
import type { SelectionController, SelectionModifiers } from './types.ts';

/** Live accessors: each value is read when it is used. */
interface SelectionDependencies
  extends Pick<GalleryController, 'drawActive' | 'getVisibleAssets' | 'showInHero' | 'shownOrder'>,
    Pick<MetadataController, 'saveMetadataForAsset'> {
  grid: HTMLElement;
  /** The scrolling region around the grid. */
  assetWorkspace: HTMLElement;
  inspectorPopout: boolean;
}

/** Six moves a second: a held arrow key stays readable. */
const ARROW_INTERVAL_MS = 1000 / 6;

export function createSelectionController(context: WorkspaceContext, deps: SelectionDependencies): SelectionController {
  const { state, actions } = context;
  const { assets, selection } = state;
  // Lets the first press through, even if it is already a repeat.
  let lastArrowMove = Number.NEGATIVE_INFINITY;

  const marks = createSelectionMarks(state, deps);
  const mark = marks.syncInspectorSelectionUI;

  function take(chosen: Selection): void {
    Object.assign(selection, chosen, { offered: null });
    mark(chosen.index, chosen.indexes);
  }

  function applyAssetSelection(index: AssetIndex, modifiers?: SelectionModifiers): void {
    // The order is handed over as a function, so it is worked out only if `select` asks for it.
    take(select(selection, index, modifiers, () => deps.shownOrder()));
    if (isShowcase(deps.grid)) showActiveAsset();
    actions.renderInspector();
  }

  function showActiveAsset(): void {
    const asset = activeAsset(state);
    if (asset) deps.showInHero(asset);
    const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    const thumb = deps.grid.querySelector(`.showcase-thumb[data-showcase-index="${selection.index}"]`);
    thumb?.scrollIntoView({ behavior: isCalm ? 'auto' : 'smooth', block: 'nearest', inline: 'nearest' });
  }

  return {
    applyAssetSelection,

    selectAllAssets() {
      const indexes = new Set(assets.items.map((_, position) => assetIndex(position)));
      // The active asset stays active unless its place is outside the list. An empty list gives
      // place 0 beside an empty set.
      const index = indexes.has(selection.index) ? selection.index : assetIndex(0);
      take({ index, anchor: index, indexes });
      // While the scan runs, this is the same set object that `take` has just put into
      // `selection.indexes`.
      selection.everything = state.scan.scanComplete ? null : indexes;
      actions.renderInspector();
    },

    selectAssets(chosen) {
      const wanted = new Set(chosen);
      // Assets are matched by identity, so equal copies are not found. The places follow the list,
      // not the order of `chosen`, and if there are none the selection stays as it was.
      const places = assets.items.flatMap((asset, place) => (wanted.has(asset) ? assetIndex(place) : []));
      const [first] = places;
      if (first === undefined) return;
      take({ index: first, anchor: first, indexes: new Set(places) });
      if (isShowcase(deps.grid)) showActiveAsset();
      actions.renderInspector();
      // An asset whose card is not drawn is selected all the same, but gets no focus.
      const item = drawnItems(deps.grid).find((one) => indexOfItem(one) === first);
      if (item) focusItem(item);
    },

    startAssetDrag(event, index) {
      // A drag from a card outside the selection selects that card first, because the drag works
      // from the state.
      if (!selection.indexes.has(index)) applyAssetSelection(index);
      dragSelectedAssets(state, event);
    },

    allowAssetArrowNavigation(event) {
      const now = performance.now();
      // A refused repeat leaves `lastArrowMove` alone; otherwise quick repeats would put off the
      // next move for as long as the key is held.
      if (event.repeat && now - lastArrowMove < ARROW_INTERVAL_MS) {
        event.preventDefault();
        return false;
      }
      lastArrowMove = now;
      return true;
    },

    ...marks,
    commitPendingInspectorEditBeforeAssetNavigation: () => commitPendingEdit(state, deps),
    ...createRubberBand(context, deps, mark),
    ...createDetachedSelection(context, deps, mark),
  };
}
