/*
 * Connects the events of the gallery and the folder tree with the selection controller and the
 * modules for keys, drops and pasting. Dragging an item hands its index to the controller, and the
 * end of the drag clears the paths kept in the workspace state. Presses on empty space start a
 * rubber band, whose later pointer events are passed on unfiltered.
 */
import type { WorkspaceContext } from '../../runtime/context.ts';
import { addedMatchingElements } from '../../runtime/document-changes.ts';
import type { FolderLibrary, MoveConfirmation } from '../folders/types.ts';
import { connectArrowKeys } from './arrow-keys.ts';
import { connectCutAndPaste } from './cut-and-paste.ts';
import { indexOfItem, isShowcase } from './drawn-items.ts';
import { acceptAssetDrops } from './folder-drops.ts';
import { connectPageKeys } from './page-keys.ts';
import type { SelectionController } from './types.ts';

/** Live accessors: each value is read when it is used. */
interface AssetInputDependencies
  extends SelectionController,
    MoveConfirmation,
    Pick<FolderLibrary, 'findFolderList' | 'keepFocus' | 'renderFolderTree' | 'selectTreeFolder'> {
  grid: HTMLElement;
  /** The scrolling region around the grid. */
  assetWorkspace: HTMLElement;
  folderTree: HTMLElement | null;
  inspectorPopout: boolean;
}

const ITEMS = '.asset-card, .showcase-thumb';
/** Where a press means something else than the start of a rubber band. */
const OWN_PRESSES = 'button, input, select, textarea, video, a, .search-field, .view-tools, .asset-card';

/** The gallery's and the folder tree's keyboard and pointer, and the way of photographs to another folder. */
export function createAssetInput(context: WorkspaceContext, deps: AssetInputDependencies): void {
  makeItemsDraggable(context, deps);
  // Without a tree there is nowhere to drop or paste, but keys, dragging and the rubber band still
  // work.
  if (deps.folderTree) {
    focusOnPress(deps.folderTree);
    acceptAssetDrops(context, deps.folderTree, deps);
    connectCutAndPaste(context, { grid: deps.grid, folderTree: deps.folderTree }, deps);
  }
  connectArrowKeys(context, deps);
  connectPageKeys(context, deps);
  connectRubberBand(deps);
}

function makeItemsDraggable({ state }: WorkspaceContext, deps: AssetInputDependencies): void {
  const { grid } = deps;
  const allow = (items: Iterable<Element>) => {
    for (const item of items) (item as HTMLElement).draggable = true;
  };
  // Covers the items drawn already; the observer reports only those added from now on.
  allow(grid.querySelectorAll(ITEMS));
  new MutationObserver((records) => allow(addedMatchingElements(records, ITEMS))).observe(grid, {
    childList: true,
    subtree: true,
  });
  grid.addEventListener('dragstart', (event) => {
    // The drag may start on something inside the item, such as its picture.
    const item = event.target instanceof Element ? event.target.closest<HTMLElement>(ITEMS) : null;
    if (!item) return;
    deps.startAssetDrag(event, indexOfItem(item));
    // On the item itself: it may have left the grid by then.
    item.addEventListener('dragend', endDrag, { once: true });
  });

  // Runs after a drop as well as after an abandoned drag. The browser fires `dragend` after
  // `drop`, so a drop handler can still read the paths.
  function endDrag(): void {
    state.workspace.draggedAssetPaths = [];
    for (const row of deps.folderTree?.querySelectorAll('.drop-target') ?? []) row.classList.remove('drop-target');
  }
}

function focusOnPress(folderTree: HTMLElement): void {
  // A plain element ignores `focus()` unless it has a tab index.
  folderTree.tabIndex = 0;
  folderTree.addEventListener('pointerdown', ({ target }) => {
    if (target instanceof Element && !target.closest('button'))
      folderTree.focus({ preventScroll: true, focusVisible: false });
  });
}

function connectRubberBand(deps: AssetInputDependencies): void {
  const { assetWorkspace } = deps;
  assetWorkspace.addEventListener('pointerdown', (event) => {
    if (event.button === 0 && !isShowcase(deps.grid) && isOnEmptySpace(event, deps)) deps.startDragSelection(event);
  });
  // Moves and ends arrive without a band as well, so the controller has to cope with them. A
  // captured pointer also reports `lostpointercapture` after `pointerup`, which makes two calls of
  // `finishDragSelection` for one band.
  assetWorkspace.addEventListener('pointermove', (event) => deps.updateDragSelection(event));
  for (const end of ['pointerup', 'pointercancel', 'lostpointercapture'] as const) {
    assetWorkspace.addEventListener(end, (event) => deps.finishDragSelection(event));
  }
}

function isOnEmptySpace({ target, clientX, clientY }: PointerEvent, { grid, assetWorkspace }: AssetInputDependencies) {
  if (!(target instanceof Element) || target.closest(OWN_PRESSES)) return false;
  // Stands after the check for own presses, so that buttons and fields in the header keep their
  // clicks.
  if (target.closest('.content-header')) return true;
  const { left, top } = assetWorkspace.getBoundingClientRect();
  // `clientWidth` and `clientHeight` leave out the scrollbars: with `left` 200 and a client width
  // of 985, a press at x = 1185 or beyond is on the bar.
  const isOnScrollbar = clientX >= left + assetWorkspace.clientWidth || clientY >= top + assetWorkspace.clientHeight;
  // The target itself must be the surface, the grid or a row; a press on any other element inside
  // them starts nothing.
  return !isOnScrollbar && (target === assetWorkspace || target === grid || target.matches('.asset-row'));
}
