/*
 * Fetches the box's content once the page has loaded, builds its text, checkbox and buttons, and
 * then reports the height of the main element. A click, Escape or Enter sends the index of a
 * button together with the checkbox state; the arrow keys only move the focus.
 */
import type { PageLink } from '../../shared/bridge/page.ts';
import type { MessageBoxOptions } from '../message-box-options.ts';

/** Shows one message box and tells the shell which button was chosen. */
declare const desktopLink: PageLink;

// Not before: the style sheet decides the height.
addEventListener('load', async () => {
  const box = (await desktopLink.request('box.open', [])) as MessageBoxOptions;
  show(box);
  desktopLink.notify('box.ready', [document.querySelector('main')?.offsetHeight]);
});

function show(box: MessageBoxOptions): void {
  const { message, detail = '', buttons, checkboxLabel, checkboxChecked = false } = box;
  // With three buttons and no ids given, Enter stands for button 0 and Escape for button 2, the
  // last.
  const { defaultId = 0, cancelId = buttons.length - 1 } = box;
  const [messageLine, detailLine, row] = ['message', 'detail', 'buttons'].map((id) => document.getElementById(id));
  if (!messageLine || !detailLine || !row) return;
  const checkbox = Object.assign(document.createElement('input'), { type: 'checkbox', checked: checkboxChecked });
  const answer = (response: number) => desktopLink.notify('box.answer', [response, checkbox.checked]);

  messageLine.textContent = message;
  detailLine.textContent = detail;
  // Without a label the checkbox stays out of the page, but its initial state still goes with the
  // answer.
  if (checkboxLabel !== undefined) {
    const label = document.createElement('label');
    label.append(checkbox, checkboxLabel);
    row.before(label);
  }
  for (const [index, label] of buttons.entries()) {
    const button = Object.assign(document.createElement('button'), { textContent: label });
    if (index === defaultId) button.className = 'primary';
    button.addEventListener('click', () => answer(index));
    row.append(button);
    // Only an element that is in the document can take the focus, so this follows the append.
    if (index === defaultId) button.focus();
  }
  // Enter on a focused button is left to the browser, which turns it into a click; answering here
  // too would send a second answer.
  addEventListener('keydown', (event) => {
    if (event.key === 'Escape') answer(cancelId);
    else if (event.key === 'Enter' && !(event.target instanceof HTMLButtonElement)) answer(defaultId);
    else if (event.key.startsWith('Arrow')) moveFocus(row, event.key === 'ArrowLeft' || event.key === 'ArrowUp');
  });
}

function moveFocus(row: HTMLElement, isBack: boolean): void {
  // At either end of the row there is no sibling button, so the focus stays where it is.
  const next = isBack ? document.activeElement?.previousElementSibling : document.activeElement?.nextElementSibling;
  if (next instanceof HTMLButtonElement && next.parentElement === row) next.focus();
}
