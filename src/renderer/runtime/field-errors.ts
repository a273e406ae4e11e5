import { translateAccountText } from '../../shared/translation/account-texts.ts';
import { ui } from '../../shared/ui.ts';

/** What a field lacks is said in the page's language; the browser itself would say it in the system's. */
export function translateFieldErrors(): void {
  window.addEventListener(
    'invalid',
    ({ target }) => {
      if (!(target instanceof HTMLInputElement)) return;
      target.setCustomValidity('');
      const { valid, valueMissing } = target.validity;
      const text = valueMissing ? ui('Please fill out this field.') : ui('Please enter a valid value.');
      if (!valid) target.setCustomValidity(translateAccountText(text, document.documentElement.lang));
    },
    true,
  );
  // A field with such a text counts as wrong until it is taken back.
  window.addEventListener(
    'input',
    ({ target }) => {
      const form = target instanceof Element ? target.closest('form') : null;
      for (const field of form?.querySelectorAll('input') ?? []) field.setCustomValidity('');
    },
    true,
  );
}
