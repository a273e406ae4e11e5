import type { WorkspaceApi } from '../../../../shared/bridge/workspace.ts';
import { normalize } from '../../../../shared/rules/getty-keywords.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import { element } from '../../../runtime/elements.ts';
import { pasteList, walkChips } from '../../metadata/keywords/keyword-chips.ts';
import { createCompletionList } from '../editor/completion-list.ts';
import { parseKeywords } from '../presets/preset-list.ts';

const PAUSE_MS = 120;
const CHOICES = 8;
const SHORTEST = 2;

/** As the dictionary writes it, or a term of the user's own, which the dictionary lacks. */
export interface GettyTerm {
  keyword: string;
  isCustom: boolean;
}

interface GettyEntry {
  input: HTMLInputElement;
  completions: HTMLElement;
  /** Takes what was typed: other assets are about to take the place of those that it is for. */
  finish(): void;
}

interface Parts {
  host: HTMLElement;
  /** Called at once when something is entered; takes its terms once the dictionary has been asked for them. */
  begin(): (terms: readonly GettyTerm[]) => void;
  removeLast(): void;
  say(text: string): void;
}

/** The field for Getty's terms, which it completes. Enter, a comma or leaving it adds what was typed, also a list. */
export function createGettyEntry(
  api: Pick<WorkspaceApi, 'getGettyKeywordCompletions'>,
  { host, begin, removeLast, say }: Parts,
): GettyEntry {
  const input = element('input', {
    id: 'getty-keyword-input',
    tabIndex: -1,
    className: 'add-keyword getty-keyword-input',
    autocomplete: 'off',
    'aria-label': ui('Add Getty keyword'),
  });
  const list = createCompletionList(host, choose, 'getty-keyword-completions');
  let latest = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function clear(): void {
    input.value = '';
    dropAnswers();
  }

  function dropAnswers(): void {
    clearTimeout(timer);
    latest += 1;
    list.close();
  }

  function choose(keyword: string): void {
    clear();
    begin()([{ keyword, isCustom: false }]);
  }

  async function complete(): Promise<void> {
    const number = latest;
    try {
      const terms = await api.getGettyKeywordCompletions(input.value.trim(), CHOICES);
      if (number === latest && document.activeElement === input) list.show(input, terms);
    } catch (error) {
      if (number === latest) say(errorText(error));
    }
  }

  async function termOf(typed: string): Promise<GettyTerm> {
    const terms = await api.getGettyKeywordCompletions(typed, CHOICES);
    const known = terms.find((term) => normalize(term) === normalize(typed));
    return { keyword: known ?? typed, isCustom: known === undefined };
  }

  async function enter(): Promise<void> {
    const text = input.value;
    const typed = parseKeywords(text);
    if (typed.length === 0) return;
    clear();
    const take = begin();
    try {
      take(await Promise.all(typed.map(termOf)));
    } catch (error) {
      say(errorText(error));
      input.value ||= text;
    }
  }

  input.addEventListener('input', () => {
    dropAnswers();
    if (input.value.trim().length >= SHORTEST) timer = setTimeout(() => void complete(), PAUSE_MS);
  });
  input.addEventListener('keydown', (event) => {
    if (!input.value) walkChips(event);
    // Who holds the key to delete a word means that word.
    if (event.key === 'Backspace' && !input.value && !event.repeat) removeLast();
    if (event.isComposing || (event.key !== 'Enter' && event.key !== ',')) return;
    event.preventDefault();
    void enter();
  });
  input.addEventListener('blur', () => void enter());
  input.addEventListener('paste', pasteList);

  return { input, completions: list.node, finish: () => void enter() };
}
