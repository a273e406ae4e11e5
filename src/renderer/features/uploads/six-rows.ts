const ROWS = 6;

/** With more than six rows a list scrolls inside the height of the first six. */
export function capAtSix(list: HTMLElement, rowSelector: string, count: number): void {
  const sixth = count > ROWS ? list.querySelectorAll<HTMLElement>(rowSelector)[ROWS - 1] : undefined;
  if (!sixth) {
    list.style.removeProperty('height');
    return;
  }
  const height = sixth.getBoundingClientRect().bottom - list.getBoundingClientRect().top + list.scrollTop;
  // Hidden with its page, it has no height yet.
  if (height > 0) list.style.setProperty('height', `${Math.ceil(height)}px`);
}
