/** The portal marks its controls for its own tests, in every language alike. */
export const marked = (marker: string): string => `[data-testid="${marker}"]`;

/** A script for the page, with the words that its conditions are written in. */
export const inPage = (body: string): string => `(() => {
  const all = (selector, root = document) => [...root.querySelectorAll(selector)];
  const hasBox = (element) => element.getClientRects().length > 0;
  const isRendered = (element) => hasBox(element) && getComputedStyle(element).visibility !== 'hidden';
  const isEnabled = (element) => !element.disabled && element.getAttribute('aria-disabled') !== 'true';
  const textOf = (element) => (element?.textContent ?? '').trim();
  ${body}
})()`;

export const exists = (...selectors: string[]): string =>
  inPage(
    `return ${selectors.map((selector) => `!!document.querySelector(${JSON.stringify(selector)})`).join(' || ')};`,
  );

export const isGone = (selector: string): string =>
  inPage(`return !document.querySelector(${JSON.stringify(selector)});`);
