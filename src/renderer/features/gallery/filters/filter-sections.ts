import { ui } from '../../../../shared/ui.ts';
import { element } from '../../../runtime/elements.ts';
import { type AssetFilter, assetFilters, type FilterKey } from './asset-filters.ts';

/** One filter as the popover offers it now. */
interface FilterSection extends AssetFilter {
  key: FilterKey;
  /** The entries' labels, each with its checkbox. */
  entries: HTMLElement[];
  /** Not every entry is checked. */
  isActive: boolean;
  /** Says briefly what is checked; made anew for each place that shows it. */
  summary(): HTMLElement;
}

/** Finds the entries of every filter, whichever feature added them. A filter without entries is left out. */
export function readSections(menu: HTMLElement): FilterSection[] {
  return (Object.entries(assetFilters) as [FilterKey, AssetFilter][]).flatMap(([key, filter]) => {
    const boxes = [...menu.querySelectorAll<HTMLInputElement>(`input[${filter.attribute}]`)];
    const entries = boxes.flatMap((box) => box.closest('label') ?? []);
    const names = boxes.filter(({ checked }) => checked).flatMap((box) => nameOf(box) ?? []);
    const summary = () => summarize(names, entries.length);
    return entries.length > 0 ? { key, ...filter, entries, isActive: names.length < entries.length, summary } : [];
  });
}

const nameOf = (box: HTMLElement) => box.closest('label')?.querySelector<HTMLElement>('.filter-entry-name');

/** Each name stays a text of its own: some are translated, the user's words are not. */
function summarize(names: readonly HTMLElement[], count: number): HTMLElement {
  const summary = element('span', { className: 'filter-summary' });
  // By then the names stand there in the page's language.
  summary.onpointerenter = () => {
    summary.title = names.map(({ textContent }) => textContent).join(', ');
  };
  if (names.length === count) summary.append(ui('All'));
  else if (names.length === 0) summary.append(ui('None'));
  else summary.append(...firstNames(names));
  return summary;
}

function firstNames([first, second, ...others]: readonly HTMLElement[]): (Node | string)[] {
  const shown = [first, second].flatMap((name) => name?.cloneNode(true) ?? []);
  const more = others.length > 0 ? [` +${others.length}`] : [];
  return [...shown.flatMap((name, position) => (position > 0 ? [', ', name] : [name])), ...more];
}

/** A block that opens and closes; `expanded` remembers which ones are open. */
export function sectionBlock({ key, title, entries, summary }: FilterSection, expanded: Set<string>): HTMLElement {
  const block = element(
    'details',
    { className: 'filter-section', open: expanded.has(key), dataset: { section: key } },
    element('summary', {}, element('b', {}, title), summary()),
    element('div', { className: 'filter-entries' }, ...entries),
  );
  block.addEventListener('toggle', () => {
    if (!block.isConnected) return;
    if (block.open) expanded.add(key);
    else expanded.delete(key);
  });
  return block;
}

/** Beside each entry of a section that is pointed at or focused: one click, or the Enter key, unchecks all others. */
export function addOnlyButtons({ attribute, entries }: FilterSection, showOnly: (value: string) => void): void {
  if (entries.length < 2) return;
  for (const entry of entries) {
    const box = entry.querySelector<HTMLElement>(`[${attribute}]`);
    const value = box?.getAttribute(attribute) ?? '';
    // No part of the checkbox's name, and the focus stays where it is.
    const button = element('button', { type: 'button', className: 'filter-only', 'aria-hidden': 'true' }, ui('only'));
    button.tabIndex = -1;
    button.addEventListener('mousedown', (event) => event.preventDefault());
    button.addEventListener('click', () => showOnly(value));
    box?.setAttribute('aria-keyshortcuts', 'Enter');
    box?.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter') return;
      event.preventDefault();
      showOnly(value);
    });
    entry.append(button);
  }
}

/** Shows an active filter above the gallery; a click removes it. */
export function filterChip({ title, summary }: FilterSection, remove: () => void): HTMLElement {
  const chip = element(
    'button',
    { type: 'button', className: 'filter-chip', title: ui`Remove ${title.toLowerCase()} filter` },
    element('span', {}, title, ': '),
    summary(),
    element('span', { className: 'filter-chip-remove', 'aria-hidden': 'true' }, '×'),
  );
  chip.addEventListener('click', remove);
  return chip;
}
