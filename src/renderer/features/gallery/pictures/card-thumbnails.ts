import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { afterNextFrame } from '../../../runtime/after-frame.ts';
import { imageUrl } from '../../../runtime/asset-facts.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { activeAsset } from '../../../state/selected-assets.ts';
import type { GalleryDependencies } from '../dependencies.ts';
import type { PreviewImages } from './preview-images.ts';
import { createThumbnailLoader, type ThumbnailLoader } from './thumbnail-loader.ts';

const UPGRADE_DELAY_MS = 180;
const UPGRADE_MARGIN = 300;
const FILMSTRIP_MARGIN = 300;

export type CardThumbnails = ReturnType<typeof createCardThumbnails>;

/** Connects the pictures of cards and filmstrip with the scheduler, as they come near the screen and leave it. */
export function createCardThumbnails(
  { api, state, actions }: WorkspaceContext,
  deps: Pick<GalleryDependencies, '$' | 'grid' | 'assetWorkspace' | 'thumbnailQueue'>,
  images: Pick<PreviewImages, 'previewTierFor' | 'markImagePreviewUnavailable' | 'loadDisplayImage'>,
) {
  let loader: ThumbnailLoader | null = null;
  let nearby: IntersectionObserver | null = null;
  let faraway: IntersectionObserver | null = null;
  let observedMargin = '';
  let observed = new WeakSet<Element>();
  /** The cards close enough to need their pictures. */
  const near = new Set<Element>();
  /** The version of the file that each picture was asked for. */
  const requested = new WeakMap<HTMLImageElement, string>();
  let upgradeTimer: ReturnType<typeof setTimeout> | null = null;

  function scheduler(): ThumbnailLoader {
    loader ??= startLoader();
    return loader;
  }

  function startLoader(): ThumbnailLoader {
    const { assetWorkspace } = deps;
    const started = createThumbnailLoader({
      api,
      queue: deps.thumbnailQueue,
      getViewport: () => assetWorkspace.getBoundingClientRect(),
      getScrollTop: () => assetWorkspace.scrollTop,
      pixelsFor: wantedTier,
      unavailable: images.markImagePreviewUnavailable,
      requestFrame: afterNextFrame,
    });
    listenToPictures(started);
    assetWorkspace.addEventListener('scroll', started.prioritize, { passive: true });
    window.addEventListener('beforeunload', started.dispose, { once: true });
    return started;
  }

  /** The size that cards were given is as good as the measured one, which would lay out the page anew each time. */
  function wantedTier(_: HTMLImageElement, card: HTMLElement): number {
    const box = card.querySelector<HTMLElement>('.asset-media') ?? card;
    const given = Math.max(Number.parseFloat(card.style.width) || 0, Number.parseFloat(box.style.height) || 0);
    return images.previewTierFor(given || Math.max(box.offsetWidth, box.offsetHeight));
  }

  function requestCardThumbnail(image: HTMLImageElement, asset: AssetRecord, card: HTMLElement): void {
    requested.set(image, versionOf(asset));
    scheduler().request(image, asset, card);
  }

  /** Before a rendering: the margins follow the gallery's height. */
  function prepareObservers(inFilmstrip = false): void {
    const { assetWorkspace: root } = deps;
    const height = Math.max(1, root.clientHeight);
    const margin = `${height} ${inFilmstrip}`;
    if (margin === observedMargin) return;
    observedMargin = margin;
    nearby?.disconnect();
    faraway?.disconnect();
    near.clear();
    observed = new WeakSet();
    nearby = new IntersectionObserver(requestNearby, { root, ...margins(height * 0.25, inFilmstrip) });
    faraway = new IntersectionObserver(releaseFaraway, { root, ...margins(height * 0.5, inFilmstrip) });
  }

  function requestNearby(entries: IntersectionObserverEntry[]): void {
    for (const { isIntersecting, target } of entries) {
      if (isIntersecting) requestIn(target);
      else near.delete(target);
    }
  }

  function requestIn(card: Element): void {
    near.add(card);
    const [image, asset] = pictureOf(card);
    if (image && asset?.path) requestCardThumbnail(image, asset, card as HTMLElement);
  }

  const isRequested = (card: Element) => {
    const [image, asset] = pictureOf(card);
    if (!image) return true;
    const isLargeEnough = Number(image.dataset.requestedPixels) >= wantedTier(image, card as HTMLElement);
    return requested.get(image) === (asset && versionOf(asset)) && isLargeEnough;
  };

  /** After a rendering: cards that stayed may have grown, or stand for another version of their file. */
  function requestNearbyAgain(): void {
    for (const card of near) {
      if (!card.isConnected) near.delete(card);
      else if (!isRequested(card)) requestIn(card);
    }
  }

  function releaseFaraway(entries: IntersectionObserverEntry[]): void {
    for (const { isIntersecting, target } of entries) {
      const [image] = isIntersecting ? [] : pictureOf(target);
      if (image) loader?.release(image);
    }
  }

  function pictureOf(card: Element): [HTMLImageElement | null, AssetRecord | undefined] {
    const { assetIndex, showcaseIndex } = (card as HTMLElement).dataset;
    return [pictureIn(card), state.assets.items[Number(assetIndex ?? showcaseIndex)]];
  }

  /** The card is observed, not its picture: hiding a failed one must not end its retries. */
  function observeThumbnail(image: HTMLImageElement, asset: AssetRecord, card: HTMLElement): void {
    if (!asset.path) {
      const url = imageUrl(asset);
      if (image.getAttribute('src') !== url) image.src = url;
      return;
    }
    // A card that gets a new picture where it stands is not reported again.
    if (near.has(card)) requestIn(card);
    observed.add(card);
    nearby?.observe(card);
    faraway?.observe(card);
  }

  /** These events do not bubble, but one listener for thousands of pictures sees them on their way down. */
  function listenToPictures({ decoded, decodeFailed }: ThumbnailLoader): void {
    const listen = (name: 'load' | 'error', take: (image: HTMLImageElement, card: HTMLElement) => void) => {
      const listener = ({ target }: Event) => {
        const card = target instanceof HTMLImageElement && target.closest<HTMLElement>('.asset-card, .showcase-thumb');
        if (card) take(target, card);
      };
      deps.grid.addEventListener(name, listener, { capture: true });
    };
    listen('error', decodeFailed);
    listen('load', (image, card) => {
      decoded(image);
      if (card.classList.contains('showcase-thumb')) return;
      const [, asset] = pictureOf(card);
      // The small picture inside a camera's file often has another shape, with black bars.
      if (image.dataset.loadedPixels || !asset?.technical?.width) actions.setCardMediaRatio(card, image);
      if (asset) requestCardThumbnail(image, asset, card);
    });
  }

  /** Asks for sharper pictures where cards have grown, once the size has settled. */
  function scheduleVisiblePreviewUpgrade(): void {
    if (upgradeTimer) clearTimeout(upgradeTimer);
    upgradeTimer = setTimeout(upgradeVisiblePreviews, UPGRADE_DELAY_MS);
  }

  function upgradeVisiblePreviews(): void {
    const { top, bottom } = deps.assetWorkspace.getBoundingClientRect();
    for (const card of deps.grid.querySelectorAll<HTMLElement>('.asset-card:has(img[data-requested-pixels])')) {
      const box = card.getBoundingClientRect();
      if (box.bottom < top - UPGRADE_MARGIN || box.top > bottom + UPGRADE_MARGIN) continue;
      const [image, asset] = pictureOf(card);
      if (image && asset) requestCardThumbnail(image, asset, card);
    }
    const hero = deps.$<HTMLImageElement>('#showcase-hero img.showcase-main-media');
    images.loadDisplayImage(hero, activeAsset(state));
  }

  return {
    requestCardThumbnail,
    prioritizeThumbnailQueue: () => scheduler().prioritize(),
    prioritizeStarted: () => loader?.prioritize(),
    prepareObservers,
    requestNearbyAgain,
    observeThumbnail,
    isObserved: (card: Element) => observed.has(card),
    scheduleVisiblePreviewUpgrade,
  };
}

const versionOf = ({ path, size, modified }: AssetRecord): string => `${path}:${size}:${modified}`;

/** A card's picture; none while it plays a video. */
export function pictureIn(card: Element): HTMLImageElement | null {
  const box = card.classList.contains('asset-card') ? card.firstElementChild : card;
  for (const child of box?.children ?? []) if (child instanceof HTMLImageElement) return child;
  return null;
}

/** A filmstrip scrolls inside the page, so its neighbours need a margin of their own. */
function margins(vertical: number, inFilmstrip: boolean): IntersectionObserverInit & { scrollMargin?: string } {
  if (!inFilmstrip) return { rootMargin: `${Math.round(vertical)}px 0px` };
  const sideways = Math.max(FILMSTRIP_MARGIN, Math.round(vertical));
  return { rootMargin: `${FILMSTRIP_MARGIN}px`, scrollMargin: `0px ${sideways}px` };
}
