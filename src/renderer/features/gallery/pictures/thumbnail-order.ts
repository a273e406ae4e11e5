/*
 * Sorts the wanted pictures by where their cards stand at that moment, and passes their paths on
 * only when they differ from the list sent last.
 */
import type { WorkspaceApi } from '../../../../shared/bridge/workspace.ts';
import { compareRanks, rankThumbnail, type VerticalSpan } from './thumbnail-rank.ts';
import type { ThumbnailState } from './thumbnail-state.ts';

interface Dependencies {
  api: Partial<Pick<WorkspaceApi, 'setThumbnailPriorityOrder'>>;
  getViewport(): VerticalSpan | null;
  getScrollTop?(): number;
}

/** Puts the pictures in order, the most urgent first, and tells the main process. */
export function createThumbnailOrder({ api, getViewport, getScrollTop = () => 0 }: Dependencies) {
  let scrollTop = 0;
  let isScrollingDown = true;
  let sent: string[] = [];

  return (wanted: ThumbnailState[]): ThumbnailState[] => {
    const now = getScrollTop();
    // An unchanged position keeps the last direction, so a pause in scrolling does not turn the
    // order round.
    if (now !== scrollTop) isScrollingDown = now > scrollTop;
    scrollTop = now;
    const viewport = getViewport();
    const ordered = wanted
      .map((state) => ({ state, rank: rankThumbnail(state.card.getBoundingClientRect(), viewport, isScrollingDown) }))
      .sort((a, b) => compareRanks(a.rank, b.rank))
      .map(({ state }) => state);
    // A file shown on two cards is named once, at the more urgent of its places.
    tell([...new Set(ordered.map((state) => state.asset.path))]);
    return ordered;
  };

  function tell(paths: string[]): void {
    if (paths.length === sent.length && paths.every((path, index) => path === sent[index])) return;
    sent = paths;
    void api.setThumbnailPriorityOrder?.(paths).catch(() => {});
  }
}
