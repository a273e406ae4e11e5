import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import { imageUrl } from '../../../runtime/asset-facts.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import { assetIndex, assetKey } from '../../../runtime/keys.ts';
import { activeAsset } from '../../../state/selected-assets.ts';
import { assetDisplayRatio } from '../asset-texts.ts';
import type { GalleryDependencies } from '../dependencies.ts';
import { type CardThumbnails, pictureIn } from '../pictures/card-thumbnails.ts';
import type { PreviewImages } from '../pictures/preview-images.ts';
import { releaseVideo, type VideoFallback } from '../pictures/video-fallback.ts';
import { showPoster } from '../pictures/video-poster.ts';
import { setData, updateTag } from './drawn-cards.ts';
import { createDrawnParts, type PartPlan } from './drawn-parts.ts';
import { emptyNote } from './empty-note.ts';

const THUMB_HEIGHT = 76;
const GAP = 8;
/** Thumbnails of the filmstrip that are drawn together. */
const DRAWN_TOGETHER = 10;

/** One large asset above a filmstrip of all visible ones. Both stay in the page between renderings. */
export function createShowcase(
  context: WorkspaceContext,
  deps: Pick<GalleryDependencies, 'grid' | 'applyAssetSelection' | 'markDrawnItems' | 'filenameWarning'>,
  thumbnails: Pick<
    CardThumbnails,
    'prioritizeStarted' | 'prepareObservers' | 'observeThumbnail' | 'isObserved' | 'requestNearbyAgain'
  >,
  images: Pick<PreviewImages, 'loadDisplayImage'>,
  { enableVideoProxyFallback }: Pick<VideoFallback, 'enableVideoProxyFallback'>,
) {
  const { api, state, actions } = context;
  const stretches = createDrawnParts(context, {
    className: 'showcase-stretch',
    side: 'width',
    getHost: () => filmstrip() ?? deps.grid,
    getScroller: () => filmstrip() ?? deps.grid,
    itemFor(asset, index, present) {
      const thumb = present ?? createThumb();
      updateThumb(thumb, asset, index);
      return thumb;
    },
    onLateItems: () => deps.markDrawnItems(),
    onDrawn({ assets }, items) {
      items.forEach((thumb, position) => {
        const image = thumbnails.isObserved(thumb) ? null : pictureIn(thumb);
        if (image) thumbnails.observeThumbnail(image, assets[position] as AssetRecord, thumb);
      });
    },
  });
  /** The filmstrip's assets, for the steps to the previous and next one. */
  let shown: AssetRecord[] = [];

  function renderLightShowcase(list: AssetRecord[]): void {
    const { grid } = deps;
    thumbnails.prioritizeStarted();
    shown = list;
    if (list.length === 0) {
      stretches.show([]);
      grid.replaceChildren(emptyNote(context));
      return;
    }
    const active = activeAsset(state) ?? (list[0] as AssetRecord);
    const isNew = !hero() || !filmstrip();
    if (isNew) grid.replaceChildren(createHero(), createFilmstrip());
    // After the cards have gone: it measures the gallery, and the browser would lay all of them out once more.
    thumbnails.prepareObservers(true);
    showInHero(active);
    stretches.show(stretchesOf(list));
    thumbnails.requestNearbyAgain();
    if (isNew) stretches.itemOf(active)?.scrollIntoView({ block: 'nearest', inline: 'center' });
    actions.renderInspector();
  }

  const hero = () => deps.grid.querySelector<HTMLElement>('#showcase-hero');
  const filmstrip = () => deps.grid.querySelector<HTMLElement>('.showcase-filmstrip');

  function createHero(): HTMLElement {
    const node = element(
      'div',
      { id: 'showcase-hero', tabIndex: 0, role: 'group', 'aria-label': ui('Selected asset preview') },
      element('div', { className: 'showcase-media' }),
      stepButton('showcase-previous', ui('Previous asset'), '‹', -1),
      stepButton('showcase-next', ui('Next asset'), '›', 1),
      element('span', { className: 'asset-tag' }),
    );
    node.addEventListener('click', ({ target }) => {
      if (target instanceof Element && !target.closest('button, video')) node.focus({ preventScroll: true });
    });
    return node;
  }

  function stepButton(className: string, label: string, sign: string, step: number): HTMLElement {
    const button = element('button', { type: 'button', className, 'aria-label': label }, sign);
    button.addEventListener('click', () => stepBy(step));
    return button;
  }

  /** Around at both ends. */
  function stepBy(step: number): void {
    const position = shown.indexOf(activeAsset(state) as AssetRecord);
    const next = shown[(position + step + shown.length) % shown.length];
    if (next) deps.applyAssetSelection(assetIndex(state.assets.items.indexOf(next)));
  }

  function showInHero(asset: AssetRecord): void {
    const node = hero();
    const box = node?.querySelector<HTMLElement>('.showcase-media');
    if (!node || !box) return;
    updateTag(node, asset);
    node.classList.toggle('video', asset.isVideo);
    setData(box, 'colorGroupId', asset.metadata?.colorGroupId ?? '');
    if (node.dataset.assetKey === assetKey(asset) && box.firstChild) return;
    node.dataset.assetKey = assetKey(asset);
    const media = showcaseMedia(asset);
    const warning = deps.filenameWarning(asset, 'over-picture');
    for (const video of box.querySelectorAll('video')) releaseVideo(video);
    box.replaceChildren(media, ...(warning ? [warning] : []));
    if (media instanceof HTMLVideoElement) loadShowcaseVideoPoster(media, asset);
    else images.loadDisplayImage(media as HTMLImageElement, asset);
  }

  function loadShowcaseVideoPoster(video: HTMLVideoElement | null, asset: AssetRecord): void {
    if (!video || !asset.isVideo || !asset.path) return;
    enableVideoProxyFallback(video, asset);
    void showPoster(api, video, asset);
  }

  function createFilmstrip(): HTMLElement {
    const strip = element('div', { className: 'showcase-filmstrip' });
    strip.addEventListener('click', (event) => {
      const button = (event.target as Element).closest<HTMLElement>('.showcase-thumb');
      if (button) deps.applyAssetSelection(assetIndex(Number(button.dataset.showcaseIndex)), event);
    });
    strip.addEventListener('scroll', drawNearby, { passive: true });
    return strip;
  }

  /** Draws the thumbnails that have come near the screen. */
  function drawNearby(): void {
    if (filmstrip()) stretches.update();
  }

  return { stretches, drawNearby, renderLightShowcase, showInHero, showcaseMedia, loadShowcaseVideoPoster };
}

/** The hero's main element; its picture is loaded once it stands in the page. */
export function showcaseMedia(asset: AssetRecord): HTMLVideoElement | HTMLImageElement {
  const className = 'showcase-main-media';
  if (!asset.isVideo || !asset.path) return element('img', { className, alt: asset.name, draggable: false });
  return element('video', { className, controls: true, playsInline: true, preload: 'metadata', src: imageUrl(asset) });
}

function stretchesOf(list: readonly AssetRecord[]): PartPlan[] {
  return Array.from({ length: Math.ceil(list.length / DRAWN_TOGETHER) }, (_, stretch) => {
    const assets = list.slice(stretch * DRAWN_TOGETHER, (stretch + 1) * DRAWN_TOGETHER);
    const length = assets.reduce((sum, asset) => sum + thumbWidth(asset) + GAP, -GAP);
    return { assets, length };
  });
}

const thumbWidth = (asset: AssetRecord): number =>
  Math.round(THUMB_HEIGHT * Math.min(2.5, Math.max(0.5, assetDisplayRatio(asset))));

function createThumb(): HTMLElement {
  const image = element('img', { decoding: 'async', draggable: false });
  return element('button', { type: 'button', className: 'showcase-thumb', translate: 'no' }, image);
}

function updateThumb(button: HTMLElement, asset: AssetRecord, index: number): void {
  setData(button, 'showcaseIndex', String(index));
  setData(button, 'colorGroupId', asset.metadata?.colorGroupId ?? '');
  if (button.title !== asset.name) button.title = asset.name;
  const width = `${thumbWidth(asset)}px`;
  if (button.style.width !== width) button.style.width = width;
  const image = pictureIn(button);
  if (!image) return;
  setData(image, 'assetIndex', String(index));
  if (image.alt !== asset.name) image.alt = asset.name;
}
