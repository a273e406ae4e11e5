import type { SelectionController } from '../features/selection/types.ts';
import type { WorkspaceContext } from '../runtime/context.ts';
import { assetIndex } from '../runtime/keys.ts';
import type { ShortcutId } from './shortcut-definitions.ts';

export interface InspectorNavigationDependencies
  extends Pick<SelectionController, 'applyAssetSelection' | 'commitPendingInspectorEditBeforeAssetNavigation'> {
  grid: HTMLElement;
  inspectorPopout: boolean;
}

type Direction = 'ArrowLeft' | 'ArrowRight' | 'ArrowUp' | 'ArrowDown';

const DIRECTIONS = {
  inspectorLeft: 'ArrowLeft',
  inspectorRight: 'ArrowRight',
  inspectorUp: 'ArrowUp',
  inspectorDown: 'ArrowDown',
} as const satisfies Partial<Record<ShortcutId, Direction>>;

const TYPING_PLACES = 'input, textarea, select, [contenteditable]:not([contenteditable="false"]), dialog[open]';

/** Cards whose tops differ by less stand in one row. */
const SAME_ROW_PX = 4;

/**
 * Lets the user step to another asset while writing in the inspector. Runs before every other key handler;
 * in the detached window the keys are sent to the gallery's window.
 */
export function connectInspectorNavigation(context: WorkspaceContext, deps: InspectorNavigationDependencies): void {
  document.addEventListener(
    'keydown',
    (event) => {
      const direction = pressedDirection(context, event);
      if (!direction || isBusyElsewhere(event, deps.inspectorPopout)) return;
      if (deps.inspectorPopout) {
        take(event);
        // The gallery's answer fills the form anew: what is being typed has to be saved before it.
        deps.commitPendingInspectorEditBeforeAssetNavigation();
        context.api.requestGalleryNavigation(direction);
      } else {
        navigate(context, deps, event, direction);
      }
    },
    true,
  );
}

function pressedDirection({ extensions }: WorkspaceContext, event: KeyboardEvent): Direction | null {
  const ids = Object.keys(DIRECTIONS) as (keyof typeof DIRECTIONS)[];
  const action = extensions.ferlaneShortcuts?.actionForEvent(event, ids);
  if (action) return DIRECTIONS[action];
  // Forwarded from the detached inspector, whatever the user's own bindings are.
  const isForwarded = !event.isTrusted && event.metaKey;
  return (isForwarded && Object.values(DIRECTIONS).find((direction) => direction === event.key)) || null;
}

function isBusyElsewhere(event: KeyboardEvent, inspectorPopout: boolean): boolean {
  if (!inspectorPopout && document.querySelector('.app-shell.page-mode')) return true;
  const isTyping = event.target instanceof Element && event.target.closest(TYPING_PLACES) !== null;
  return isTyping && !event.ctrlKey && !event.metaKey;
}

function navigate(
  { state }: WorkspaceContext,
  deps: InspectorNavigationDependencies,
  event: KeyboardEvent,
  direction: Direction,
): void {
  deps.commitPendingInspectorEditBeforeAssetNavigation();
  const isShowcase = deps.grid.classList.contains('showcase-view');
  const items = [...deps.grid.querySelectorAll<HTMLElement>(isShowcase ? '.showcase-thumb' : '.asset-card')];
  const current = items.findIndex((item) => indexOf(item) === state.selection.index);
  if (current < 0) return;
  take(event);

  const next = isSideways(direction)
    ? neighbour(items, current, direction === 'ArrowLeft' ? -1 : 1, isShowcase)
    : nearestInNextRow(items, current, direction === 'ArrowUp' ? -1 : 1);
  if (!next) return;
  deps.applyAssetSelection(assetIndex(indexOf(next)));
  for (const control of document.querySelectorAll<HTMLElement>('#metadata-panel [data-nav-dirty]')) {
    delete control.dataset.navDirty;
  }
  next.focus({ preventScroll: true });
  next.scrollIntoView({ block: 'nearest', inline: 'nearest' });
}

function take(event: KeyboardEvent): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

const indexOf = (item: HTMLElement) => Number(item.dataset.assetIndex ?? item.dataset.showcaseIndex);
const isSideways = (direction: Direction) => direction === 'ArrowLeft' || direction === 'ArrowRight';

function neighbour(items: HTMLElement[], current: number, step: number, isRound: boolean): HTMLElement | undefined {
  const next = current + step;
  return items[isRound ? (next + items.length) % items.length : next];
}

/** The item of the row above or below whose centre is nearest; of two equally near ones the left. */
function nearestInNextRow(items: HTMLElement[], current: number, step: number): HTMLElement | undefined {
  const places = items.map((item) => item.getBoundingClientRect());
  const rows: { top: number; members: number[] }[] = [];
  for (const [index, { top }] of places.entries()) {
    const row = rows.find((known) => Math.abs(known.top - top) < SAME_ROW_PX);
    if (row) row.members.push(index);
    else rows.push({ top, members: [index] });
  }
  const centre = (index: number) => (places[index]?.left ?? 0) + (places[index]?.width ?? 0) / 2;
  const distance = (index: number) => Math.abs(centre(index) - centre(current));
  const members = rows[rows.findIndex(({ members }) => members.includes(current)) + step]?.members ?? [];
  const nearest = members.reduce((best, index) => (distance(index) < distance(best) ? index : best), members[0] ?? -1);
  return items[nearest];
}
