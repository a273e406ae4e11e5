import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element, ownWords } from '../../../runtime/elements.ts';
import type { GalleryDependencies } from '../dependencies.ts';
import { type AssetFilter, assetFilters } from './asset-filters.ts';
import { changedChoice, type FilterEntry, filterEntry } from './filter-entry.ts';

/** Fills the Filter popover with plain lists, and counts the active filters on its button. */
export function createFilterMenu(
  { actions, extensions, state }: Pick<WorkspaceContext, 'actions' | 'extensions' | 'state'>,
  deps: GalleryDependencies,
): () => void {
  const { view, workspace } = state;

  function renderAll(): void {
    actions.renderGrid();
    actions.syncFilterMenu();
  }

  /** Choices that a set holds as long as they pass. */
  function setEntries<Value extends string>(
    filter: AssetFilter,
    chosen: Set<Value>,
    names: readonly { value: Value; name: FilterEntry['name'] }[],
  ): HTMLElement[] {
    return names.map(({ value, name }) =>
      filterEntry(filter, { value, name, isChecked: chosen.has(value) }, (_, isChecked) => {
        if (isChecked) chosen.add(value);
        else chosen.delete(value);
        renderAll();
      }),
    );
  }

  function typeEntries(): HTMLElement[] {
    const { filterTypes } = workspace;
    const types = [...new Set(state.assets.items.map(({ type }) => type))].sort();
    return types.map((type) =>
      filterEntry(
        assetFilters.type,
        { value: type, name: ownWords(type), isChecked: filterTypes?.has(type) ?? true },
        (_, isChecked) => {
          workspace.filterTypes = changedChoice(workspace.filterTypes, types, type, isChecked);
          renderAll();
        },
      ),
    );
  }

  function clearButton(): HTMLElement {
    const button = element('button', { type: 'button', className: 'button asset-clear-filters' }, ui('Clear filters'));
    button.addEventListener('click', () => {
      for (const filter of Object.values(assetFilters)) filter.reset(workspace, deps);
      actions.syncFilterMenu();
      actions.renderGrid();
    });
    return button;
  }

  function syncButton(): void {
    const active = Object.values(assetFilters).filter((filter) => !filter.isFull(workspace, deps)).length;
    if (view.filterButton) view.filterButton.textContent = active ? ui`☷ Filter · ${active}` : ui('☷ Filter');
  }

  return () => {
    const { media, type, agency, status } = assetFilters;
    const kinds = [
      { value: 'image', name: ui('Images') },
      { value: 'video', name: ui('Videos') },
    ];
    const agencies = deps.agencyNames.map((name) => ({ value: name, name: ownWords(name) }));
    const statuses = deps.agencyDeliveryStatuses.map((name) => ({ value: name, name }));
    view.filterMenu?.replaceChildren(
      heading(media),
      ...setEntries(media, workspace.filterKinds, kinds),
      heading(type),
      ...typeEntries(),
      heading(agency),
      ...setEntries(agency, workspace.filterAgencies, agencies),
      heading(status),
      ...setEntries(status, workspace.filterMetadata, statuses),
      clearButton(),
    );
    syncButton();
    extensions.renderColorGroupFilters?.();
  };
}

const heading = ({ title }: AssetFilter) => element('h3', {}, title);
