import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { type CardThumbnails, pictureIn } from './card-thumbnails.ts';
import type { GalleryDependencies } from './dependencies.ts';
import { cardKey, type DrawnCards, setData } from './drawn-cards.ts';
import { type GridMetrics, groupIntoRows, measureGrid, rowHeight } from './justified-rows.ts';
import { placeChildren, removeAfter } from './place-children.ts';
import { createSlicedWork } from './sliced-work.ts';

/** A footer's usual height, for cards that were never on screen. */
const FOOTER_HEIGHT = 24;

export type CardLayout = ReturnType<typeof createCardLayout>;

/** Draws a page of cards as justified rows or as a list, and keeps rows even when shapes change. */
export function createCardLayout(
  { state }: Pick<WorkspaceContext, 'state'>,
  deps: Pick<GalleryDependencies, 'grid' | 'assetWorkspace'>,
  cards: DrawnCards,
  thumbnails: Pick<
    CardThumbnails,
    'prioritizeStarted' | 'prepareObservers' | 'observeThumbnail' | 'isObserved' | 'requestNearbyAgain'
  >,
) {
  const filledRows = new WeakSet<Element>();
  const boxes = new WeakMap<Element, string>();
  const footers = createSlicedWork((card: HTMLElement) => {
    const asset = assetOf(card);
    if (card.isConnected && asset) cards.updateFooter(card, asset);
  });
  /** The cards of the last rendering. */
  let drawn = new Map<string, HTMLElement | undefined>();
  let frameMetrics: GridMetrics | null = null;
  let shownMetrics: GridMetrics | null = null;

  const isJustified = () => deps.grid.classList.contains('justified-grid');
  const assetOf = (card: HTMLElement) => state.assets.items[Number(card.dataset.assetIndex)];

  /** Cards are kept by their asset, in place where they can, so that nothing flashes, stops or loses the focus. */
  function renderLightGrid(list: AssetRecord[]): void {
    const metrics = measureAfresh();
    thumbnails.prioritizeStarted();
    thumbnails.prepareObservers();
    const known = takeKnownCards(new Set(list.map(cardKey)));
    const onScreen = firstOnScreen([...known.values()]);
    const kept: HTMLElement[] = [];
    const indexes = new Map(state.assets.items.map((asset, index) => [asset, index]));
    const page = list.map((asset) => {
      const key = cardKey(asset);
      const present = key ? known.get(key) : undefined;
      if (present) kept.push(present);
      known.delete(key);
      const card = present ?? cards.create(asset);
      cards.update(card, asset, indexes.get(asset) ?? -1);
      return card;
    });
    drawn = new Map(list.map((asset, position) => [cardKey(asset), page[position]]));
    if (isJustified()) drawRows(page, metrics);
    else drawList(page, metrics);
    footers.replace(startingWith(onScreen, kept));
    list.forEach((asset, position) => {
      const card = page[position];
      const image = card && !thumbnails.isObserved(card) && pictureIn(card);
      if (card && image) thumbnails.observeThumbnail(image, asset, card);
    });
    thumbnails.requestNearbyAgain();
  }

  /** Cards lie one below the other, so a few looks find the first that reaches into the screen. */
  function firstOnScreen(known: HTMLElement[]): HTMLElement | undefined {
    const { top } = deps.assetWorkspace.getBoundingClientRect();
    let [from, to] = [0, known.length];
    while (from < to) {
      const middle = (from + to) >> 1;
      if ((known[middle]?.getBoundingClientRect().bottom ?? 0) < top) from = middle + 1;
      else to = middle;
    }
    return known[from];
  }

  /** The cards in the page by their asset, after those that the new page lacks have left it. */
  function takeKnownCards(wanted: ReadonlySet<string>): Map<string, HTMLElement> {
    const known = new Map<string, HTMLElement>();
    for (const card of deps.grid.querySelectorAll<HTMLElement>('.asset-card')) {
      const key = cards.keyOf(card);
      if (key && wanted.has(key) && !known.has(key)) known.set(key, card);
      else card.remove();
    }
    return known;
  }

  function drawRows(page: HTMLElement[], metrics: GridMetrics): void {
    const { grid } = deps;
    const present = [...grid.querySelectorAll<HTMLElement>(':scope > .asset-row')];
    setData(grid, 'groupedWidth', String(metrics.clientWidth));
    const rows = groupIntoRows(page, cards.ratioOf, metrics).map(({ items, isFilled }, position) => {
      const row = present[position] ?? document.createElement('div');
      row.className = 'asset-row';
      if (isFilled) filledRows.add(row);
      else filledRows.delete(row);
      return { row, items };
    });
    placeChildren(
      grid,
      rows.map(({ row }) => row),
    );
    for (const { row, items } of rows) {
      placeChildren(row, items);
      layOutRow(row, metrics, items);
    }
    removeAfter(grid, rows.length);
  }

  function drawList(page: HTMLElement[], metrics: GridMetrics): void {
    placeChildren(deps.grid, page);
    removeAfter(deps.grid, page.length);
    for (const card of page) layOutInList(card, metrics);
  }

  function layOutRow(row: Element, metrics: GridMetrics, items = [...row.querySelectorAll('.asset-card')]): void {
    const ratios = items.map(cards.ratioOf);
    const height = rowHeight(ratios, filledRows.has(row), metrics);
    items.forEach((card, position) => {
      setBox(card as HTMLElement, (ratios[position] ?? 0) * height, height);
    });
  }

  function layOutInList(card: HTMLElement, { thumbnailSize }: GridMetrics): void {
    setBox(card, null, thumbnailSize);
  }

  function setBox(card: HTMLElement, width: number | null, height: number): void {
    const box = `${width} ${height}`;
    if (boxes.get(card) === box) return;
    boxes.set(card, box);
    card.style.width = width === null ? '' : `${width}px`;
    card.style.containIntrinsicHeight = `auto ${Math.round(height) + FOOTER_HEIGHT}px`;
    const media = card.firstElementChild;
    if (!(media instanceof HTMLElement)) return;
    media.style.height = `${height}px`;
    media.style.flexBasis = `${height}px`;
  }

  function measureAfresh(): GridMetrics {
    if (!frameMetrics) {
      requestAnimationFrame(() => {
        frameMetrics = null;
      });
    }
    const measured = measureGrid(deps.grid);
    // While another page hides the gallery, its cards stay as it will find them.
    if (measured.clientWidth > 0) shownMetrics = measured;
    else if (shownMetrics) shownMetrics = { ...shownMetrics, thumbnailSize: measured.thumbnailSize };
    frameMetrics = shownMetrics ?? measured;
    return frameMetrics;
  }

  /** Pictures arrive in bursts: between them the page is measured once for each frame. */
  const measureOnce = () => frameMetrics ?? measureAfresh();

  function layoutJustifiedRow(row: Element | null | undefined): void {
    if (row?.isConnected && row.querySelector('.asset-card')) layOutRow(row, measureOnce());
  }

  function resizeAssetCard(card: HTMLElement): void {
    if (isJustified()) layoutJustifiedRow(card.closest('.asset-row'));
    else layOutInList(card, measureOnce());
  }

  function setCardMediaRatioBase(card: HTMLElement, media: HTMLImageElement | HTMLVideoElement): void {
    const isVideo = media instanceof HTMLVideoElement;
    const width = isVideo ? media.videoWidth : media.naturalWidth;
    const height = isVideo ? media.videoHeight : media.naturalHeight;
    if (cards.learnRatio(card, width, height)) resizeAssetCard(card);
  }

  /** Brings an asset's card, if it has one, up to date where it stands, without grouping the rows anew. */
  function refreshCard(asset: AssetRecord): void {
    const card = drawn.get(cardKey(asset));
    if (!card?.isConnected) return;
    cards.update(card, asset, Number(card.dataset.assetIndex));
    if (isJustified()) layoutJustifiedRow(card.closest('.asset-row'));
    cards.updateFooter(card, asset);
  }

  return {
    renderLightGrid,
    layoutJustifiedRow,
    resizeAssetCard,
    setCardMediaRatioBase,
    refreshCard,
    refreshFooters: () => footers.replace([...deps.grid.querySelectorAll<HTMLElement>('.asset-card')]),
  };
}

function startingWith<Item>(first: Item | undefined, items: Item[]): Item[] {
  const start = first === undefined ? -1 : items.indexOf(first);
  return start > 0 ? [...items.slice(start), ...items.slice(0, start)] : items;
}
