import type { GalleryController } from '../features/gallery/types.ts';

type Cards = Pick<GalleryController, 'resizeCards' | 'scheduleVisiblePreviewUpgrade'> & { grid: HTMLElement };

/** Fits the cards to the gallery when its width changes, once in each frame; rows are grouped anew a little later. */
export function watchGalleryWidth(cards: Cards, scheduleRegroup: () => void): void {
  let frame = 0;
  let width = Number.NaN;
  const resizeCards = () => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => cards.resizeCards());
  };
  new ResizeObserver(() => {
    // Scrolling changes the height all the time.
    if (cards.grid.clientWidth === width) return;
    width = cards.grid.clientWidth;
    resizeCards();
    scheduleRegroup();
  }).observe(cards.grid);
  window.addEventListener('resize', () => {
    cards.scheduleVisiblePreviewUpgrade();
    resizeCards();
  });
}
