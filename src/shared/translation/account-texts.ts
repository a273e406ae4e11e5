import { accountPanelStrings } from './account-strings.ts';
import { loginStrings } from './login-strings.ts';
import { type TranslationTable, translated } from './table.ts';
import { updateStrings } from './update-strings.ts';

/** Every text of the screens that belong to the user's account. */
export const accountStrings: TranslationTable = Object.freeze({
  ...loginStrings,
  ...updateStrings,
  ...accountPanelStrings,
});

const expiry: TranslationTable = { 'Expires ': ['Caducan el ', 'Verlopen op ', 'Verfallen am '] };

/** An account text in the page's language. English, and whatever the table doesn't know, stays as it is. */
export function translateAccountText(text: string, language = 'en'): string {
  const whole = translated(accountStrings, text, language);
  if (whole !== undefined) return whole;
  const date = /^Expires (.+)$/s.exec(text)?.[1];
  const start = date && translated(expiry, 'Expires ', language);
  return start ? start + date : text;
}
