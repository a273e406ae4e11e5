/*
 * Keeps one hero and one filmstrip in the grid and updates them in place, so that a new rendering
 * does not rebuild media that still fit. `renderLightShowcase` settles the active index in
 * `state.selection`, then fills the hero, then the strip, and last has the inspector drawn. Clicks
 * and step buttons draw nothing themselves: they hand a place in `state.assets.items` to
 * `applyAssetSelection`. Nodes are matched to assets by the key in their dataset, while their
 * indexes are written anew at each rendering, because a place in the list can change and the key
 * is what identifies the asset.
 */
import type { AssetRecord } from '../../../shared/records/asset.ts';
import { imageUrl } from '../../runtime/asset-facts.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element } from '../../runtime/elements.ts';
import { type AssetIndex, assetIndex, assetKey } from '../../runtime/keys.ts';
import { ui } from '../../runtime/text.ts';
import { assetDisplayRatio } from './asset-texts.ts';
import { type CardThumbnails, pictureIn } from './card-thumbnails.ts';
import type { GalleryDependencies } from './dependencies.ts';
import { setData, updateTag } from './drawn-cards.ts';
import { placeChildren } from './place-children.ts';
import type { PreviewImages } from './preview-images.ts';
import type { VideoFallback } from './video-fallback.ts';

const THUMB_HEIGHT = 76;

export type Showcase = ReturnType<typeof createShowcase>;

/** One large asset above a filmstrip of all visible ones. Both stay in the page between renderings. */
export function createShowcase(
  { api, state, actions }: WorkspaceContext,
  deps: Pick<GalleryDependencies, 'grid' | 'applyAssetSelection'>,
  thumbnails: Pick<
    CardThumbnails,
    'prioritizeStarted' | 'prepareObservers' | 'observeThumbnail' | 'isObserved' | 'requestNearbyAgain'
  >,
  images: Pick<PreviewImages, 'loadDisplayImage'>,
  { enableVideoProxyFallback }: Pick<VideoFallback, 'enableVideoProxyFallback'>,
) {
  /** The filmstrip's assets, for the steps to the previous and next one. */
  let shown: AssetRecord[] = [];

  // An empty list replaces hero and strip with a message and leaves selection and inspector alone;
  // the next filled list then builds both nodes again.
  function renderLightShowcase(list: AssetRecord[]): void {
    const { grid } = deps;
    thumbnails.prioritizeStarted();
    thumbnails.prepareObservers(true);
    shown = list;
    if (list.length === 0) {
      grid.replaceChildren(element('p', { className: 'asset-grid-empty' }, ui('No assets to display')));
      return;
    }
    // Keyed by the objects themselves, so `list` has to hold the same objects as
    // `state.assets.items`, not copies.
    const indexes = new Map(state.assets.items.map((asset, index) => [asset, assetIndex(index)]));
    // The active asset may be filtered out while the user is still typing into its form.
    const active = state.assets.items[state.selection.index] ?? list[0];
    // Changes the index only when it pointed outside the items and the first listed asset stepped
    // in. Index 0 is a valid result, hence `??` and not `||`.
    state.selection.index = (active && indexes.get(active)) ?? state.selection.index;
    const isNew = !hero() || !filmstrip();
    if (isNew) grid.replaceChildren(createHero(), createFilmstrip());
    if (active) showInHero(active);
    fillFilmstrip(list, indexes);
    // Only for a new strip, and only after it is filled, since the thumbs carry the index that is
    // searched for. Doing it at each rendering would pull the strip away from where the user has
    // scrolled it.
    if (isNew) showActiveThumb();
    actions.renderInspector();
  }

  function showActiveThumb(): void {
    const thumb = deps.grid.querySelector(`[data-showcase-index="${state.selection.index}"]`);
    thumb?.scrollIntoView({ block: 'nearest', inline: 'center' });
  }

  // Looked up each time rather than kept, because the grid's children can be replaced between two
  // calls.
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
    // Buttons and video are left out so that they keep the focus a click gives them.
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
    // With 3 assets shown, a step of -1 from position 0 gives (0 - 1 + 3) % 3 = 2, the last one;
    // adding the length keeps the remainder from going negative. With nothing shown the remainder
    // is NaN, so no asset is found and nothing happens.
    const position = shown.indexOf(state.assets.items[state.selection.index] as AssetRecord);
    const next = shown[(position + step + shown.length) % shown.length];
    // `shown` is filtered and sorted, so its position has to be turned back into a place in the
    // full list.
    if (next) deps.applyAssetSelection(assetIndex(state.assets.items.indexOf(next)));
  }

  function showInHero(asset: AssetRecord): void {
    const node = hero();
    const box = node?.querySelector<HTMLElement>('.showcase-media');
    if (!node || !box) return;
    updateTag(node, asset);
    node.classList.toggle('video', asset.isVideo);
    setData(box, 'colorGroupId', asset.metadata?.colorGroupId ?? '');
    // Tag and colour group above are refreshed even for the same asset, but its media element
    // stays, so a video goes on playing through a new rendering.
    if (node.dataset.assetKey === assetKey(asset) && box.firstChild) return;
    node.dataset.assetKey = assetKey(asset);
    const media = showcaseMedia(asset);
    // Has to come before loading: the video fallback writes its messages into the parent, and a
    // poster is dropped for a video outside the page.
    box.replaceChildren(media);
    if (media instanceof HTMLVideoElement) loadShowcaseVideoPoster(media, asset);
    else images.loadDisplayImage(media as HTMLImageElement, asset);
  }

  function loadShowcaseVideoPoster(video: HTMLVideoElement | null, asset: AssetRecord): void {
    if (!video || !asset.isVideo || !asset.path) return;
    enableVideoProxyFallback(video, asset);
    // Remembered so that a late poster is dropped if the source has been switched meanwhile, for
    // example to a playback copy. A failed thumbnail just leaves the video without a poster.
    const source = video.getAttribute('src');
    void api
      .getThumbnail(asset.path, 480)
      .then((url) => {
        if (url && video.isConnected && video.getAttribute('src') === source) video.poster = url;
      })
      .catch(() => {});
  }

  // Reuses the buttons of assets that are still listed, removes the others and clones new ones
  // from a model, then puts them all in list order.
  function fillFilmstrip(list: AssetRecord[], indexes: ReadonlyMap<AssetRecord, AssetIndex>): void {
    const strip = filmstrip();
    if (!strip) return;
    const present = new Map<string | undefined, HTMLElement>();
    const wanted = new Set<string>(list.map(assetKey));
    // `querySelectorAll` gives a fixed list, so removing buttons inside the loop skips none.
    for (const button of strip.querySelectorAll<HTMLElement>('.showcase-thumb')) {
      if (wanted.has(button.dataset.assetKey ?? '')) present.set(button.dataset.assetKey, button);
      else button.remove();
    }
    const model = element(
      'button',
      { type: 'button', className: 'showcase-thumb' },
      element('img', { decoding: 'async', draggable: false }),
    );
    const buttons = list.map((asset) => {
      const button = present.get(assetKey(asset)) ?? (model.cloneNode(true) as HTMLElement);
      setData(button, 'assetKey', assetKey(asset));
      // -1 marks an asset that is not among the page's items.
      updateThumb(button, asset, indexes.get(asset) ?? -1);
      return button;
    });
    placeChildren(strip, buttons);
    // Runs after the buttons are placed. Reused ones that are already observed are passed over, so
    // their thumbnails are not set up twice.
    list.forEach((asset, position) => {
      const button = buttons[position];
      const image = button && !thumbnails.isObserved(button) && pictureIn(button);
      if (button && image) thumbnails.observeThumbnail(image, asset, button);
    });
    thumbnails.requestNearbyAgain();
  }

  function createFilmstrip(): HTMLElement {
    const strip = element('div', { className: 'showcase-filmstrip' });
    // One listener on the strip serves all thumbs; cloned buttons would not carry listeners of
    // their own. A click between thumbs finds no button and is ignored.
    strip.addEventListener('click', (event) => {
      const button = (event.target as Element).closest<HTMLElement>('.showcase-thumb');
      if (button) deps.applyAssetSelection(assetIndex(Number(button.dataset.showcaseIndex)), event);
    });
    return strip;
  }

  return { renderLightShowcase, showInHero, showcaseMedia, loadShowcaseVideoPoster };
}

/** The hero's main element; its picture is loaded once it stands in the page. */
export function showcaseMedia(asset: AssetRecord): HTMLVideoElement | HTMLImageElement {
  const className = 'showcase-main-media';
  // A video without a path gets an image too, so callers must check the element and not `isVideo`.
  if (!asset.isVideo || !asset.path) return element('img', { className, alt: asset.name, draggable: false });
  return element('video', { className, controls: true, playsInline: true, preload: 'metadata', src: imageUrl(asset) });
}

/**
 * Compares before it writes, so that an unchanged thumb causes no new layout in a long strip.
 */
function updateThumb(button: HTMLElement, asset: AssetRecord, index: number): void {
  setData(button, 'showcaseIndex', String(index));
  setData(button, 'colorGroupId', asset.metadata?.colorGroupId ?? '');
  if (button.title !== asset.name) button.title = asset.name;
  // The ratio is held between 0.5 and 2.5, so widths run from 38 to 190 pixels: 1.5 gives 114px,
  // while a panorama of 4 stops at 190px.
  const width = `${Math.round(THUMB_HEIGHT * Math.min(2.5, Math.max(0.5, assetDisplayRatio(asset))))}px`;
  if (button.style.width !== width) button.style.width = width;
  const image = pictureIn(button);
  if (!image) return;
  // The picture carries the index as well, and both must change together when the asset moves in
  // the list.
  setData(image, 'assetIndex', String(index));
  if (image.alt !== asset.name) image.alt = asset.name;
}
