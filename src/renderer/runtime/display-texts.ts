import { ui } from '../../shared/ui.ts';
import { showConfirmDialog } from './confirm-dialog.ts';
import type { WorkspaceContext } from './context.ts';

/** The page in English: texts are shown as they are written. */
export function initialize({ extensions }: WorkspaceContext): void {
  extensions.translateText = (text) => text;
  extensions.confirmTranslated = (message) =>
    showConfirmDialog({ message, confirmLabel: ui('Continue'), cancelLabel: ui('Cancel') });
}
