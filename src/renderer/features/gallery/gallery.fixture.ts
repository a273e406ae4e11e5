import { vi } from 'vitest';
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import { assetAt } from '../../../shared/records/asset.fixture.ts';
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { createRendererContext } from '../../runtime/create-context.ts';
import { element } from '../../runtime/elements.ts';
import { assetIndex } from '../../runtime/keys.ts';
import { createAssetLookup } from '../records/asset-lookup.ts';
import { createPageRecords } from '../records/page-records.ts';
import type { GalleryDependencies } from './dependencies.ts';
import { createGalleryController } from './gallery-controller.ts';

export const assetNamed = (name: string, more: Partial<AssetRecord> = {}): AssetRecord =>
  assetAt(`/Photos/${name}`, { technical: { width: 600, height: 400 }, ...more });

/** Stands for the page's own: everything observed is on screen, and told once. */
class EverythingVisible {
  private readonly told = new Set<Element>();
  constructor(private readonly tell: (entries: Partial<IntersectionObserverEntry>[]) => void) {}
  observe(target: Element): void {
    if (this.told.has(target) || target.matches('.asset-load-more')) return;
    this.told.add(target);
    this.tell([{ target, isIntersecting: true }]);
  }
  disconnect(): void {
    this.told.clear();
  }
}

/** A gallery in an empty page: the bridge answers nothing unless told, and every asset passes the filters. */
export function openGallery(assets: AssetRecord[], answers: Partial<WorkspaceApi> = {}) {
  document.body.innerHTML = `
    <main class="workspace" tabindex="-1"><span id="folder-subtitle"></span>
      <input id="search"><div id="asset-grid" class="justified-grid"></div></main>
    <div id="metadata-panel"><input id="title-input"></div><dialog></dialog>`;
  vi.stubGlobal('IntersectionObserver', EverythingVisible);
  const find = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector) as E;
  const bridge = new Proxy(answers as WorkspaceApi, {
    get: (target, name) => Reflect.get(target, name) ?? (async () => null),
  });
  const context = createRendererContext(bridge);
  const { state, actions } = context;
  const records = createPageRecords(createAssetLookup(state));
  state.assets.items = assets;
  // As after opening a folder: the user has chosen nothing yet.
  Object.assign(state.selection, { indexes: new Set([assetIndex(0)]), offered: { asset: assets[0], instead: [] } });
  state.paging.visibleLimit = 100;
  state.workspace.currentDirectory = '/Photos';
  const select = vi.fn((index: number) => {
    Object.assign(state.selection, { index, indexes: new Set([index]), offered: null });
  });
  const grid = find('#asset-grid');
  Object.defineProperty(grid, 'clientWidth', { value: 1200, configurable: true });
  grid.style.setProperty('--thumb-size', '200px');
  const deps: GalleryDependencies = {
    $: (selector) => document.querySelector(selector),
    grid,
    assetWorkspace: find('.workspace'),
    originalViewer: find('dialog'),
    thumbnailQueue: [],
    agencyNames: [],
    agencyDeliveryStatuses: [],
    agencyDeliveryStatus: () => 'To upload',
    filenameWarning: () => null,
    getAssetStatus: () => 'ready-to-upload',
    isAgencyIncluded: () => true,
    renderAgencyRibbon: (asset) => element('span', { className: 'ribbon' }, asset.metadata?.title ?? ''),
    applyAssetSelection: select,
    restoreDetachedInspectorSelection: () => false,
    syncInspectorSelectionUI: vi.fn(),
    markDrawnItems: vi.fn(),
    showMoveToast: vi.fn(),
  };
  const gallery = createGalleryController(context, deps);
  const renderInspector = vi.fn();
  actions.define('renderGrid', gallery.renderGrid);
  actions.define('renderInspector', renderInspector);
  actions.define('setCardMediaRatio', gallery.setCardMediaRatioBase);
  return {
    records,
    context,
    state,
    deps,
    gallery,
    grid,
    find,
    select,
    renderInspector,
    search(text: string) {
      find<HTMLInputElement>('#search').value = text;
      actions.renderGrid();
    },
    cards: () => [...grid.querySelectorAll<HTMLElement>('.asset-card')],
    names: () => [...grid.querySelectorAll<HTMLElement>('.asset-card')].map((card) => card.dataset.assetName),
  };
}
