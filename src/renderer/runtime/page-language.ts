/** For what the translator leaves alone: numbers, dates, and texts that are written in the page's language. */
export function whenLanguageChanges(follow: () => void): void {
  new MutationObserver(follow).observe(document.documentElement, { attributeFilter: ['lang'] });
}
