import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { setText } from '../../../runtime/elements.ts';
import { assetIndex } from '../../../runtime/keys.ts';
import { activeAsset } from '../../../state/selected-assets.ts';
import type { GalleryDependencies } from '../dependencies.ts';
import { currentFolderNotice } from '../folder-notice.ts';
import type { GalleryController } from '../types.ts';
import { cardKey, type DrawnCards, setData } from './drawn-cards.ts';
import type { DrawnParts } from './drawn-parts.ts';
import { emptyNote } from './empty-note.ts';
import { createLoadMore } from './load-more.ts';

const REFRESH_DELAY_MS = 32;

type Drawing = Pick<
  GalleryController,
  'getVisibleAssets' | 'renderLightGrid' | 'renderLightShowcase' | 'focusSelectedAsset'
> &
  Pick<DrawnCards, 'update' | 'updateFooter'> & {
    /** What the current view shows. */
    getParts(): DrawnParts;
  };

/** Decides what is drawn: the first page of the visible assets, with the active one always among them. */
export function createPagedGrid(
  context: WorkspaceContext,
  deps: Pick<GalleryDependencies, '$' | 'grid' | 'assetWorkspace' | 'syncInspectorSelectionUI'>,
  drawing: Drawing,
) {
  const { state, actions } = context;
  const loadMore = createLoadMore(context, deps, drawing);
  const changed = new Set<string>();
  let refreshTimer: ReturnType<typeof setTimeout> | null = null;
  let isWaitingForForm = false;
  let showsMatches = false;

  const isShowcase = () => deps.grid.classList.contains('showcase-view');

  function renderGrid(): void {
    loadMore.stop();
    const hadFocus = deps.grid.contains(document.activeElement);
    const visible = drawing.getVisibleAssets();
    const isOtherAsset = keepActiveVisible(visible);
    const page = pageOf(visible);
    if (isShowcase()) {
      drawing.renderLightShowcase(page);
    } else {
      drawing.renderLightGrid(page);
      if (page.length < visible.length || !state.scan.scanComplete) loadMore.append(page.length);
      else if (page.length === 0 && isOpen()) deps.grid.append(emptyNote(state));
    }
    showMatches(visible.length);
    deps.syncInspectorSelectionUI(state.selection.index, state.selection.indexes);
    if (hadFocus) requestAnimationFrame(returnFocus);
    // A showcase draws it too, unless it is empty.
    if (isOtherAsset && (!isShowcase() || page.length === 0)) actions.renderInspector();
  }

  const isOpen = () => state.workspace.currentDirectory !== null || state.workspace.showingToRevise;

  /**
   * Answers whether another asset became the active one, which the inspector then has to show. Where nothing is
   * visible, none is: words would go to a photo that nobody sees.
   */
  function keepActiveVisible(visible: AssetRecord[]): boolean {
    const active = activeAsset(state);
    const [first] = visible;
    if (active ? !isHidden(active, visible) : !first) return false;
    const index = assetIndex(first ? state.assets.items.indexOf(first) : -1);
    Object.assign(state.selection, { index, anchor: index, indexes: new Set(first ? [index] : []) });
    return true;
  }

  const isHidden = (active: AssetRecord, visible: AssetRecord[]) => !visible.includes(active) && !waitsForForm();

  /** While the user is in the active asset's form, it stays active, visible or not. */
  function waitsForForm(): boolean {
    const panel = deps.$('#metadata-panel');
    if (!panel?.contains(document.activeElement)) return false;
    if (isWaitingForForm) return true;
    isWaitingForForm = true;
    const leave = ({ relatedTarget }: FocusEvent) => {
      if (relatedTarget instanceof Node && panel.contains(relatedTarget)) return;
      panel.removeEventListener('focusout', leave);
      isWaitingForForm = false;
      // After the handlers that save what was typed.
      setTimeout(() => actions.renderGrid());
    };
    panel.addEventListener('focusout', leave);
    return true;
  }

  function pageOf(visible: AssetRecord[]): AssetRecord[] {
    const active = activeAsset(state);
    const position = active ? visible.indexOf(active) : -1;
    return isShowcase() ? visible : visible.slice(0, Math.max(state.paging.visibleLimit, position + 1));
  }

  function showMatches(count: number): void {
    const { workspace, assets } = state;
    const subtitle = deps.$('#folder-subtitle');
    if (!subtitle || !isOpen()) return;
    const isComplete = count === assets.items.length;
    // The scan says how many it has found.
    if (isComplete && !state.scan.scanComplete && state.scan.scanHasVisibleAssets) return;
    if (!isComplete) workspace.folderNotice = null;
    const notice = currentFolderNotice(context);
    // "n assets marked for revision" stays until something is hidden.
    if (workspace.showingToRevise && isComplete && !showsMatches) return;
    showsMatches = workspace.showingToRevise && !isComplete;
    const directory = workspace.showingToRevise ? null : workspace.currentDirectory;
    const counted = workspace.folderAssetCounts.get(directory ?? '') ?? 0;
    setText(subtitle, notice ?? ui`${count} / ${Math.max(counted, assets.items.length)} assets match`);
  }

  function returnFocus(): void {
    if (!deps.grid.contains(document.activeElement)) drawing.focusSelectedAsset();
  }

  /** Gathers the changes of a moment into one pass over what is drawn. */
  function refreshMetadataGallery(asset: AssetRecord): void {
    changed.add(cardKey(asset));
    if (!refreshTimer) refreshTimer = setTimeout(refreshChanged, REFRESH_DELAY_MS);
  }

  function refreshChanged(): void {
    refreshTimer = null;
    const keys = new Set(changed);
    changed.clear();
    const page = pageOf(drawing.getVisibleAssets());
    if (!drawing.getParts().isShowing(page)) {
      actions.renderGrid();
      return;
    }
    for (const asset of page) if (keys.has(cardKey(asset))) refreshItem(asset);
  }

  function refreshItem(asset: AssetRecord): void {
    const item = drawing.getParts().itemOf(asset);
    if (!item) return;
    const group = asset.metadata?.colorGroupId ?? '';
    if (isShowcase()) setData(item, 'colorGroupId', group);
    else drawing.update(item, asset, Number(item.dataset.assetIndex));
    drawing.updateFooter(item, asset);
    const heroBox = asset === activeAsset(state) ? deps.$('#showcase-hero .showcase-media') : null;
    if (heroBox) setData(heroBox, 'colorGroupId', group);
  }

  return {
    renderGrid,
    refreshMetadataGallery,
    /** Counts the matches when search or filters hide an asset of a folder that has just been read. */
    showHidden() {
      const { length } = drawing.getVisibleAssets();
      if (length < state.assets.items.length) showMatches(length);
    },
    /** Whether the page still shows the current list. */
    isUpToDate() {
      const visible = drawing.getVisibleAssets();
      const active = activeAsset(state);
      return !(active && isHidden(active, visible)) && drawing.getParts().isShowing(pageOf(visible));
    },
  };
}
