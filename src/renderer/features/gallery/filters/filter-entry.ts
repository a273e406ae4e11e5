import { element } from '../../../runtime/elements.ts';
import type { AssetFilter } from './asset-filters.ts';

export interface FilterEntry {
  value: string;
  /** The entry's name as it is shown; a text of our own or an element with the user's words. */
  name: string | HTMLElement;
  isChecked: boolean;
  swatch?: HTMLElement;
}

/** One choice of a filter: a checkbox with its name. */
export function filterEntry(
  { attribute }: AssetFilter,
  { value, name, isChecked, swatch }: FilterEntry,
  onChange: (value: string, isChecked: boolean) => void,
): HTMLLabelElement {
  const box = element('input', { type: 'checkbox', checked: isChecked });
  box.setAttribute(attribute, value);
  box.addEventListener('change', () => onChange(value, box.checked));
  const label = typeof name === 'string' ? element('span', {}, name) : name;
  label.classList.add('filter-entry-name');
  return element('label', { className: 'check' }, box, swatch, label);
}

/**
 * The choice of a filter that is empty as long as all of `values` pass: with one of them added or taken
 * away, and empty again when it holds them all.
 */
export function changedChoice(
  choice: ReadonlySet<string> | null,
  values: readonly string[],
  value: string,
  isChecked: boolean,
): Set<string> | null {
  const next = new Set(choice ?? values);
  if (isChecked) next.add(value);
  else next.delete(value);
  return values.every((known) => next.has(known)) ? null : next;
}
