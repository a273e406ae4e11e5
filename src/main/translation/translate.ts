import { rule, translateWithRules } from '../../shared/translation/rule.ts';
import { localeIndex, translated } from '../../shared/translation/table.ts';
import type { Library } from '../persistence/operations.ts';
import { translations } from './translations.ts';

const rules = Object.entries(translations)
  .filter(([text]) => text.includes('{1'))
  .map(([text, outputs]) => rule(text, ...outputs));

/** A text of the menus and dialogs in the user's language; English where there is no translation. */
export const translate = (text: string, language: string): string =>
  translated(translations, text, language) ??
  (localeIndex(language) === undefined ? undefined : translateWithRules(rules, text, language, (part) => part)) ??
  text;

/** The interface language as stored, or "en" while none is known. It never fails. */
export function currentLanguage(getDatabase?: (() => Pick<Library, 'getPreference'> | null) | null): string {
  try {
    const language = getDatabase?.()?.getPreference('ui.language');
    return typeof language === 'string' && language ? language : 'en';
  } catch {
    return 'en';
  }
}
