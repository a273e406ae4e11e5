import type { Query, WorkspaceContext } from '../../runtime/context.ts';
import { element } from '../../runtime/elements.ts';
import { moveThroughMenu } from './floating-menu.ts';
import { fitSortButton } from './sort-button.ts';
import type { GalleryController } from './types.ts';

interface Dependencies extends Pick<GalleryController, 'syncSortMenu'> {
  $: Query;
}

/** The number of selected assets, and the sort and filter menus below their buttons. One menu is open at most. */
export function connectHeaderMenus({ state, actions }: WorkspaceContext, deps: Dependencies): void {
  const { view } = state;
  const header = deps.$('.header-actions');
  const [sortButton, filterButton] = header?.querySelectorAll<HTMLButtonElement>('.secondary') ?? [];
  if (!header || !sortButton || !filterButton) return;
  const sortMenu = element('div', { className: 'popover asset-popover sort-popover', hidden: true });
  const filterMenu = element('div', { className: 'popover asset-popover filter-popover', hidden: true });
  const selectionCount = element('span', { className: 'selection-count', role: 'status', hidden: true });
  const menus = new Map([
    [sortButton, sortMenu],
    [filterButton, filterMenu],
  ]);
  header.prepend(selectionCount);
  fitSortButton(header, sortButton, selectionCount);
  header.append(sortMenu, filterMenu);
  Object.assign(view, { sortButton, filterButton, sortMenu, filterMenu, selectionCount });
  deps.syncSortMenu();
  actions.syncFilterMenu();

  function show(shown: HTMLElement | null): void {
    for (const menu of menus.values()) menu.hidden = menu !== shown;
    tellWhichIsOpen();
  }

  function tellWhichIsOpen(): void {
    for (const [button, menu] of menus) button.setAttribute('aria-expanded', String(!menu.hidden));
  }

  for (const [button, menu] of menus) {
    button.setAttribute('aria-haspopup', 'dialog');
    button.addEventListener('click', ({ detail }) => {
      const isOpening = menu.hidden;
      if (isOpening && menu === filterMenu) actions.syncFilterMenu();
      show(isOpening ? menu : null);
      // Opened with the keyboard, it goes on in the menu.
      if (isOpening && detail === 0) menu.querySelector<HTMLElement>('[aria-pressed=true], summary')?.focus();
    });
    menu.addEventListener('click', tellWhichIsOpen);
  }
  tellWhichIsOpen();
  // Ahead of the entries, which may be drawn anew by their own click, and of buttons that keep it to themselves.
  document.addEventListener(
    'click',
    ({ target }) => {
      if (!(target instanceof Node && header.contains(target))) show(null);
    },
    true,
  );
  header.addEventListener('keydown', (event) => {
    const open = [...menus.values()].find((menu) => !menu.hidden);
    if (!open || !moveThroughMenu(open, event.key)) return;
    event.preventDefault();
    event.stopPropagation();
  });
  // Wherever the focus is: an entry that is drawn anew may have lost it.
  document.addEventListener('keydown', (event) => {
    const open = [...menus].find(([, menu]) => !menu.hidden);
    if (!open || event.key !== 'Escape' || event.defaultPrevented) return;
    event.preventDefault();
    show(null);
    open[0].focus();
  });
}
