import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import { type AssetFilter, assetFilters } from './asset-filters.ts';
import { addOnlyButtons, filterChip, readSections, sectionBlock } from './filter-sections.ts';

/** Folds the Filter popover's lists into sections, and shows every active filter above the gallery. */
export function initialize({ actions, bindings, state }: WorkspaceContext): void {
  const { filterButton: button, filterMenu: menu } = state.view;
  if (!button || !menu) return;

  const expanded = new Set<string>();
  const bar = element('div', { className: 'active-filter-bar', role: 'group', 'aria-label': ui('Active filters') });
  bar.hidden = true;
  bindings.grid.before(bar);
  menu.id = 'library-filter-menu';
  menu.classList.add('compact-filters');
  button.setAttribute('aria-controls', menu.id);

  function removeFilter(filter: AssetFilter): void {
    filter.reset(state.workspace, bindings);
    actions.syncFilterMenu();
    actions.renderGrid();
    (bar.querySelector('button') ?? button)?.focus({ preventScroll: true });
  }

  function fold(plain: HTMLElement): void {
    const sections = readSections(plain);
    const active = sections.filter(({ isActive }) => isActive);
    for (const section of sections) {
      addOnlyButtons(section, (value) => {
        section.showOnly(state.workspace, value);
        actions.renderGrid();
        actions.syncFilterMenu();
      });
    }
    const clear = plain.querySelector<HTMLButtonElement>('.asset-clear-filters');
    if (clear) {
      clear.textContent = ui('Clear all');
      clear.disabled = active.length === 0;
    }
    plain.replaceChildren(
      element('div', { className: 'filter-sections' }, ...sections.map((section) => sectionBlock(section, expanded))),
      element('footer', {}, clear),
    );
    bar.replaceChildren(...active.map((section) => filterChip(section, () => removeFilter(section))));
    bar.hidden = active.length === 0;
  }

  actions.extend('syncFilterMenu', (previous) => () => {
    const focused = focusedEntry(menu);
    const offset = menu.querySelector('.filter-sections')?.scrollTop ?? 0;
    previous();
    fold(menu);
    menu.querySelector('.filter-sections')?.scrollTo({ top: offset });
    focused?.(menu)?.focus({ preventScroll: true });
  });
  actions.syncFilterMenu();
}

/** How to find the checkbox in use again after the popover was rebuilt. */
function focusedEntry(menu: HTMLElement): ((rebuilt: HTMLElement) => HTMLElement | undefined) | null {
  const box = document.activeElement;
  if (!box || !menu.contains(box)) return null;
  const attribute = Object.values(assetFilters).find((filter) => box.hasAttribute(filter.attribute))?.attribute;
  if (!attribute) return null;
  const value = box.getAttribute(attribute);
  return (rebuilt) =>
    [...rebuilt.querySelectorAll<HTMLElement>(`[${attribute}]`)].find(
      (entry) => entry.getAttribute(attribute) === value,
    );
}
