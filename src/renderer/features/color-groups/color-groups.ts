/*
 * Connects the user's named colours to the settings panel, the inspector and the grid. The list is
 * the shared state: filter, settings card, menu and corner painter are built around it, and a
 * change to it comes back through showChange, which brings them up to date. Where the keyword
 * panel or the inspector's star is absent, nothing is set up and the two extension functions stay
 * unset.
 */
import type { ColorGroup } from '../../../shared/records/asset.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { watchColorGroupCorners } from './color-group-corners.ts';
import { createColorGroupFilter } from './color-group-filter.ts';
import { createColorGroupList } from './color-group-list.ts';
import { createColorGroupMenu } from './color-group-menu.ts';
import { createColorGroupSettings } from './color-group-settings.ts';

declare module '../../runtime/context.ts' {
  interface WorkspaceExtensions {
    /** The user's named colours. Without them every asset counts as having none. */
    getAssetColorGroups?: () => readonly ColorGroup[];
    /** Adds their choice to the Filter popover. */
    renderColorGroupFilters?: () => void;
  }
}

/** Named colours by which the user sorts assets: set up, given to assets, shown on cards, filtered by. */
export function initialize(context: WorkspaceContext): void {
  const { actions, api, bindings, extensions } = context;
  const panel = document.getElementById('settings-panel-keywords');
  const star = document.querySelector('.inspector .favorite');
  if (!panel || !star) return;

  // showChange is hoisted and can be passed here, but it reads constants assigned further down and
  // would throw if called before them; hence list.load() comes after they are set.
  const list = createColorGroupList(api, showChange);
  const filter = createColorGroupFilter(context, list);
  extensions.getAssetColorGroups = list.groups;
  extensions.renderColorGroupFilters = filter.render;
  const settings = createColorGroupSettings(context, list);
  panel.append(settings.card);
  const menu = createColorGroupMenu(context, list, star);
  const paintCorners = watchColorGroupCorners(context, bindings.grid, list.find);

  function showChange(): void {
    settings.render();
    menu.close();
    menu.sync();
    filter.forgetDeleted();
    actions.syncFilterMenu();
    actions.renderGrid();
    paintCorners();
  }

  actions.extend('renderInspector', (previous) => () => {
    previous();
    menu.sync();
  });
  window.addEventListener('ferlane:inspector-layout-changed', menu.sync);
  list.load().catch(settings.showFailure);

  settings.render();
  paintCorners();
  menu.sync();
  actions.syncFilterMenu();
}
