/** What of a rectangle counts for the order of loading. */
export type VerticalSpan = Pick<DOMRect, 'top' | 'bottom'>;

/** Visible pictures come first, from the top down; then those that scrolling will show soonest. */
export function rankThumbnail(
  card: VerticalSpan | null,
  viewport: VerticalSpan | null,
  isScrollingDown: boolean,
): [number, number] {
  if (!card || !viewport) return [0, 0];
  const isAbove = card.bottom <= viewport.top;
  const isBelow = card.top >= viewport.bottom;
  if (!isAbove && !isBelow) return [0, Math.abs(card.top - viewport.top)];
  const distance = isAbove ? viewport.top - card.bottom : card.top - viewport.bottom;
  const isAhead = isBelow === isScrollingDown;
  return [1, distance + (isAhead ? 0 : Math.max(1, viewport.bottom - viewport.top))];
}

export const compareRanks = (a: [number, number], b: [number, number]): number => a[0] - b[0] || a[1] - b[1];
