/*
 * Builds the theme and language selects, puts them on the page and keeps document, selects and
 * `localStorage` in step. The `show` functions replace an unknown value with a default and put it
 * on screen; the `apply` functions also store what was shown. Stored values are applied as soon as
 * the cards are created, and changes made in another window arrive as `storage` events that are
 * shown but not stored again.
 */
import { ui } from '../../../shared/ui.ts';
import { isLanguage, isTheme, languages, type Theme, themes } from '../../runtime/appearance.ts';
import { element } from '../../runtime/elements.ts';

interface AppearanceChoices {
  themeSelect: HTMLSelectElement;
  languageSelect: HTMLSelectElement;
  /** Unknown themes count as the light one. */
  applyTheme(theme: unknown): void;
  /** Unknown languages count as English. */
  applyLanguage(language: unknown): void;
}

/** Puts the cards "Color theme" and "Language" below the settings page's heading and follows their choices. */
export function createAppearanceCards(page: HTMLElement | null): AppearanceChoices {
  // Both selects exist even without a page. Then only the cards are left out, while the stored
  // theme and language still take effect.
  const themeSelect = choice('ferlane-theme', ui('Color theme'), themes);
  const languageSelect = choice('ferlane-language', ui('Language'), languages);
  page
    ?.querySelector('.page-head')
    ?.after(
      settingCard(ui('Color theme'), ui('Choose the look and color palette for Ferlane.'), themeSelect),
      settingCard(ui('Language'), ui('Select the language for the application interface.'), languageSelect),
    );

  // Returns the theme that it settled on, so that `applyTheme` stores the checked value: 'pink' is
  // shown and stored as 'light'.
  function showTheme(value: unknown): Theme {
    const theme = isTheme(value) ? value : 'light';
    document.documentElement.setAttribute('color-theme', theme);
    // Setting `value` from code fires no `change` event, so this does not call `applyTheme` again.
    themeSelect.value = theme;
    return theme;
  }

  function applyTheme(value: unknown): void {
    localStorage.setItem('ferlane.theme', showTheme(value));
  }

  function showLanguage(value: unknown): string {
    const language = isLanguage(value) ? value : 'en';
    document.documentElement.lang = language;
    languageSelect.value = language;
    return language;
  }

  function applyLanguage(value: unknown): void {
    localStorage.setItem('ferlane.language', showLanguage(value));
  }

  // With nothing stored yet, `getItem` gives null, so this call also writes the defaults, 'light'
  // and, in the next line, 'en'.
  applyTheme(localStorage.getItem('ferlane.theme'));
  applyLanguage(localStorage.getItem('ferlane.language'));
  themeSelect.addEventListener('change', () => applyTheme(themeSelect.value));
  // The detached inspector looks like the workspace and speaks its language.
  window.addEventListener('storage', ({ key, newValue }) => {
    // The other window has already stored the value, so showing it is enough. After
    // `localStorage.clear()` the key is null and neither line applies.
    if (key === 'ferlane.theme') showTheme(newValue);
    if (key === 'ferlane.language') showLanguage(newValue);
  });
  languageSelect.addEventListener('change', () => applyLanguage(languageSelect.value));
  return { themeSelect, languageSelect, applyTheme, applyLanguage };
}

/**
 * The list of languages is recognized by identity, so it has to be passed as the imported array
 * itself; a copy would have its names marked for translation.
 */
function choice(id: string, label: string, options: readonly (readonly [string, string])[]): HTMLSelectElement {
  // Languages are named in themselves.
  const translate = options === languages ? 'no' : 'yes';
  const entries = options.map(([value, text]) => element('option', { value, translate }, text));
  // The heading of the card is not tied to the select, so the select carries its own name for
  // screen readers.
  return element('select', { id, 'aria-label': label }, ...entries);
}

function settingCard(title: string, text: string, control: HTMLElement): HTMLElement {
  return element('section', { className: 'setting-card' }, element('h2', {}, title), element('p', {}, text), control);
}
