import { ui } from '../../../shared/ui.ts';
import type { Query, WorkspaceContext } from '../../runtime/context.ts';
import { element, icon } from '../../runtime/elements.ts';
import { readStored } from '../../runtime/page-storage.ts';
import { connectHeaderMenus } from './header-menus.ts';
import { createThumbnailSizeRange } from './pictures/thumbnail-size.ts';
import type { GalleryController } from './types.ts';

export interface ViewControlsDependencies
  extends Pick<
    GalleryController,
    'focusSelectedAsset' | 'scheduleVisiblePreviewUpgrade' | 'syncSortMenu' | 'syncRibbonLayout'
  > {
  $: Query;
  grid: HTMLElement;
}

/** The controls above the gallery: thumbnail size, views, sort and filter menus, agency ribbons. */
export function createViewControls(context: WorkspaceContext, deps: ViewControlsDependencies): void {
  connectThumbnailSize(context, deps);
  connectViews(context, deps);
  connectHeaderMenus(context, deps);
  connectRibbonToggle(context, deps);
}

function connectThumbnailSize({ state, actions }: WorkspaceContext, deps: ViewControlsDependencies): void {
  const control = deps.$<HTMLInputElement>('#thumbnail-size');
  if (!control) return;
  const stored = Number(localStorage.getItem('ferlane.thumbnailSize') ?? Number.NaN);
  if (stored >= Number(control.min) && stored <= Number(control.max)) control.value = String(stored);

  let frame = 0;
  const redraw = () => {
    actions.renderGrid();
    deps.scheduleVisiblePreviewUpgrade();
  };
  control.addEventListener('input', () => {
    deps.grid.style.setProperty('--thumb-size', `${control.value}px`);
    localStorage.setItem('ferlane.thumbnailSize', control.value);
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(redraw);
  });
  state.view.thumbnailControl = control;
  state.view.setThumbnailSize = createThumbnailSizeRange({ control, grid: deps.grid, onResize: redraw });
}

function connectViews({ state, actions }: WorkspaceContext, deps: ViewControlsDependencies): void {
  const [rows, list] = deps.$('.view-tools')?.querySelectorAll('button') ?? [];
  if (!rows || !list) return;
  rows.classList.add('justified-grid-toggle');
  rows.title = ui('Straight-row grid layout');
  rows.replaceChildren(icon('rows'));
  const showcase = element('button', { type: 'button', className: 'icon-btn' }, '▣');
  list.after(showcase);

  const names = [ui('Straight-row grid view'), ui('List view'), ui('Viewer with filmstrip')];
  const buttons = [rows, list, showcase];
  for (const [mode, button] of buttons.entries()) {
    button.setAttribute('aria-label', names[mode] ?? '');
    button.addEventListener('click', (event) => {
      actions.setViewMode(mode, true);
      // The mouse wants to go on with the photos, whoever pressed a key perhaps with the next button.
      if (event.detail > 0) deps.focusSelectedAsset();
    });
  }
  state.view.allViewButtons = buttons;
  state.view.initialView = storedChoice('ferlane.viewMode', buttons);
  actions.setViewMode(state.view.initialView, false);
}

function connectRibbonToggle({ state }: WorkspaceContext, deps: ViewControlsDependencies): void {
  const { view } = state;
  const button = element('button', { type: 'button', className: 'icon-btn ribbon-layout-toggle' }, icon('ribbon'));
  view.filterButton?.after(button);
  view.ribbonLayoutButton = button;
  view.ribbonLayoutModes = [
    ui('Standard agency ribbon'),
    ui('Agency dots with full names'),
    ui('Agency dots with abbreviations'),
    ui('No agency ribbon'),
  ];
  view.ribbonLayoutMode = storedChoice('ferlane.ribbonLayoutMode', view.ribbonLayoutModes);
  deps.syncRibbonLayout();
  button.addEventListener('click', () => {
    view.ribbonLayoutMode = (view.ribbonLayoutMode + 1) % view.ribbonLayoutModes.length;
    localStorage.setItem('ferlane.ribbonLayoutMode', String(view.ribbonLayoutMode));
    deps.syncRibbonLayout();
  });
}

/** The place of the stored choice among the choices there are; the first of them otherwise. */
function storedChoice(key: string, choices: readonly unknown[]): number {
  const stored = readStored(key);
  return typeof stored === 'number' && stored in choices ? stored : 0;
}
