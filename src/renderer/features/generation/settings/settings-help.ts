/*
 * One tooltip element, shared by the help buttons in the given regions, is filled, shown and
 * placed beside whichever button was last entered, focused or clicked. `active` ties the handlers
 * together: showing sets it, hiding clears it, and leaving a button hides the text only if that
 * button is still the active one. Buttons are collected once, during the call, so one added to a
 * region later gets no listeners.
 */
import { element, setText } from '../../../runtime/elements.ts';
import { HELP_ID, HELP_TEXTS, type HelpKey } from './help-button.ts';

const EDGE = 12;
const GAP = 8;

/** One explanation for the whole page, at whichever "?" the pointer or the keyboard is. */
export function connectSettingsHelp(regions: readonly HTMLElement[]): void {
  const help = element('div', { id: HELP_ID, className: 'popover help-text', role: 'tooltip', hidden: true });
  document.body.append(help);
  let active: HTMLElement | null = null;

  function hideHelp(): void {
    active?.setAttribute('aria-expanded', 'false');
    active = null;
    help.hidden = true;
  }

  function showHelp(button: HTMLElement): void {
    hideHelp();
    active = button;
    button.setAttribute('aria-expanded', 'true');
    setText(help, HELP_TEXTS[button.dataset.help as HelpKey] ?? '');
    // Has to come before the placing, because a hidden element measures zero by zero.
    help.hidden = false;
    positionHelp(button);
  }

  function positionHelp(button: HTMLElement): void {
    const place = button.getBoundingClientRect();
    const { width, height } = help.getBoundingClientRect();
    const centred = place.left + place.width / 2 - width / 2;
    // In a window 400 wide, a text 200 wide centred on 390 would start at 290, and the inner limit
    // pulls it back to 188. The outer limit wins when the text is too wide for the window, so its
    // beginning stays in view.
    const left = Math.max(EDGE, Math.min(centred, window.innerWidth - width - EDGE));
    const hasRoom = place.bottom + height + GAP + 2 <= window.innerHeight;
    const top = hasRoom ? place.bottom + GAP : Math.max(EDGE, place.top - height - GAP);
    Object.assign(help.style, { left: `${left}px`, top: `${top}px` });
  }

  for (const button of regions.flatMap((region) => [...region.querySelectorAll<HTMLElement>('.help-button')])) {
    for (const type of ['pointerenter', 'focus', 'click']) button.addEventListener(type, () => showHelp(button));
    for (const type of ['pointerleave', 'blur']) button.addEventListener(type, () => active === button && hideHelp());
  }
  document.addEventListener('pointerdown', ({ target }) => {
    if (!(target instanceof Element && target.closest('.help-button'))) hideHelp();
  });
  const hideByKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !active) return;
    // The first press is for the explanation; the next one leaves the settings.
    event.preventDefault();
    hideHelp();
  };
  document.addEventListener('keydown', hideByKey, { capture: true });
  window.addEventListener('resize', hideHelp);
  // Scroll events of inner containers do not bubble, so only a capturing listener hears them here.
  document.addEventListener('scroll', hideHelp, true);
}
