import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import type { GalleryDependencies } from '../dependencies.ts';
import type { GalleryController } from '../types.ts';

/** How many more assets the gallery draws at a time. */
export const PAGE_SIZE = 100;
const DELAY_MS = 350;

/** The row at the end of a page: reaching it, or its button, draws the next page. */
export function createLoadMore(
  { state, actions }: Pick<WorkspaceContext, 'state' | 'actions'>,
  deps: Pick<GalleryDependencies, 'grid' | 'assetWorkspace'>,
  { getVisibleAssets }: Pick<GalleryController, 'getVisibleAssets'>,
) {
  const { paging, scan } = state;

  function append(pageLength: number): void {
    const label = element('span', {}, ui`Load next ${PAGE_SIZE} assets`);
    const button = element('button', { type: 'button', className: 'button' }, ui('Load more'));
    const row = element(
      'div',
      { className: 'asset-load-more', role: 'status', 'aria-live': 'polite' },
      element('span', { className: 'spinner', 'aria-hidden': 'true' }),
      label,
      button,
    );
    const request = () => loadNext(row, label, pageLength);
    button.addEventListener('click', request);
    deps.grid.append(row);
    paging.showMoreObserver = new IntersectionObserver(
      (entries) => {
        if (entries.some(({ isIntersecting }) => isIntersecting)) request();
      },
      { root: deps.assetWorkspace, threshold: 0.1 },
    );
    paging.showMoreObserver.observe(row);
  }

  function loadNext(row: HTMLElement, label: HTMLElement, pageLength: number): void {
    if (paging.showMoreLoading) return;
    // The active asset may have drawn the page out beyond its limit.
    paging.visibleLimit = Math.max(paging.visibleLimit, pageLength);
    if (getVisibleAssets().length <= pageLength) {
      if (scan.scanComplete) {
        row.remove();
      } else {
        paging.showMoreWaitingForScan = true;
        label.textContent = ui('Finding more assets…');
      }
      return;
    }
    paging.showMoreLoading = true;
    row.classList.add('loading');
    label.textContent = ui('Loading next batch…');
    paging.showMoreTimer = setTimeout(() => {
      paging.showMoreTimer = null;
      if (!row.isConnected) return;
      paging.visibleLimit += PAGE_SIZE;
      actions.renderGrid();
    }, DELAY_MS);
  }

  /** Before each rendering: what the last page still waited for is void. */
  function stop(): void {
    paging.showMoreObserver?.disconnect();
    if (paging.showMoreTimer) clearTimeout(paging.showMoreTimer);
    Object.assign(paging, { showMoreObserver: null, showMoreTimer: null, showMoreLoading: false });
  }

  return { append, stop };
}
