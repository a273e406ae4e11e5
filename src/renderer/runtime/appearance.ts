/** Value of the root element's `color-theme`, and its label. */
export const themes = [
  ['light', 'Light'],
  ['dark', 'Clear Revenue'],
  ['dracula', 'Studio Signal'],
  ['monokai', 'Monokai'],
  ['neon', 'Editorial Dark'],
  ['coffee', 'Easy Coffee'],
] as const;

/** Value of the root element's `lang`, and the language's own name. */
export const languages = [
  ['en', 'English'],
  ['es', 'Español'],
  ['nl', 'Nederlands'],
  ['de', 'Deutsch'],
] as const;

export type Theme = (typeof themes)[number][0];
export type Language = (typeof languages)[number][0];

export function isTheme(value: unknown): value is Theme {
  return themes.some(([theme]) => theme === value);
}

export function isLanguage(value: unknown): value is Language {
  return languages.some(([language]) => language === value);
}
