import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element, setText } from '../../../runtime/elements.ts';
import { sortModeNamed, sortModes } from './sorted-assets.ts';

/** Fills the Sort popover, and names the current mode on its button. */
export function createSortMenu({ actions, state }: Pick<WorkspaceContext, 'actions' | 'state'>): () => void {
  const { view, workspace } = state;

  function syncSortMenu(): void {
    const { label } = sortModeNamed(workspace.sortMode);
    if (view.sortButton) nameOrder(view.sortButton, label);
    view.sortMenu?.replaceChildren(...sortModes.map(option));
  }

  function option({ name, label }: { name: string; label: string }): HTMLElement {
    const isCurrent = name === workspace.sortMode;
    const button = element(
      'button',
      { type: 'button', className: 'menu-item', 'aria-pressed': String(isCurrent) },
      label,
    );
    button.classList.toggle('selected', isCurrent);
    button.addEventListener('click', () => choose(name));
    return button;
  }

  function choose(name: string): void {
    workspace.sortMode = name;
    syncSortMenu();
    if (view.sortMenu) view.sortMenu.hidden = true;
    view.sortButton?.focus({ preventScroll: true });
    actions.renderGrid();
  }

  return syncSortMenu;
}

function nameOrder(button: HTMLElement, label: string): void {
  button.title = ui`Sort: ${label}`;
  setText(button.lastElementChild ?? button, ui`Sort: ${label}⌄`);
}
