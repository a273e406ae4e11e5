import type { AssetRecord } from '../../../shared/records/asset.ts';
import { element } from '../../runtime/elements.ts';
import { ui } from '../../runtime/text.ts';
import { assetDisplayRatio, assetTagText } from './asset-texts.ts';
import { renderFooter } from './card-footer.ts';
import { pictureIn } from './card-thumbnails.ts';
import type { GalleryDependencies } from './dependencies.ts';

interface DrawnCard {
  /** The asset that the card was built for: a card never changes hands. */
  key: string;
  /** The shape that the asset's details told last. */
  toldRatio: number;
  /** The shape that the card has: the told one until a decoded picture knows better. */
  ratio: number;
  /** Everything else that the card shows of its asset, to tell quickly whether something changed. */
  shown: string;
}

/** A card's asset; cards without a key are never taken over by a later rendering. */
export const cardKey = (asset: AssetRecord): string => asset.path || asset.id || '';

export type DrawnCards = ReturnType<typeof createDrawnCards>;

/** Builds cards and keeps them true to their assets, touching only what differs. */
export function createDrawnCards(
  deps: Pick<GalleryDependencies, 'grid' | 'renderAgencyRibbon' | 'filenameRuleIssues'>,
) {
  const cards = new WeakMap<Element, DrawnCard>();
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
      element('img', { decoding: 'async', draggable: false }),
      asset.isVideo && asset.path ? playButton(asset) : null,
      element('span', { className: 'asset-tag' }),
    );
    const card = element(
      'div',
      { className: 'asset-card', role: 'button', tabIndex: 0 },
      media,
      renderCardDelivery(asset),
    );
    const ratio = assetDisplayRatio(asset);
    cards.set(card, { key: cardKey(asset), toldRatio: ratio, ratio, shown: '' });
    return card;
  }

  /** Everything but the footer, which costs the most and may wait. */
  function update(card: HTMLElement, asset: AssetRecord, index: number): void {
    takeToldRatio(card, asset);
    const drawn = cards.get(card);
    const shown = [index, asset.metadata?.colorGroupId, assetTagText(asset), asset.name].join('\n');
    if (!drawn || drawn.shown === shown) return;
    drawn.shown = shown;
    setData(card, 'assetIndex', String(index));
    setData(card, 'assetName', asset.name);
    setData(card, 'colorGroupId', asset.metadata?.colorGroupId ?? '');
    if (card.title !== asset.name) card.title = asset.name;
    card.classList.toggle('video', asset.isVideo);
    const image = pictureIn(card);
    if (image) {
      setData(image, 'assetIndex', String(index));
      if (image.alt !== asset.name) image.alt = asset.name;
    }
    updateTag(card, asset);
  }

  /** A shape learned from the picture stays until the asset's details change. */
  function takeToldRatio(card: Element, asset: AssetRecord): void {
    const drawn = cards.get(card);
    const told = assetDisplayRatio(asset);
    if (drawn && drawn.toldRatio !== told) Object.assign(drawn, { toldRatio: told, ratio: told });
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
    keyOf: (card: Element) => cards.get(card)?.key,
    ratioOf: (card: Element) => cards.get(card)?.ratio || 1.5,
    /** Whether the card took the picture's shape. */
    learnRatio(card: Element, width: number, height: number): boolean {
      const drawn = cards.get(card);
      if (!drawn || !width || !height || isSameShape(drawn.ratio, width, height)) return false;
      drawn.ratio = width / height;
      return true;
    },
  };
}

export function setData(node: HTMLElement, name: string, value: string): void {
  if (node.dataset[name] !== value) node.dataset[name] = value;
}

export function updateTag(host: Element, asset: AssetRecord): void {
  const tag = host.querySelector('.asset-tag');
  const text = assetTagText(asset);
  if (tag && tag.textContent !== text) tag.textContent = text;
}

function playButton({ name }: AssetRecord): HTMLElement {
  return element('button', { type: 'button', className: 'video-play', 'aria-label': ui`Play ${name}` }, '▶');
}

/** A preview's sides are whole pixels: a shape that explains them to the pixel is the more exact one. */
function isSameShape(ratio: number, width: number, height: number): boolean {
  return Math.abs(width - ratio * height) <= Math.max(1, ratio);
}
