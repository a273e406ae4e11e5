import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element, ownWords } from '../../runtime/elements.ts';
import { assetFilters } from '../gallery/filters/asset-filters.ts';
import { changedChoice, type FilterEntry, filterEntry } from '../gallery/filters/filter-entry.ts';
import type { ColorGroupList } from './color-group-list.ts';
import { colorSwatch } from './color-swatch.ts';

/** The Filter popover's choice of colour groups. */
export function createColorGroupFilter({ actions, state }: WorkspaceContext, list: ColorGroupList) {
  const { view, workspace } = state;

  function change(values: readonly string[], id: string, isChecked: boolean): void {
    workspace.filterColorGroups = changedChoice(workspace.filterColorGroups, values, id, isChecked);
    actions.renderGrid();
    actions.syncFilterMenu();
  }

  return {
    /** Adds the section, ahead of the button that clears the filters. */
    render(): void {
      const choices: Omit<FilterEntry, 'isChecked'>[] = [
        { value: '', name: ui('No color group'), swatch: colorSwatch() },
        ...list.groups().map(({ id, name, color }) => ({
          value: id,
          name: ownWords(name, 'color-group-name'),
          swatch: colorSwatch(color),
        })),
      ];
      const values = choices.map(({ value }) => value);
      const entries = choices.map((choice) => {
        const isChecked = workspace.filterColorGroups?.has(choice.value) ?? true;
        return filterEntry(assetFilters.color, { ...choice, isChecked }, (id, checked) => change(values, id, checked));
      });
      view.filterMenu
        ?.querySelector('.asset-clear-filters')
        ?.before(element('div', {}, element('h3', {}, assetFilters.color.title), ...entries));
    },

    /** Deleted groups leave the filter; one that was made of them alone, or kept only them out, ends. */
    forgetDeleted(): void {
      const chosen = workspace.filterColorGroups;
      if (!chosen) return;
      const known = ['', ...list.groups().map(({ id }) => id)];
      const left = known.filter((id) => chosen.has(id));
      const hasEnded = left.length === known.length || (left.length === 0 && chosen.size > 0);
      workspace.filterColorGroups = hasEnded ? null : new Set(left);
    },
  };
}
