import type { WorkspaceContext } from '../../runtime/context.ts';
import type { ShortcutId } from '../../shell/shortcut-definitions.ts';
import { drawnItems, focusItem, indexOfItem, isShowcase, neighbour, rowsOf } from './drawn-items.ts';
import type { SelectionController } from './types.ts';

interface ArrowKeyDependencies extends Pick<SelectionController, 'applyAssetSelection' | 'allowAssetArrowNavigation'> {
  grid: HTMLElement;
  assetWorkspace: HTMLElement;
}

type Direction = 'Left' | 'Right' | 'Up' | 'Down';

const ACTIONS = [
  'selectLeft',
  'selectRight',
  'selectUp',
  'selectDown',
  'assetLeft',
  'assetRight',
  'assetUp',
  'assetDown',
] as const satisfies ShortcutId[];

const EXTEND = { shiftKey: true, metaKey: false, ctrlKey: false };
/** They need the arrow keys themselves. */
const FIELDS = 'input, select, textarea, video, a';

/** Arrow keys step from asset to asset; the focus goes with them, so that the preview key works at once. */
export function connectArrowKeys(context: WorkspaceContext, deps: ArrowKeyDependencies): void {
  const { extensions, state } = context;

  function press(event: KeyboardEvent): void {
    const action = extensions.ferlaneShortcuts?.actionForEvent(event, ACTIONS);
    const { target } = event;
    if (!action || !(target instanceof Element) || target.closest(FIELDS) || !deps.grid.checkVisibility()) return;
    const extendsSelection = action.startsWith('select');
    const direction = action.replace(/^(select|asset)/, '') as Direction;
    const items = drawnItems(deps.grid);
    const active = items.find((item) => indexOfItem(item) === state.selection.index);
    const focused = items.find((item) => item === target);

    // The filmstrip goes round, and its own buttons are part of it.
    const isRound = isShowcase(deps.grid) && isSideways(direction);
    const isInShowcase = isRound && target.closest('#showcase-hero, .showcase-thumb') !== null;
    const isOnSurface =
      target === deps.assetWorkspace || target === document.body || target.closest('.content-header') !== null;
    if (!isInShowcase && (target.closest('button') || !(focused || isOnSurface))) return;
    const current = isRound && !extendsSelection ? active : (focused ?? active);
    if (!current) return;

    event.preventDefault();
    const next = isSideways(direction)
      ? neighbour(items, current, direction === 'Left' ? -1 : 1, isRound)
      : inNextRow(items, current, direction === 'Up' ? -1 : 1);
    // At the edge nothing happens, and the next press need not wait.
    if (!next || !deps.allowAssetArrowNavigation(event)) return;
    deps.applyAssetSelection(indexOfItem(next), extendsSelection ? EXTEND : undefined);
    focusItem(next);
  }

  deps.assetWorkspace.addEventListener('keydown', press);
  // What had the focus is gone, such as the button of a message.
  document.body.addEventListener('keydown', (event) => {
    if (event.target === document.body) press(event);
  });
}

const isSideways = (direction: Direction) => direction === 'Left' || direction === 'Right';

/** The one at the same place within the row above or below; a shorter row may have none. */
function inNextRow(items: HTMLElement[], current: HTMLElement, step: number) {
  const rows = rowsOf(items);
  const row = rows.findIndex((members) => members.includes(current));
  return rows[row + step]?.[rows[row]?.indexOf(current) ?? -1];
}
