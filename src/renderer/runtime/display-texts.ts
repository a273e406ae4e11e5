import { ui } from '../../shared/ui.ts';
import { translatePage } from '../translation/page-translator.ts';
import { translateText } from '../translation/translate-text.ts';
import { showConfirmDialog } from './confirm-dialog.ts';
import type { WorkspaceContext } from './context.ts';
import { translateFieldErrors } from './field-errors.ts';

/** Shows the page in the user's language, and lets features ask for a text in it. */
export function initialize({ actions, extensions }: WorkspaceContext): void {
  const inPageLanguage = (text: string) => translateText(text, document.documentElement.lang);
  extensions.translateText = inPageLanguage;
  extensions.confirmTranslated = (message) =>
    showConfirmDialog({
      message: inPageLanguage(message),
      confirmLabel: inPageLanguage(ui('Continue')),
      cancelLabel: inPageLanguage(ui('Cancel')),
    });
  translateFieldErrors();
  translatePage(() => {
    // Dates and numbers are written in the page's language by those who show them.
    actions.renderGrid();
    actions.renderInspector();
    actions.renderAgencies();
  });
}
