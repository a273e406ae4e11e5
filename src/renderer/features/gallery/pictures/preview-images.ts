/*
 * Puts pictures into image elements and covers their box with a placeholder when none can be had.
 * A small picture comes straight from the file where the page can decode it, otherwise from a
 * rendered preview; a large one comes as a thumbnail in a tier chosen from the box's width and the
 * screen's pixel ratio. The state of a large preview lives in the image's dataset: a key for file
 * version and tier, the id of the running request and the path last asked for. Its answer is
 * compared with that state after the wait, so a slow one cannot replace a newer one.
 */
import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import { imageUrl, needsGeneratedImagePreview } from '../../../runtime/asset-facts.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element, ownWords } from '../../../runtime/elements.ts';

/**
 * Must stay in ascending order, since previewTierFor takes the first entry that is large enough.
 * The smallest and largest tiers are repeated as constants below and have to change along with it.
 */
export const PREVIEW_TIERS = [480, 960, 1600, 2400, 3200] as const;
const LARGEST_TIER = 3200;
const DISPLAY_MINIMUM = 1600;
const SMALLEST_TIER = 480;

export type PreviewImages = ReturnType<typeof createPreviewImages>;

/** Loads pictures by the road that each kind of file needs; none of it ever fails or logs. */
export function createPreviewImages({ api, actions }: Pick<WorkspaceContext, 'api' | 'actions'>) {
  let displayRequests = 0;

  /** `card`: takes the picture's shape once it is known. */
  function loadAssetImage(image: HTMLImageElement, asset: AssetRecord, card?: HTMLElement): void {
    const giveUp = () => markImagePreviewUnavailable(image, asset);
    if (asset.unavailable) {
      giveUp();
      return;
    }
    const render = () => void showRendered(image, api.getThumbnail(asset.path, SMALLEST_TIER), giveUp, card);
    image.onerror = giveUp;
    if (needsGeneratedImagePreview(asset)) {
      render();
    } else if (isHeicAsset(asset)) {
      // The class goes again when the promise settles, whether with a picture or an error.
      image.classList.add('heic-preview-pending');
      const preview = api.getHeicPreview(asset.path).finally(() => image.classList.remove('heic-preview-pending'));
      void showRendered(image, preview, giveUp, card);
    } else {
      // The page cannot decode every picture itself (TIFF).
      if (asset.path)
        image.onerror = () => {
          // Swapped before the second attempt, so a rendered preview that fails too ends in the
          // placeholder and not in another rendering.
          image.onerror = giveUp;
          render();
        };
      image.src = imageUrl(asset);
    }
  }

  async function showRendered(
    image: HTMLImageElement,
    preview: Promise<string | null>,
    giveUp: () => void,
    card?: HTMLElement,
  ): Promise<void> {
    // A refusal becomes null and so takes the same way as an empty answer.
    const url = await preview.catch(() => null);
    if (!image.isConnected) return;
    if (!url) {
      giveUp();
      return;
    }
    // Listens before the address is set, so that the load cannot be missed.
    if (card) image.addEventListener('load', () => actions.setCardMediaRatio(card, image), { once: true });
    image.src = url;
  }

  /** Forgets the image's large preview and stops its rendering. */
  function cancelDisplayImage(image: HTMLImageElement | null): void {
    if (!image) return;
    // Goes even when no request is running, so the next loadDisplayImage asks again for the same
    // file.
    delete image.dataset.previewKey;
    const request = image.dataset.previewRequestId;
    if (!request) return;
    delete image.dataset.previewRequestId;
    void api.cancelThumbnail?.(request).catch(() => {});
  }

  /** Loads the preview that fits the image's box, unless it is there or on its way already. */
  function loadDisplayImage(image: HTMLImageElement | null, asset: AssetRecord | null | undefined): void {
    if (!image || !asset) return;
    if (asset.unavailable) {
      // A request still running could otherwise put its picture over the placeholder.
      cancelDisplayImage(image);
      markImagePreviewUnavailable(image, asset);
    } else if (!asset.path) {
      cancelDisplayImage(image);
      loadAssetImage(image, asset);
    } else {
      // A box 700 px wide at a pixel ratio of 2 wants 1400, which the minimum lifts to 1600; one
      // of 1000 px wants 2000 and gets 2400.
      const tier = previewTierFor(image.parentElement?.clientWidth ?? 0, DISPLAY_MINIMUM);
      const key = [asset.path, asset.size, asset.modified, tier].join(':');
      if (image.dataset.previewKey !== key) void requestDisplayImage(image, asset, tier, key);
    }
  }

  async function requestDisplayImage(
    image: HTMLImageElement,
    asset: AssetRecord,
    tier: number,
    key: string,
  ): Promise<void> {
    // Comes before the new id is stored, or it would cancel the very request that starts here.
    cancelDisplayImage(image);
    displayRequests += 1;
    const request = `display-${displayRequests}`;
    const isNewest = () => image.dataset.previewRequestId === request;
    // The same file in another size or version keeps its picture until the new one is there.
    if (image.dataset.previewPath !== asset.path) image.removeAttribute('src');
    Object.assign(image.dataset, { previewKey: key, previewRequestId: request, previewPath: asset.path });
    image.alt = asset.name;
    const url = await api.getThumbnail(asset.path, tier, null, request).catch(() => null);
    if (image.isConnected && image.dataset.previewKey === key && isNewest()) {
      if (url) {
        showImage(image, url);
      } else {
        // Without its key the image may be tried again; a key left here would make
        // loadDisplayImage skip it.
        delete image.dataset.previewKey;
        markImagePreviewUnavailable(image, asset);
      }
    }
    // An overtaken request leaves the id alone, for it belongs to its successor by now.
    if (isNewest()) delete image.dataset.previewRequestId;
  }

  return {
    isHeicAsset,
    previewTierFor,
    showMissingAssetPlaceholder,
    markImagePreviewUnavailable,
    loadAssetImage,
    loadDisplayImage,
    cancelDisplayImage,
  };
}

export function isHeicAsset(asset: Pick<AssetRecord, 'name' | 'path'>): boolean {
  return /\.heic$/i.test(asset.name || asset.path);
}

/** The smallest tier that is sharp at this width on this screen. */
export function previewTierFor(width: number, minimum: number = SMALLEST_TIER): number {
  // A width that is missing or not a number counts as 0 and gives the minimum.
  const wanted = Math.max(minimum, Math.ceil((Number(width) || 0) * (window.devicePixelRatio || 1)));
  return PREVIEW_TIERS.find((tier) => tier >= wanted) ?? LARGEST_TIER;
}

/** Covers a media box once, however often its picture fails. */
export function showMissingAssetPlaceholder(
  host: Element | null | undefined,
  asset: AssetRecord,
  before: Element | null = null,
): void {
  if (!host || missingPlaceholder(host)) return;
  const placeholder = element(
    'div',
    {
      className: 'missing-asset-placeholder',
      role: 'img',
      'aria-label': ui`Cannot find image path for ${asset.name || 'asset'}`,
    },
    element('span', { className: 'missing-asset-sign', 'aria-hidden': 'true' }, '▧'),
    element('span', {}, ui('Cannot find image path')),
    element('small', {}, asset.name ? ownWords(asset.name) : ui('Asset unavailable')),
  );
  host.insertBefore(placeholder, before);
}

export function markImagePreviewUnavailable(image: HTMLImageElement | null, asset: AssetRecord): void {
  if (!image) return;
  // The image stays in its box, only hidden, so that showImage can bring it back later.
  image.hidden = true;
  showMissingAssetPlaceholder(image.parentElement, asset, image);
}

/** Puts a picture on screen, in place of a message that there is none. */
export function showImage(image: HTMLImageElement, url: string): void {
  image.hidden = false;
  if (image.parentElement) missingPlaceholder(image.parentElement)?.remove();
  image.src = url;
}

function missingPlaceholder(host: Element): Element | undefined {
  return [...host.children].find((child) => child.classList.contains('missing-asset-placeholder'));
}
