import { translateAccountText } from '../../shared/translation/account-texts.ts';
import { isLanguage } from './appearance.ts';

type Translate = (text: string) => string;

/** The texts of the pages before the workspace, in the language that the main process names. */
interface PageTexts {
  /** Shows every text again; an unknown language changes nothing. */
  setLanguage(language: string): void;
  /** Takes an English text, or a function where translated parts are put together. */
  show(element: Element, text: string | ((translate: Translate) => string)): void;
}

/** The page's own labels are marked with `data-label`. */
export function createPageTexts(): PageTexts {
  const texts = new Map<Element, string | ((translate: Translate) => string)>();
  const translate: Translate = (text) => translateAccountText(text, document.documentElement.lang);
  const draw = (element: Element) => {
    const text = texts.get(element) ?? '';
    element.textContent = typeof text === 'string' ? translate(text) : text(translate);
  };
  for (const label of document.querySelectorAll('[data-label]')) {
    texts.set(label, label.textContent?.replace(/\s+/g, ' ').trim() ?? '');
  }
  return {
    setLanguage: (language) => {
      if (!isLanguage(language) || language === document.documentElement.lang) return;
      document.documentElement.lang = language;
      for (const element of texts.keys()) draw(element);
    },
    show: (element, text) => {
      texts.set(element, text);
      draw(element);
    },
  };
}

/** An element that the page's markup is known to have. */
export function byId<E extends HTMLElement>(id: string, type: new () => E): E {
  const found = document.getElementById(id);
  if (!(found instanceof type)) throw new Error(`The page has no "${id}".`);
  return found;
}
