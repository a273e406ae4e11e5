import { readFileSync } from 'node:fs';

/** Puts a page's markup into the test's document, without its scripts and style sheets. */
export function loadMarkup(file: string): void {
  const markup = readFileSync(file, 'utf8').replace(/<script.*?<\/script>|<link.*?>/g, '');
  document.documentElement.lang = 'en';
  document.documentElement.innerHTML = markup.replace(/^.*?<html[^>]*>|<\/html>.*$/gs, '');
}
