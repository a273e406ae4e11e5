import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { afterNextFrame } from '../../../runtime/after-frame.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { activeAsset } from '../../../state/selected-assets.ts';
import type { GalleryDependencies } from '../dependencies.ts';
import { type CardThumbnails, pictureIn } from '../pictures/card-thumbnails.ts';
import type { DrawnCards } from './drawn-cards.ts';
import { createDrawnParts, type Part, type PartPlan } from './drawn-parts.ts';
import { type GridMetrics, groupIntoRows, measureGrid, rowHeight } from './justified-rows.ts';
import { keepPlace } from './kept-place.ts';

/** What a card needs beside its picture's height, until one has been drawn. */
const FOOTER_HEIGHT = 24;
/** Too little for the agencies' names. */
const NARROW = 150;
const FOOTERS_MS = 4;
/** Cards of the list view that are drawn together. */
const LISTED_TOGETHER = 5;

/** Draws a page of cards as justified rows or as a list, and keeps rows even when shapes change. */
export function createCardLayout(
  context: Pick<WorkspaceContext, 'state'>,
  deps: Pick<GalleryDependencies, 'grid' | 'assetWorkspace' | 'markDrawnItems'>,
  cards: DrawnCards,
  thumbnails: Pick<
    CardThumbnails,
    'prioritizeStarted' | 'prepareObservers' | 'observeThumbnail' | 'isObserved' | 'requestNearbyAgain'
  >,
) {
  const { assets } = context.state;
  const filledRows = new WeakSet<Element>();
  const boxes = new WeakMap<Element, string>();
  const rows = createDrawnParts(context, {
    className: 'asset-row',
    side: 'height',
    getHost: () => deps.grid,
    getScroller: () => deps.assetWorkspace,
    itemFor(asset, index, present, isSeen) {
      const card = present ?? cards.create(asset);
      cards.update(card, asset, index);
      if (present && isSeen) cards.updateFooter(card, asset);
      else if (present) updateFooterSoon(card);
      return card;
    },
    onDrawn: takeRow,
    onLateItems: () => deps.markDrawnItems(),
  });
  /** Cards off the screen whose footers may be out of date. */
  const waiting = new Set<HTMLElement>();
  let isFollowingScrolling = false;
  let shownMetrics: GridMetrics | null = null;
  let groupedSize = '';
  let footerHeight = FOOTER_HEIGHT;

  const isJustified = () => deps.grid.classList.contains('justified-grid');
  const assetOf = (card: HTMLElement) => assets.items[Number(card.dataset.assetIndex)];

  function updateFooterSoon(card: HTMLElement): void {
    if (waiting.size === 0) afterNextFrame(updateWaiting);
    waiting.add(card);
  }

  /** A few after each frame. */
  function updateWaiting(): void {
    const end = performance.now() + FOOTERS_MS;
    for (const card of waiting) {
      if (performance.now() > end) {
        afterNextFrame(updateWaiting);
        return;
      }
      waiting.delete(card);
      const asset = card.isConnected && assetOf(card);
      if (asset) cards.updateFooter(card, asset);
    }
  }

  function renderLightGrid(list: AssetRecord[]): void {
    const metrics = measure();
    // Rows above the screen that change their height would move what is on it.
    if (deps.assetWorkspace.scrollTop === 0) footerHeight = measureFooter() ?? footerHeight;
    thumbnails.prioritizeStarted();
    thumbnails.prepareObservers();
    deps.grid.dataset.groupedWidth = String(metrics.clientWidth);
    const show = () => rows.show(isJustified() ? justifiedRows(list, metrics) : listedRows(list, metrics));
    const size = `${metrics.clientWidth} ${metrics.thumbnailSize}`;
    if (size === groupedSize) show();
    else inPlace(show);
    groupedSize = size;
    thumbnails.requestNearbyAgain();
    if (isFollowingScrolling) return;
    isFollowingScrolling = true;
    deps.assetWorkspace.addEventListener('scroll', drawNearby, { passive: true });
  }

  function inPlace(change: () => void): void {
    keepPlace({ scroller: deps.assetWorkspace, rows, assetOf, active: activeAsset(context.state) }, change);
  }

  function justifiedRows(list: AssetRecord[], metrics: GridMetrics): PartPlan[] {
    return groupIntoRows(list, cards.ratioFor, metrics).map(({ items, isFilled }) => {
      const height = rowHeight(items.map(cards.ratioFor), isFilled, metrics);
      return { assets: items, isFilled, length: Math.round(height) + footerHeight };
    });
  }

  /** With ten agencies it is higher than the picture: rows that were taken for lower ones would be drawn in vain. */
  function measureFooter(): number | undefined {
    const [card] = rows.drawnItems();
    const [row, picture] = [card?.parentElement, card?.firstElementChild];
    if (!isJustified() || !row?.clientHeight || !picture) return undefined;
    return row.clientHeight - picture.clientHeight;
  }

  function listedRows(list: AssetRecord[], { thumbnailSize }: GridMetrics): PartPlan[] {
    return Array.from({ length: Math.ceil(list.length / LISTED_TOGETHER) }, (_, row) => {
      const members = list.slice(row * LISTED_TOGETHER, (row + 1) * LISTED_TOGETHER);
      return { assets: members, length: members.length * (thumbnailSize + FOOTER_HEIGHT) };
    });
  }

  function takeRow({ element, assets: members, isFilled }: Part, items: HTMLElement[]): void {
    if (isFilled) filledRows.add(element);
    else filledRows.delete(element);
    layOut(element, items);
    items.forEach((card, position) => {
      const image = thumbnails.isObserved(card) ? null : pictureIn(card);
      if (image) thumbnails.observeThumbnail(image, members[position] as AssetRecord, card);
    });
  }

  /** Draws the cards that have come near the screen. */
  function drawNearby(): void {
    if (!deps.grid.classList.contains('showcase-view')) rows.update();
  }

  function layOut(row: Element, items = [...row.children] as HTMLElement[]): void {
    const metrics = shownMetrics ?? measure();
    if (!isJustified()) {
      for (const card of items) setBox(card, null, metrics.thumbnailSize);
      return;
    }
    const ratios = items.map(cards.ratioOf);
    const height = rowHeight(ratios, filledRows.has(row), metrics);
    items.forEach((card, position) => {
      setBox(card, (ratios[position] ?? 0) * height, height);
    });
  }

  function setBox(card: HTMLElement, width: number | null, height: number): void {
    const box = `${width} ${height}`;
    if (boxes.get(card) === box) return;
    boxes.set(card, box);
    card.style.width = width === null ? '' : `${width}px`;
    card.classList.toggle('narrow', width !== null && width < NARROW);
    const media = card.firstElementChild;
    if (!(media instanceof HTMLElement)) return;
    media.style.height = `${height}px`;
    media.style.flexBasis = `${height}px`;
  }

  /** At each rendering and each change of the gallery's size: in between, drawn cards would have to be laid out first. */
  function measure(): GridMetrics {
    const measured = measureGrid(deps.grid);
    // While another page hides the gallery, its cards stay as it will find them.
    if (measured.clientWidth > 0) shownMetrics = measured;
    else if (shownMetrics) shownMetrics = { ...shownMetrics, thumbnailSize: measured.thumbnailSize };
    return shownMetrics ?? measured;
  }

  function setCardMediaRatioBase(card: HTMLElement, media: HTMLImageElement | HTMLVideoElement): void {
    const isVideo = media instanceof HTMLVideoElement;
    const width = isVideo ? media.videoWidth : media.naturalWidth;
    const height = isVideo ? media.videoHeight : media.naturalHeight;
    if (cards.learnRatio(card, width, height) && card.parentElement) layOut(card.parentElement);
  }

  /** Brings an asset's card, if it has one, up to date where it stands, without grouping the rows anew. */
  function refreshCard(asset: AssetRecord): void {
    const card = rows.itemOf(asset);
    if (!card) return;
    cards.update(card, asset, Number(card.dataset.assetIndex));
    if (card.parentElement) layOut(card.parentElement);
    cards.updateFooter(card, asset);
  }

  return {
    rows,
    renderLightGrid,
    drawNearby,
    setCardMediaRatioBase,
    refreshCard,
    inPlace,
    /** Fits the cards to the gallery as it is now. */
    resizeCards(): void {
      measure();
      inPlace(() => {
        for (const row of new Set(rows.drawnItems().map((card) => card.parentElement))) if (row) layOut(row);
      });
      drawNearby();
    },
    refreshFooters(): void {
      for (const card of rows.drawnItems()) {
        const asset = assetOf(card);
        if (asset) cards.updateFooter(card, asset);
      }
    },
  };
}
