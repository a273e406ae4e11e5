import { element } from './elements.ts';

interface Question {
  message: string;
  confirmLabel: string;
  cancelLabel: string;
}

/** Asks inside the page, in texts of the page's language. Yes only when the confirm button is pressed; no other key handler runs meanwhile. */
export function showConfirmDialog({ message, confirmLabel, cancelLabel }: Question): Promise<boolean> {
  const dialog = element(
    'dialog',
    { className: 'app-confirm', translate: 'no', 'aria-label': message },
    element('p', {}, message),
  );
  const answerButton = (className: string, label: string, answer: string) =>
    element('button', { type: 'button', className, onclick: () => dialog.close(answer) }, label);
  const cancel = answerButton('app-confirm-cancel', cancelLabel, '');
  const confirm = answerButton('app-confirm-ok', confirmLabel, 'yes');
  dialog.append(element('div', { className: 'app-confirm-actions' }, cancel, confirm));

  for (const type of ['click', 'pointerdown', 'mousedown']) {
    dialog.addEventListener(type, (event) => event.stopPropagation());
  }
  const holdKey = (event: Event) => event.stopImmediatePropagation();
  window.addEventListener('keydown', holdKey, true);
  document.body.append(dialog);
  dialog.showModal();
  // The one that is drawn as the answer to Enter.
  confirm.focus();

  return new Promise((resolve) => {
    dialog.addEventListener('close', () => {
      window.removeEventListener('keydown', holdKey, true);
      dialog.remove();
      resolve(dialog.returnValue === 'yes');
    });
  });
}
