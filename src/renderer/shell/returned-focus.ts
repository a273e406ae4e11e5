/**
 * A button that rests while it works loses the keyboard's focus. It has it back as soon as it can be pressed again,
 * unless the user has gone on meanwhile.
 */
export function returnFocusToButtons(): void {
  const isLost = () => document.activeElement === document.body;
  const watcher = new MutationObserver(([change]) => {
    const button = change?.target;
    if (button instanceof HTMLButtonElement && !button.disabled && isLost()) button.focus({ preventScroll: true });
  });
  document.addEventListener('focusin', ({ target }) => {
    watcher.disconnect();
    const isByKeyboard = target instanceof HTMLButtonElement && target.matches(':focus-visible');
    if (isByKeyboard) watcher.observe(target, { attributes: true, attributeFilter: ['disabled'] });
  });
  const goOn = () => {
    if (isLost()) watcher.disconnect();
  };
  document.addEventListener('keydown', goOn, true);
  document.addEventListener('pointerdown', () => watcher.disconnect(), true);
}
