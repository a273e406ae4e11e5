import type { AssetRecord } from '../../../../shared/records/asset.ts';
import type { DrawnParts } from './drawn-parts.ts';

interface Gallery {
  scroller: HTMLElement;
  rows: DrawnParts;
  assetOf(card: HTMLElement): AssetRecord | undefined;
  active: AssetRecord | undefined;
}

/**
 * Runs a change that moves every row, and scrolls along with what the user was looking at: the active asset or,
 * if it was not on the screen, the one in the middle. The top of the gallery is left only for the active asset.
 */
export function keepPlace({ scroller, rows, assetOf, active }: Gallery, change: () => void): void {
  const centre = middle(scroller);
  const isAtTop = scroller.scrollTop === 0;
  const activeCard = active && rows.itemOf(active);
  const isSeen = activeCard && Math.abs(middle(activeCard) - centre) < scroller.clientHeight / 2;
  const card = isSeen ? activeCard : isAtTop ? undefined : nearest(rows.drawnItems(), centre);
  const asset = card && assetOf(card);
  const before = card ? middle(card) : 0;
  change();
  if (!asset) return;
  if (isAtTop) {
    rows.itemOf(asset)?.scrollIntoView({ block: 'nearest' });
    return;
  }
  const follow = (place: HTMLElement | undefined) => {
    if (place) scroller.scrollTop += middle(place) - before;
  };
  // What was in the middle may have to be drawn again.
  follow(rows.partOf(asset));
  rows.update();
  follow(rows.itemOf(asset));
}

function middle(place: HTMLElement): number {
  const { top, bottom } = place.getBoundingClientRect();
  return (top + bottom) / 2;
}

function nearest(cards: readonly HTMLElement[], height: number): HTMLElement | undefined {
  const distances = cards.map((card) => Math.abs(middle(card) - height));
  return cards[distances.indexOf(Math.min(...distances))];
}
