import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import { element, setText } from '../../runtime/elements.ts';

export interface StatusLine {
  node: HTMLElement;
  say(text: string, kind?: 'error' | 'success'): void;
  /** The text stays until there is news. */
  clearError(): void;
}

/** Where a card tells what became of its last action. */
export function createStatusLine(
  node: HTMLElement = element('span', { className: 'setting-status', role: 'status', 'aria-live': 'polite' }),
): StatusLine {
  return {
    node,
    say(text, kind) {
      setText(node, text);
      node.classList.toggle('error', kind === 'error');
      node.classList.toggle('success', kind === 'success');
    },
    clearError: () => node.classList.remove('error'),
  };
}

/** Runs a save and tells how it goes. An answer of "no" counts as a failure with the card's own text. */
export async function reportSave(status: StatusLine, failure: string, save: () => Promise<boolean>): Promise<boolean> {
  status.say(ui('Saving…'));
  try {
    if (!(await save())) throw new Error(failure);
    status.say(ui('Saved'));
    return true;
  } catch (error) {
    status.say(errorText(error) || failure, 'error');
    return false;
  }
}
