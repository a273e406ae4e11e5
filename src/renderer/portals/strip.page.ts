import { dockStrip } from '../../desktop/page/docked-strip.ts';

const program = dockStrip(document.querySelector('header')?.offsetHeight ?? 0);
const status = document.querySelector('[role="status"]');

program.on((text) => {
  if (status && text) status.textContent = text;
});
document.addEventListener('click', ({ target }) => {
  const action = target instanceof Element && target.closest<HTMLElement>('[data-action]')?.dataset.action;
  if (action) program.tell(action);
});
