import { ui } from '../../shared/ui.ts';
import {
  drawnItems,
  focusItem,
  indexOfItem,
  isShowcase,
  neighbour,
  rowsOf,
} from '../features/selection/drawn-items.ts';
import type { SelectionController } from '../features/selection/types.ts';
import type { WorkspaceContext } from '../runtime/context.ts';
import { connectFieldSteps, isOtherText, selectText } from './field-steps.ts';
import type { ShortcutId } from './shortcut-definitions.ts';

interface InspectorNavigationDependencies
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

/**
 * Lets the user step to another asset while writing in the inspector. Runs before every other key handler;
 * in the detached window the keys are sent to the gallery's window.
 */
export function connectInspectorNavigation(context: WorkspaceContext, deps: InspectorNavigationDependencies): void {
  const fields = connectFieldSteps(deps.grid);
  document.addEventListener(
    'keydown',
    (event) => {
      const direction = pressedDirection(context, event);
      if (!direction || isBusyElsewhere(event, deps.inspectorPopout)) return;
      if (deps.inspectorPopout) {
        take(event);
        // The gallery's answer fills the form anew: what is being typed has to be saved before it.
        deps.commitPendingInspectorEditBeforeAssetNavigation();
        fields.leaveField()();
        context.state.inspector.awaitsGallery = true;
        context.api.requestGalleryNavigation(direction);
      } else {
        const goOn = fields.leaveField();
        if (navigate(context, deps, event, direction)) selectText(goOn());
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
  // There the keys step from word to word, and who types on must not write into the next asset.
  if (isOtherText(event.target)) return true;
  const isTyping = event.target instanceof Element && event.target.closest(TYPING_PLACES) !== null;
  return isTyping && !event.ctrlKey && !event.metaKey;
}

/** Says that there is no other asset in that direction, and leaves the text: the next one is not meant for this asset. */
export function stopAtEdge({ extensions }: Pick<WorkspaceContext, 'extensions'>): void {
  const focused = document.activeElement;
  if (focused instanceof HTMLElement && focused.closest('#metadata-panel')) focused.blur();
  if (document.querySelector('.edge-toast')) return;
  extensions.ferlaneNotify?.(ui('No more assets in this direction'), undefined, 'edge-toast');
}

/** Answers whether there was an asset in that direction. */
function navigate(
  context: WorkspaceContext,
  deps: InspectorNavigationDependencies,
  event: KeyboardEvent,
  direction: Direction,
): boolean {
  const { extensions, state } = context;
  deps.commitPendingInspectorEditBeforeAssetNavigation();
  const items = drawnItems(deps.grid);
  const current = items.find((item) => indexOfItem(item) === state.selection.index);
  if (!current) return false;
  take(event);

  const step = (from: HTMLElement) =>
    isSideways(direction)
      ? neighbour(items, from, direction === 'ArrowLeft' ? -1 : 1, isShowcase(deps.grid))
      : nearestInNextRow(items, from, direction === 'ArrowUp' ? -1 : 1);
  const isLocked = (item: HTMLElement) => extensions.isGenerating?.(state.assets.items[indexOfItem(item)]) === true;
  const next = nextWritable(current, step, isLocked);
  if (!next || next === current) {
    // The detached inspector, which has sent its key to the document, says so itself.
    if (event.target !== document) stopAtEdge(context);
    return false;
  }
  deps.applyAssetSelection(indexOfItem(next));
  for (const control of document.querySelectorAll<HTMLElement>('#metadata-panel [data-nav-dirty]')) {
    delete control.dataset.navDirty;
  }
  focusItem(next);
  return true;
}

/** Past all whose words are being generated; where nothing can be written, the next one can at least be read. */
function nextWritable(
  current: HTMLElement,
  step: (from: HTMLElement) => HTMLElement | undefined,
  isLocked: (item: HTMLElement) => boolean,
): HTMLElement | undefined {
  let next = step(current);
  while (next && next !== current && isLocked(next)) next = step(next);
  return next && next !== current ? next : step(current);
}

function take(event: KeyboardEvent): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

const isSideways = (direction: Direction) => direction === 'ArrowLeft' || direction === 'ArrowRight';

/** The item of the row above or below whose centre is nearest; of two equally near ones the left. */
function nearestInNextRow(items: HTMLElement[], current: HTMLElement, step: number): HTMLElement | undefined {
  const rows = rowsOf(items);
  const members = rows[rows.findIndex((row) => row.includes(current)) + step];
  const distance = (item: HTMLElement) => Math.abs(centreOf(item) - centreOf(current));
  return members?.reduce((best, item) => (distance(item) < distance(best) ? item : best));
}

function centreOf(item: HTMLElement): number {
  const { left, width } = item.getBoundingClientRect();
  return left + width / 2;
}
