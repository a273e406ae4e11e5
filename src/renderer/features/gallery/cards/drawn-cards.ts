import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import { element, setText } from '../../../runtime/elements.ts';
import { assetDisplayRatio, assetTagText, cardRatio } from '../asset-texts.ts';
import type { GalleryDependencies } from '../dependencies.ts';
import { pictureIn } from '../pictures/card-thumbnails.ts';
import { renderFooter } from './card-footer.ts';

interface Shape {
  /** What the asset's details tell. */
  told: number;
  /** The told shape, until a decoded picture knows better. */
  ratio: number;
}

interface DrawnCard extends Shape {
  key: string;
  /** Everything else that the card shows of its asset, to tell quickly whether something changed. */
  shown: string;
}

/** The asset that a card stands for. */
export const cardKey = (asset: AssetRecord): string => asset.path || asset.id || '';

export type DrawnCards = ReturnType<typeof createDrawnCards>;

/** Builds cards and keeps them true to their assets, touching only what differs. */
export function createDrawnCards(deps: Pick<GalleryDependencies, 'grid' | 'renderAgencyRibbon' | 'filenameWarning'>) {
  const cards = new WeakMap<Element, DrawnCard>();
  /** By asset, for the time when it has no card. */
  const learned = new Map<string, Shape>();
  /** What each footer was made of, since the page translates what it shows. */
  const footers = new WeakMap<Element, string>();

  function renderCardDelivery(asset: AssetRecord): HTMLElement {
    const footer = renderFooter(deps, asset);
    footers.set(footer, footer.outerHTML);
    return footer;
  }

  function create(asset: AssetRecord): HTMLElement {
    const media = element(
      'div',
      { className: 'asset-media' },
      element('img', { decoding: 'async', draggable: false, translate: 'no' }),
      asset.isVideo && asset.path ? playButton(asset) : null,
      element('span', { className: 'asset-tag' }),
      deps.filenameWarning(asset, 'over-picture'),
    );
    const card = element(
      'div',
      { className: 'asset-card', role: 'button', tabIndex: 0 },
      media,
      renderCardDelivery(asset),
    );
    cards.set(card, { key: cardKey(asset), ...shapeOf(asset), shown: '' });
    return card;
  }

  /** A shape learned from the picture stays until the asset's details change. */
  function shapeOf(asset: AssetRecord): Shape {
    const told = assetDisplayRatio(asset);
    const known = learned.get(cardKey(asset));
    return known?.told === told ? known : { told, ratio: told };
  }

  /** Everything but the footer, which costs the most and may wait. */
  function update(card: HTMLElement, asset: AssetRecord, index: number): void {
    const drawn = cards.get(card);
    if (drawn) Object.assign(drawn, shapeOf(asset));
    const shown = [index, asset.metadata?.colorGroupId, assetTagText(asset), asset.name, asset.unavailable].join('\n');
    if (!drawn || drawn.shown === shown) return;
    drawn.shown = shown;
    setData(card, 'assetIndex', String(index));
    setData(card, 'assetName', asset.name);
    setData(card, 'colorGroupId', asset.metadata?.colorGroupId ?? '');
    card.classList.toggle('video', asset.isVideo);
    const image = pictureIn(card);
    if (image) {
      setData(image, 'assetIndex', String(index));
      if (image.alt !== asset.name) Object.assign(image, { alt: asset.name, title: asset.name });
      // The card is called like its picture, also before that is there; its statuses are no name.
      image.id = `asset-picture-${index}`;
      card.setAttribute('aria-labelledby', image.id);
    }
    const play = card.querySelector<HTMLElement>('.video-play');
    if (play) play.hidden = asset.unavailable === true;
    updateTag(card, asset);
  }

  function updateFooter(card: Element, asset: AssetRecord): void {
    const present = card.lastElementChild;
    if (!present?.classList.contains('asset-delivery')) return;
    const fresh = renderCardDelivery(asset);
    if (footers.get(fresh) !== footers.get(present)) present.replaceWith(fresh);
  }

  return {
    create,
    update,
    updateFooter,
    renderCardDelivery,
    ratioOf: (card: Element) => cards.get(card)?.ratio || 1.5,
    ratioFor: (asset: AssetRecord) => shapeOf(asset).ratio,
    /** Whether the card took the picture's shape. */
    learnRatio(card: Element, width: number, height: number): boolean {
      const drawn = cards.get(card);
      if (!drawn || !width || !height || isSameShape(drawn.ratio, width, height)) return false;
      drawn.ratio = cardRatio(width, height);
      learned.set(drawn.key, { told: drawn.told, ratio: drawn.ratio });
      return true;
    },
  };
}

export function setData(node: HTMLElement, name: string, value: string): void {
  if (node.dataset[name] !== value) node.dataset[name] = value;
}

export function updateTag(host: Element, asset: AssetRecord): void {
  const tag = host.querySelector('.asset-tag');
  if (tag) setText(tag, assetTagText(asset));
}

function playButton({ name }: AssetRecord): HTMLElement {
  return element('button', { type: 'button', className: 'video-play', 'aria-label': ui`Play ${name}` }, '▶');
}

/** A preview's sides are whole pixels: a shape that explains them to the pixel is the more exact one. */
function isSameShape(ratio: number, width: number, height: number): boolean {
  return Math.abs(width - ratio * height) <= Math.max(1, ratio);
}
