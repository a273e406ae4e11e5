/*
 * Keeps one drag in `selection.dragSelection` from press to release and works out the selection
 * anew, from the one at the press, whenever the box changes. The starting point is held in
 * coordinates of the scrolled content, so the box grows over the cards while the gallery scrolls
 * under a resting pointer. `draw` asks for a frame of `scrollDragSelection`, which calls `draw`
 * again once the region has moved. `end` takes down the state, the frame, the box and the pointer
 * capture together.
 */
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element } from '../../runtime/elements.ts';
import type { DragSelection } from '../../state/workspace-state.ts';
import { indexOfItem } from './drawn-items.ts';
import { toggleTouched } from './selection-rules.ts';
import type { SelectionController } from './types.ts';

/** A press that travels less is a click. */
const MOVED_PX = 3;
/** Nearer to the upper or lower edge the gallery scrolls, the faster the nearer. */
const SCROLL_ZONE_PX = 64;
const SCROLL_SHARE = 0.38;
/** Without the ring that shows where the keyboard is. */
const BY_POINTER = { preventScroll: true, focusVisible: false };

/** Selects the cards that a box drawn with the pointer touches. */
export function createRubberBand(
  { state, actions }: Pick<WorkspaceContext, 'state' | 'actions'>,
  deps: { grid: HTMLElement; assetWorkspace: HTMLElement },
  mark: SelectionController['syncInspectorSelectionUI'],
): Pick<
  SelectionController,
  'startDragSelection' | 'updateDragSelection' | 'finishDragSelection' | 'scrollDragSelection'
> {
  const { assets, selection } = state;

  function startDragSelection(event: PointerEvent): void {
    const { assetWorkspace } = deps;
    const header = event.target instanceof Element ? event.target.closest<HTMLElement>('.content-header') : null;
    (header ?? assetWorkspace).focus(BY_POINTER);
    const box = element('div', { className: 'asset-selection-box', hidden: true });
    assetWorkspace.append(box);
    const { x, y } = contentOf(assetWorkspace).visiblePoint(event.clientX, event.clientY);
    // `base` is a copy, so later changes to the selection do not reach it. `items` is the list
    // itself, by whose identity `draw` notices that another one has taken its place.
    selection.dragSelection = {
      pointerId: event.pointerId,
      startX: event.clientX,
      startY: event.clientY,
      startContentX: x,
      startContentY: y,
      pointerX: event.clientX,
      pointerY: event.clientY,
      base: new Set(selection.indexes),
      previousSelected: selection.index,
      items: assets.items,
      moved: false,
      box,
      frame: null,
      lastInspectorIndex: null,
    };
    assetWorkspace.setPointerCapture(event.pointerId);
    event.preventDefault();
  }

  function updateDragSelection({ pointerId, clientX, clientY }: PointerEvent): void {
    const band = selection.dragSelection;
    if (band?.pointerId !== pointerId) return;
    Object.assign(band, { pointerX: clientX, pointerY: clientY });
    // Once true it stays true, so coming back to the start does not make a click of it. Two pixels
    // across and two down are about 2.83 and still a click; three across are a drag.
    band.moved ||= Math.hypot(clientX - band.startX, clientY - band.startY) >= MOVED_PX;
    if (band.moved) draw(band);
  }

  function draw(band: DragSelection): void {
    // Another list has come: the remembered places mean other assets now.
    if (band.items !== assets.items) {
      end(band);
      return;
    }
    const region = contentOf(deps.assetWorkspace);
    const pointer = region.visiblePoint(band.pointerX, band.pointerY);
    const left = Math.min(pointer.x, band.startContentX);
    const top = Math.min(pointer.y, band.startContentY);
    const width = Math.abs(pointer.x - band.startContentX);
    const height = Math.abs(pointer.y - band.startContentY);
    const cards = [...deps.grid.querySelectorAll<HTMLElement>('.asset-card')];
    // The box is measured in the content but the cards are measured in the window, hence the
    // offset of the region.
    const touched = cardsWithin(cards, new DOMRect(region.left + left, region.top + top, width, height));

    Object.assign(band.box.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` });
    band.box.hidden = false;
    take(band, touched);
    band.frame ??= requestAnimationFrame(scrollDragSelection);
  }

  function take(band: DragSelection, touched: HTMLElement[]): void {
    const { index, indexes } = toggleTouched(band.base, touched.map(indexOfItem), band.previousSelected);
    Object.assign(selection, { index, indexes, offered: null });
    mark(index, indexes);
    // During the drag the inspector is drawn only when another asset becomes active, not at each
    // movement. `finishDragSelection` draws it once more at the end.
    if (touched.length === 0 || index === band.lastInspectorIndex) return;
    band.lastInspectorIndex = index;
    actions.renderInspector();
  }

  function scrollDragSelection(): void {
    const band = selection.dragSelection;
    if (!band) return;
    // This frame has run. Unless the field is emptied, the `??=` here and in `draw` would never
    // ask for another.
    band.frame = null;
    const { assetWorkspace } = deps;
    const before = assetWorkspace.scrollTop;
    const step = scrollStep(assetWorkspace.getBoundingClientRect(), band.pointerY);
    if (step !== 0) assetWorkspace.scrollTop += step;
    // At either end of the scroll range the browser keeps `scrollTop` as it was, and nothing needs
    // drawing.
    if (assetWorkspace.scrollTop !== before) draw(band);
    // `draw` may have ended the drag because the list was replaced; then the frames stop too.
    if (selection.dragSelection === band) band.frame ??= requestAnimationFrame(scrollDragSelection);
  }

  function finishDragSelection(event: PointerEvent): void {
    const band = selection.dragSelection;
    if (band?.pointerId !== event.pointerId) return;
    // A cancelled pointer has no position of its own.
    if (event.type === 'pointerup') updateDragSelection(event);
    // The last update can end the drag by itself, through `draw`, if another list has come.
    if (selection.dragSelection !== band) return;
    end(band);
    if (!band.moved) return;
    if (selection.indexes.size > 0) selection.anchor = selection.index;
    actions.renderInspector();
  }

  function end({ box, frame, pointerId }: DragSelection): void {
    selection.dragSelection = null;
    if (frame !== null) cancelAnimationFrame(frame);
    box.remove();
    if (deps.assetWorkspace.hasPointerCapture(pointerId)) deps.assetWorkspace.releasePointerCapture(pointerId);
  }

  return { startDragSelection, updateDragSelection, finishDragSelection, scrollDragSelection };
}

/** Where the scrolled content begins in the window, and the way from the window into it. */
function contentOf(area: HTMLElement) {
  const { left, top } = area.getBoundingClientRect();
  const { clientWidth, clientHeight, scrollLeft, scrollTop } = area;
  return {
    left: left - scrollLeft,
    top: top - scrollTop,
    /** Not beyond what is on the screen, nor under the scrollbars. */
    visiblePoint: (x: number, y: number) => ({
      x: Math.min(Math.max(x - left, 0), clientWidth) + scrollLeft,
      y: Math.min(Math.max(y - top, 0), clientHeight) + scrollTop,
    }),
  };
}

/** The cards that the box touches. They lie row below row, so a few looks find the first and the last of them. */
function cardsWithin(cards: readonly HTMLElement[], box: DOMRect): HTMLElement[] {
  const topOf = (card: HTMLElement) => card.getBoundingClientRect().top;
  // A binary search for how many cards begin at or above `y`. It relies on tops that never
  // decrease in page order, and measures only a few cards.
  const countAbove = (y: number) => {
    let [from, to] = [0, cards.length];
    while (from < to) {
      const middle = (from + to) >> 1;
      const card = cards[middle];
      if (card && topOf(card) <= y) from = middle + 1;
      else to = middle;
    }
    return from;
  };
  // The row that begins just above the box may reach into it, so the search starts at that row's
  // first card. With rows of three at 0, 100 and 200 and a box from 150 to 220, six cards begin
  // above 150; the last of them has its top at 100, three begin above 99, and so cards 3 to 8 are
  // checked.
  const lastAbove = cards[countAbove(box.top) - 1];
  const first = lastAbove ? countAbove(topOf(lastAbove) - 1) : 0;
  return cards.slice(first, countAbove(box.bottom)).filter((card) => {
    const { left, right, bottom } = card.getBoundingClientRect();
    return left <= box.right && right >= box.left && bottom >= box.top;
  });
}

function scrollStep({ top, bottom }: DOMRect, pointerY: number): number {
  // Held between 4 and 24 pixels a frame: 44 px from the edge gives 20 * 0.38 = 7.6, 60 px gives
  // 1.52 and so 4, and the edge itself 24.32 and so 24. Beyond the edge the distance is negative
  // and the speed stays at 24.
  const speed = (distance: number) => Math.min(24, Math.max(4, (SCROLL_ZONE_PX - distance) * SCROLL_SHARE));
  if (pointerY - top < SCROLL_ZONE_PX) return -speed(pointerY - top);
  return bottom - pointerY < SCROLL_ZONE_PX ? speed(bottom - pointerY) : 0;
}
