/*
 * Translates the body once, then keeps it translated through two observers: one for changes in the
 * body, one for the root's `lang`. The English source of each translated text or attribute is
 * remembered beside its output, so a new language starts from English and not from the last
 * translation. Its own writes would be reported as changes too, so those records are thrown away
 * after each pass.
 */
import { shownTexts, sourceOf } from '../runtime/shown-texts.ts';
import { translateAttribute, translateText } from './translate-text.ts';

const ATTRIBUTES = ['placeholder', 'title', 'aria-label'] as const;
type TranslatedAttribute = (typeof ATTRIBUTES)[number];
/** The user's own words, and texts that are shown in the right language already. */
const isKept = (element: Element): boolean => element.closest('[translate]')?.getAttribute('translate') === 'no';
/**
 * Only the text inside these is left alone; their attributes, such as a text area's placeholder,
 * are still translated.
 */
const NO_TEXT = new Set(['SCRIPT', 'STYLE', 'TEXTAREA']);

const OBSERVED = {
  subtree: true,
  childList: true,
  characterData: true,
  attributes: true,
  attributeFilter: [...ATTRIBUTES, 'translate'],
} satisfies MutationObserverInit;

/**
 * Shows the page in its root's language. Features write English; what they write is translated before it is painted.
 * `whenChanged` follows each change of the language.
 */
export function translatePage(whenChanged: () => void): void {
  const root = document.documentElement;
  // Weak keys let an element that has left the page be freed together with its memory.
  const attributes = new WeakMap<Element, Map<TranslatedAttribute, { source: string; output: string }>>();
  let language = root.lang;

  function translateNode(node: Text): void {
    const text = node.data.trim();
    if (!text) return;
    const source = sourceOf(node);
    const output = translateText(source, language);
    const parent = node.parentElement;
    // The choice stays the English word, whatever it is called on the screen.
    if (parent instanceof HTMLOptionElement && !parent.hasAttribute('value')) parent.value = source;
    if (output === source) shownTexts.delete(node);
    else shownTexts.set(node, { source, output });
    // Only the trimmed part is replaced, which keeps the white space around it. The replacement is
    // a function because a "$" in a plain string could be read as a pattern.
    if (output !== text) node.data = node.data.replace(text, () => output);
  }

  function translateAttributes(element: Element): void {
    let memory = attributes.get(element);
    for (const name of ATTRIBUTES) {
      const value = element.getAttribute(name);
      if (value === null) continue;
      if (!memory) {
        memory = new Map();
        attributes.set(element, memory);
      }
      const shown = memory.get(name);
      // A value equal to the last output was written here, so its source still holds: "Annuleren"
      // leads back to "Cancel". Any other value is new from the program and becomes the source
      // itself.
      const source = shown?.output === value ? shown.source : value;
      const output = translateAttribute(source, language);
      memory.set(name, { source, output });
      if (output !== value) element.setAttribute(name, output);
    }
  }

  /** Everything below but marked elements with what they hold. */
  function translateBelow(start: Node): void {
    if (start instanceof Text) {
      if (start.parentElement && !isKept(start.parentElement)) translateNode(start);
    } else if (start instanceof Element) {
      if (isKept(start)) translateInside(start);
      else translateElement(start);
    }
  }

  /** The program's own words among the user's. */
  function translateInside(kept: Element): void {
    // Without child elements there can be nothing marked "yes", and the search is spared.
    if (!kept.firstElementChild) return;
    for (const element of kept.querySelectorAll('[translate="yes"]')) translateElement(element);
  }

  function translateElement(element: Element): void {
    // Looks at this element's own mark only; `translateBelow` has checked the ancestors where a
    // pass starts at a changed node.
    if (element.getAttribute('translate') === 'no') {
      translateInside(element);
      return;
    }
    if (element.hasAttributes()) translateAttributes(element);
    const hasTexts = !NO_TEXT.has(element.tagName);
    for (let node = element.firstChild; node; node = node.nextSibling) {
      if (node instanceof Element) translateElement(node);
      else if (hasTexts && node instanceof Text) translateNode(node);
    }
  }

  function takeIn(records: readonly MutationRecord[]): void {
    // Sets handle a node once however many records name it. `trees` are translated with all they
    // hold, `alone` only in their attributes.
    const [trees, alone] = [new Set<Node>(), new Set<Element>()];
    for (const { type, target, attributeName, addedNodes } of records) {
      // A changed `translate` mark affects everything below, so it counts as a tree, and so does a
      // changed text node.
      if (type === 'childList') for (const node of addedNodes) trees.add(node);
      else if (target instanceof Element && attributeName !== 'translate') alone.add(target);
      else trees.add(target);
    }
    // A node may have been removed again before its record arrives.
    for (const node of trees) if (node.isConnected) translateBelow(node);
    for (const element of alone) if (element.isConnected && !isKept(element)) translateAttributes(element);
    // What was written here is no news.
    observer.takeRecords();
  }

  const observer = new MutationObserver(takeIn);
  // The first pass comes before `observe`, so its writes are not recorded.
  translateBelow(document.body);
  observer.observe(document.body, OBSERVED);

  new MutationObserver(() => {
    // Writing the same `lang` again is reported as well, and needs no work.
    if (root.lang === language) return;
    language = root.lang;
    // Waiting records are used up in the new language. The whole body follows, because unchanged
    // texts have no record.
    takeIn(observer.takeRecords());
    translateBelow(document.body);
    observer.takeRecords();
    whenChanged();
  }).observe(root, { attributes: true, attributeFilter: ['lang'] });
}
