/*
 * Shows the text and language of each message from `program` in the status element, and answers
 * clicks with the name of their action.
 */
import { dockStrip } from '../../desktop/page/docked-strip.ts';
import { translatePage } from '../translation/page-translator.ts';

const program = dockStrip(document.querySelector('header')?.offsetHeight ?? 0);
const status = document.querySelector('[role="status"]');

translatePage(() => {});
program.on((message) => {
  if (!status || !message) return;
  const { text, language } = JSON.parse(message);
  document.documentElement.lang = language;
  status.textContent = text;
});
document.addEventListener('click', ({ target }) => {
  // `closest` lets a click on something inside a button count for the button.
  const action = target instanceof Element && target.closest<HTMLElement>('[data-action]')?.dataset.action;
  if (action) program.tell(action);
});
