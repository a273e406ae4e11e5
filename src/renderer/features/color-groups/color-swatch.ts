import { element } from '../../runtime/elements.ts';

/** A round mark in a group's colour; empty for assets without a group. */
export function colorSwatch(color = ''): HTMLElement {
  const swatch = element('span', { className: 'color-swatch', 'aria-hidden': 'true' });
  swatch.style.backgroundColor = color;
  return swatch;
}
