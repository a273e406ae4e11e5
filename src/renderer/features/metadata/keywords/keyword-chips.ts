import { ui } from '../../../../shared/ui.ts';
import { element, ownWords } from '../../../runtime/elements.ts';
import { ADVISED_KEYWORDS, PRIORITY_KEYWORDS } from './keyword-list.ts';

interface KeywordChips {
  keywords: readonly string[];
  removeTitle: string;
  onRemove(keyword: string): void;
}

/**
 * A chip for each keyword, and a divider after those that weigh most. The Tab key passes fifty of them by;
 * the arrow keys lead from the empty field into them.
 */
export function keywordChips({ keywords, removeTitle, onRemove }: KeywordChips): HTMLElement[] {
  const chips = keywords.map((keyword, place) => {
    const id = `keyword-${place}`;
    const handlers = { onclick: () => onRemove(keyword), onkeydown: walkChips };
    const words = ownWords(keyword);
    words.id = id;
    // Whoever hears the buttons only must know which keyword each removes.
    const button = element(
      'button',
      { type: 'button', tabIndex: -1, title: removeTitle, 'aria-labelledby': id, ...handlers },
      '×',
    );
    return element('span', { className: 'keyword' }, words, button);
  });
  if (chips.length > PRIORITY_KEYWORDS) {
    const divider = element('span', { className: 'keyword-priority-divider', 'aria-hidden': 'true' });
    chips.splice(PRIORITY_KEYWORDS, 0, divider);
  }
  return chips;
}

interface KeywordEntry {
  placeholder: string;
  label: string;
  onEnter(text: string): void;
}

/** Enter, a comma or leaving the field adds what was typed. */
export function keywordEntry({ placeholder, label, onEnter }: KeywordEntry): HTMLInputElement {
  const input = element('input', {
    id: 'keyword-entry-input',
    tabIndex: -1,
    className: 'add-keyword',
    autocomplete: 'off',
    placeholder,
    'aria-label': label,
  });
  input.addEventListener('keydown', (event) => {
    if (!input.value) walkChips(event);
    if (event.isComposing || (event.key !== 'Enter' && event.key !== ',')) return;
    event.preventDefault();
    onEnter(input.value);
  });
  input.addEventListener('blur', () => {
    if (input.value.trim()) onEnter(input.value);
  });
  input.addEventListener('paste', pasteList);
  return input;
}

/** A field of one line would join the lines of a pasted list. */
export function pasteList(event: ClipboardEvent): void {
  const text = event.clipboardData?.getData('text/plain').trim() ?? '';
  if (!/[\r\n]/.test(text)) return;
  event.preventDefault();
  document.execCommand('insertText', false, text.replace(/[\r\n]+/g, ', '));
}

/** Steps among the chips and the field behind them. */
export function walkChips(event: KeyboardEvent): void {
  const { key, target } = event;
  const hasModifier = event.ctrlKey || event.metaKey || event.altKey || event.shiftKey;
  if (hasModifier || !(target instanceof HTMLElement) || !(key === 'ArrowLeft' || key === 'ArrowRight')) return;
  const stops = target.closest('.keyword-editor')?.querySelectorAll<HTMLElement>('.keyword button, .add-keyword') ?? [];
  const next = [...stops].indexOf(target) + (key === 'ArrowLeft' ? -1 : 1);
  event.preventDefault();
  stops[next]?.focus();
}

/** The number beside the field's label, which says when it is not what agencies ask for. */
export function showKeywordCount(host: Element, count: number): void {
  const counter = keywordCounter(host);
  const isAdvised = count >= ADVISED_KEYWORDS.from && count <= ADVISED_KEYWORDS.to;
  counter.className = isAdvised ? 'keyword-count' : 'keyword-count out-of-range';
  counter.textContent = `(${count})`;
  counter.title = isAdvised ? '' : ui('Recommended range: 7–50 keywords');
  const spoken = isAdvised ? ui`${count} keywords` : ui`${count} keywords, outside the recommended range of 7 to 50`;
  counter.setAttribute('aria-label', spoken);
}

/** Of assets whose keywords differ: how many they have in common. */
export function showSharedKeywordCount(host: Element, count: number): void {
  const counter = keywordCounter(host);
  counter.className = 'keyword-count';
  counter.textContent = ui`(${count} shared)`;
  counter.title = '';
  counter.setAttribute('aria-label', ui`${count} keywords shared by all selected assets`);
}

function keywordCounter(host: Element): HTMLElement {
  const label = host.closest('label, .keyword-field')?.querySelector('.field-label-text');
  const counter = document.getElementById('keyword-count') ?? element('span', { id: 'keyword-count' });
  if (!counter.isConnected) label?.append(' ', counter);
  return counter;
}
