import type { AssetRecord } from '../../../../shared/records/asset.ts';
import { afterNextFrame } from '../../../runtime/after-frame.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { type AssetIndex, assetIndex, assetKey } from '../../../runtime/keys.ts';
import { placeChildren, removeAfter } from '../../../runtime/place-children.ts';
import { activeAsset } from '../../../state/selected-assets.ts';
import { createAssetPlaces } from '../../records/asset-lookup.ts';
import { cardKey } from './drawn-cards.ts';

/** What is drawn together: a row of cards, or a stretch of the filmstrip. */
export interface PartPlan {
  assets: readonly AssetRecord[];
  /** About so many pixels along the scrolling direction. */
  length: number;
  /** The row is stretched to the gallery's width. */
  isFilled?: boolean;
}

export interface Part extends PartPlan {
  element: HTMLElement;
  isDrawn: boolean;
}

interface PartsOptions {
  className: string;
  side: 'height' | 'width';
  getHost(): HTMLElement;
  getScroller(): HTMLElement;
  /**
   * The item of an asset, brought up to date; a `present` one stands for it already. What of it costs much can wait
   * until after the frame unless it is on the screen.
   */
  itemFor(asset: AssetRecord, index: AssetIndex, present: HTMLElement | undefined, isSeen: boolean): HTMLElement;
  /** The items stand in the page. */
  onDrawn(part: Part, items: HTMLElement[]): void;
  /** Items were drawn without a rendering, and know nothing of the selection. */
  onLateItems(): void;
}

/** In lengths of the visible area beyond its edges: what comes so near is drawn, what is farther than that goes. */
const NEAR = 1;
const FAR = 2;
/** Parts that are not on the screen yet, after each frame. */
const AHEAD_AT_ONCE = 2;
/** Parts. In a hidden gallery all of them lie at one place. */
const FEWEST_DRAWN = 6;
const MOST_DRAWN = 100;

export type DrawnParts = ReturnType<typeof createDrawnParts>;

/**
 * Keeps only those items in the page that are near the screen, so that twenty thousand assets cost no more
 * than what is seen of them. The parts between hold the place. Where the active asset and the focus are,
 * items are always drawn, with their neighbours.
 */
export function createDrawnParts({ state }: Pick<WorkspaceContext, 'state'>, options: PartsOptions) {
  const { className, side, getHost, getScroller } = options;
  const [start, end] = side === 'height' ? (['top', 'bottom'] as const) : (['left', 'right'] as const);
  const keys = new WeakMap<Element, string>();
  const placeOf = createAssetPlaces(state);
  let parts: Part[] = [];
  let isDrawingSoon = false;
  /** Of every shown asset, drawn or not. */
  let places = new Map<string, { index: AssetIndex; part: number }>();

  /** Shows these parts in place of the last ones. Items are kept by their asset, so that nothing flashes or stops. */
  function show(plans: readonly PartPlan[]): void {
    const host = getHost();
    if (parts[0]?.element.parentNode !== host) parts = [];
    const items = new Map(drawnItems().map((item) => [keys.get(item) ?? '', item]));
    places = new Map();
    parts = plans.map((plan, position) => {
      for (const asset of plan.assets) {
        places.set(cardKey(asset), { index: placeOf(assetKey(asset)) ?? assetIndex(-1), part: position });
      }
      return planned(plan, parts[position]);
    });
    placeChildren(
      host,
      parts.map(({ element }) => element),
    );
    draw(items);
    for (const item of items.values()) item.remove();
    removeAfter(host, parts.length);
  }

  /** The same assets keep their part as it is, with the length that it really has. */
  function planned(plan: PartPlan, present: Part | undefined): Part {
    const isSame =
      present?.length === plan.length &&
      present.assets.length === plan.assets.length &&
      plan.assets.every((asset, position) => cardKey(asset) === cardKey(present.assets[position] as AssetRecord));
    if (isSame) return Object.assign(present, plan);
    const element = present?.element ?? document.createElement('div');
    element.className = className;
    element.style[side] = `${plan.length}px`;
    return { ...plan, element, isDrawn: false };
  }

  /**
   * With `items`, those that can be used again, everything that is drawn is brought up to date. A frame gets what
   * is on the screen; the rest follows between the frames.
   */
  function draw(items?: Map<string, HTMLElement>, aheadAtOnce = 0): void {
    const [seen, near, far] = [within(0), within(NEAR), within(FAR)];
    const inUse = partsInUse();
    const isIn = ([first, last]: readonly [number, number], position: number) => position >= first && position < last;
    const isKept = ({ isDrawn }: Part, position: number) =>
      inUse.has(position) || isIn(seen, position) || (isDrawn && (isDragging() || isIn(far, position)));
    const ahead = parts.filter((part, position) => isIn(near, position) && !isKept(part, position));
    const wanted = [...parts.filter(isKept), ...ahead.splice(0, aheadAtOnce)];
    const left = parts.filter((part, position) => part.isDrawn && !isKept(part, position));
    // Everything is measured before the first change.
    const lengths = left.map(({ element }) => element.getBoundingClientRect()[side]);
    const fresh = items ? wanted : wanted.filter(({ isDrawn }) => !isDrawn);
    const onScreen = new Set(parts.slice(...seen));
    for (const part of fresh) fill(part, onScreen.has(part), items);
    left.forEach((part, position) => {
      part.isDrawn = false;
      part.element.style[side] = `${lengths[position]}px`;
      if (!items) part.element.replaceChildren();
    });
    if (!items && fresh.length > 0) options.onLateItems();
    if (ahead.length > 0) drawSoon();
  }

  function drawSoon(): void {
    if (isDrawingSoon) return;
    isDrawingSoon = true;
    afterNextFrame(() => {
      isDrawingSoon = false;
      draw(undefined, AHEAD_AT_ONCE);
    });
  }

  function fill(part: Part, isSeen: boolean, present?: Map<string, HTMLElement>): void {
    const items = part.assets.map((asset) => {
      const key = cardKey(asset);
      const index = places.get(key)?.index ?? assetIndex(-1);
      const item = options.itemFor(state.assets.items[index] ?? asset, index, present?.get(key), isSeen);
      present?.delete(key);
      if (key) keys.set(item, key);
      return item;
    });
    part.isDrawn = true;
    part.element.style[side] = '';
    placeChildren(part.element, items);
    options.onDrawn(part, items);
  }

  /** The parts up to so many lengths from the visible area, as a range. They lie in a row: a few looks find them. */
  function within(lengths: number): readonly [first: number, last: number] {
    const box = getScroller().getBoundingClientRect();
    const margin = lengths * box[side];
    const countBefore = (isBefore: (part: DOMRect) => boolean) => {
      let [from, to] = [0, parts.length];
      while (from < to) {
        const middle = (from + to) >> 1;
        const part = parts[middle]?.element.getBoundingClientRect();
        if (part && isBefore(part)) from = middle + 1;
        else to = middle;
      }
      return from;
    };
    const first = countBefore((part) => part[end] < box[start] - margin);
    const last = countBefore((part) => part[start] <= box[end] + margin);
    const fewest = lengths > 0 ? FEWEST_DRAWN : 0;
    return [first, Math.min(Math.max(last, first + fewest), first + MOST_DRAWN)];
  }

  /** Where something is active, focused or playing, and where the arrow keys can go from there. */
  function partsInUse(): Set<number> {
    const active = activeAsset(state);
    const focused = document.activeElement?.closest(`.${className} > *`);
    const items = [focused, ...getHost().querySelectorAll('.has-player')];
    const wanted = [active && cardKey(active), ...items.map((item) => item && keys.get(item))];
    const positions = wanted.flatMap((key) => places.get(key ?? '')?.part ?? []);
    // The filmstrip goes around at its ends.
    const ends = side === 'width' ? [0, parts.length - 1] : [];
    return new Set([...ends, ...positions.flatMap((position) => [position - 1, position, position + 1])]);
  }

  /** What is dragged, and what a rubber band has passed, must not leave the page. */
  function isDragging(): boolean {
    return state.selection.dragSelection !== null || state.workspace.draggedAssetPaths.length > 0;
  }

  function drawnItems(): HTMLElement[] {
    return parts.flatMap(({ element }) => [...element.children] as HTMLElement[]);
  }

  const partOf = (asset: AssetRecord) => parts[places.get(cardKey(asset))?.part ?? -1]?.element;

  return {
    show,
    drawnItems,
    /** Where the asset's item is, or will be drawn. */
    partOf,
    /** The asset's item, if it is drawn. */
    itemOf(asset: AssetRecord): HTMLElement | undefined {
      const key = cardKey(asset);
      return [...(partOf(asset)?.children ?? [])].find((item) => keys.get(item) === key) as HTMLElement | undefined;
    },
    /** After scrolling or another change of what is near. */
    update: () => draw(),
    /** After another asset has become the active one: it or a neighbour may lack its item. */
    drawActive(): void {
      if ([...partsInUse()].some((position) => parts[position]?.isDrawn === false)) draw();
    },
    /** Whether exactly these assets are shown, each at its place in the page's list. */
    isShowing(list: readonly AssetRecord[]): boolean {
      if (places.size !== list.length || parts[0]?.element.isConnected === false) return false;
      let position = 0;
      for (const [key, { index }] of places) {
        const asset = list[position];
        if (!asset || cardKey(asset) !== key || state.assets.items[index] !== asset) return false;
        position += 1;
      }
      return true;
    },
    /** The shown assets' places in the page's list, in order. */
    order: () => [...places.values()].map(({ index }) => index),
  };
}
