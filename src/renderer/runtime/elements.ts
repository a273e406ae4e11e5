import { sourceOf } from './shown-texts.ts';

type Child = Node | string | false | null | undefined;

type Attributes = {
  [name: `aria-${string}` | `data-${string}`]: string;
  role?: string;
  for?: string;
  /** "no" on the user's own words. */
  translate?: 'yes' | 'no';
  popover?: 'auto' | 'manual';
  dataset?: Record<string, string>;
  /** Style values by name, custom properties included. */
  style?: Record<string, string>;
};

type Properties<E> = Attributes & Partial<Omit<E, keyof Attributes | `aria${string}`>>;

const SVG = 'http://www.w3.org/2000/svg';

/**
 * Makes one node: `element('button', { className: 'quiet', 'aria-label': ui('Close') }, icon)`.
 * Names with a dash become attributes, all others properties; empty children are left out.
 */
export function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  properties: Properties<HTMLElementTagNameMap[Tag]> = {},
  ...children: Child[]
): HTMLElementTagNameMap[Tag] {
  const node = document.createElement(tag);
  for (const [name, value] of Object.entries(properties)) setProperty(node, name, value);
  node.append(...children.filter(isPresent));
  return node;
}

/** The user's own words (names, keywords, titles), which are never translated. */
export function ownWords(text: string, className = ''): HTMLSpanElement {
  return element('span', { className, translate: 'no' }, text);
}

/**
 * Writing a text that stands there already, maybe in another language, would still cost the page a layout. The text
 * node stays: were it removed, Ctrl+Z in a field would take back a single letter of what is being typed.
 */
export function setText(place: Element, text: string): void {
  const { firstChild, lastChild } = place;
  if (!(firstChild instanceof Text) || firstChild !== lastChild) {
    if (place.textContent !== text) place.textContent = text;
  } else if (firstChild.data !== text && sourceOf(firstChild) !== text) firstChild.data = text;
}

/** The pictures that `index.html` defines once. */
type IconName =
  | 'search'
  | 'rows'
  | 'sort'
  | 'ribbon'
  | 'bookmark'
  | 'color-group'
  | 'refresh'
  | 'wallet'
  | 'settings'
  | 'agencies'
  | 'upload'
  | 'pause'
  | 'quit'
  | 'paste';

export function icon(name: IconName): SVGSVGElement {
  const picture = document.createElementNS(SVG, 'svg');
  picture.setAttribute('class', 'icon');
  picture.setAttribute('aria-hidden', 'true');
  const use = document.createElementNS(SVG, 'use');
  use.setAttribute('href', `#icon-${name}`);
  picture.append(use);
  return picture;
}

const PLAIN_ATTRIBUTES = new Set(['role', 'for', 'translate', 'popover']);

function setProperty(node: HTMLElement, name: string, value: unknown): void {
  if (value === undefined) return;
  if (name === 'dataset') Object.assign(node.dataset, value);
  else if (name === 'style') setStyles(node, value as Record<string, string>);
  else if (name.includes('-') || PLAIN_ATTRIBUTES.has(name)) node.setAttribute(name, String(value));
  else Object.assign(node, { [name]: value });
}

function setStyles(node: HTMLElement, styles: Record<string, string>): void {
  for (const [name, value] of Object.entries(styles)) {
    node.style.setProperty(
      name.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`),
      value,
    );
  }
}

function isPresent(child: Child): child is Node | string {
  return child !== false && child !== null && child !== undefined;
}
