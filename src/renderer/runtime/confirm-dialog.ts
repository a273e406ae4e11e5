import { element } from './elements.ts';

interface Question {
  message: string;
  confirmLabel: string;
  cancelLabel: string;
}

/** The answer to the question that came last; null once all are answered. */
let latest: Promise<boolean> | null = null;

/** Asks at once, or after the questions that are still open: two at a time would fight for the focus. */
export function showConfirmDialog(question: Question): Promise<boolean> {
  const answer = latest ? latest.then(() => ask(question)) : ask(question);
  latest = answer;
  void answer.then(() => {
    if (latest === answer) latest = null;
  });
  return answer;
}

/** What the open question is about is no longer shown. */
export function cancelQuestion(): void {
  document.querySelector<HTMLElement>('.app-confirm-cancel')?.click();
}

/**
 * Asks inside the page, in texts of the page's language. Yes only when the confirm button is pressed; no other key
 * handler runs meanwhile.
 *
 * It covers the page by itself. A modal `dialog` would have the browser style every element of the page anew, when it
 * opens and when it closes: beside hundreds of cards the answer to a click would come several frames late.
 */
function ask({ message, confirmLabel, cancelLabel }: Question): Promise<boolean> {
  const focused = document.activeElement;
  return new Promise((resolve) => {
    const answerButton = (className: string, label: string, answer: boolean) =>
      element('button', { type: 'button', className, onclick: () => close(answer) }, label);
    const cancel = answerButton('app-confirm-cancel', cancelLabel, false);
    const confirm = answerButton('app-confirm-ok', confirmLabel, true);
    const panel = element(
      'div',
      { className: 'app-confirm', role: 'alertdialog', translate: 'no', 'aria-modal': 'true', 'aria-label': message },
      element('p', {}, message),
      element('div', { className: 'app-confirm-actions' }, cancel, confirm),
    );
    const cover = element('div', { className: 'app-confirm-cover', popover: 'manual' }, panel);

    const holdKey = (event: KeyboardEvent) => {
      event.stopImmediatePropagation();
      const isSelectAll = event.key.toLowerCase() === 'a' && (event.ctrlKey || event.metaKey);
      if (isSelectAll || ['Tab', 'Escape'].includes(event.key)) event.preventDefault();
      if (event.key === 'Tab') (document.activeElement === confirm ? cancel : confirm).focus();
      if (event.key === 'Escape') close(false);
    };
    const holdFocus = ({ target }: FocusEvent) => {
      if (target instanceof Node && !cover.contains(target)) confirm.focus();
    };
    function close(answer: boolean): void {
      window.removeEventListener('keydown', holdKey, true);
      document.removeEventListener('focusin', holdFocus);
      cover.remove();
      if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
      resolve(answer);
    }

    for (const type of ['click', 'pointerdown', 'mousedown']) {
      cover.addEventListener(type, (event) => event.stopPropagation());
    }
    window.addEventListener('keydown', holdKey, true);
    document.addEventListener('focusin', holdFocus);
    // What lies outside an open dialog cannot be pressed.
    ([...document.querySelectorAll('dialog[open]')].at(-1) ?? document.body).append(cover);
    cover.showPopover();
    // The one that is drawn as the answer to Enter.
    confirm.focus();
  });
}
