import type { WorkspaceApi } from '../../../../shared/bridge/workspace.ts';
import { normalize } from '../../../../shared/rules/getty-keywords.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import { element } from '../../../runtime/elements.ts';
import { walkChips } from '../../metadata/keywords/keyword-chips.ts';
import { createCompletionList } from '../editor/completion-list.ts';

const PAUSE_MS = 120;
const CHOICES = 8;
const SHORTEST = 2;

interface GettyEntry {
  input: HTMLInputElement;
  completions: HTMLElement;
  /** Another asset is shown: what was typed and asked for the last one is void. */
  clear(): void;
}

/** The field for Getty's terms, which it completes. What the dictionary lacks is approved as a term of the user's own. */
export function createGettyEntry(
  api: Pick<WorkspaceApi, 'getGettyKeywordCompletions'>,
  host: HTMLElement,
  approve: (keyword: string, origin?: 'custom') => void,
  say: (text: string) => void,
): GettyEntry {
  const input = element('input', {
    className: 'add-keyword getty-keyword-input',
    autocomplete: 'off',
    'aria-label': ui('Add Getty keyword'),
  });
  const list = createCompletionList(host, (term) => take(term), 'getty-keyword-completions');
  let latest = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function dropAnswers(): void {
    clearTimeout(timer);
    latest += 1;
    list.close();
  }

  function take(keyword: string, origin?: 'custom'): void {
    dropAnswers();
    approve(keyword, origin);
  }

  /** Null when something else has been typed meanwhile, or the dictionary fails. */
  async function ask(prefix: string): Promise<string[] | null> {
    const number = latest;
    try {
      const terms = await api.getGettyKeywordCompletions(prefix, CHOICES);
      return number === latest && input.value.trim() === prefix ? terms : null;
    } catch (error) {
      if (number === latest) say(errorText(error));
      return null;
    }
  }

  async function complete(): Promise<void> {
    const terms = await ask(input.value.trim());
    if (terms) list.show(input, terms);
  }

  async function enter(): Promise<void> {
    const keyword = input.value.trim();
    if (!keyword) return;
    const isTyped = (term: string) => normalize(term) === normalize(keyword);
    const offered = list.choices().find(isTyped);
    if (offered !== undefined) {
      take(offered);
      return;
    }
    dropAnswers();
    const terms = await ask(keyword);
    const term = terms?.find(isTyped);
    if (terms) take(term ?? keyword, term === undefined ? 'custom' : undefined);
  }

  input.addEventListener('input', () => {
    dropAnswers();
    if (input.value.trim().length >= SHORTEST) timer = setTimeout(() => void complete(), PAUSE_MS);
  });
  input.addEventListener('keydown', (event) => {
    if (!input.value) walkChips(event);
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    void enter();
  });

  return {
    input,
    completions: list.node,
    clear() {
      input.value = '';
      dropAnswers();
    },
  };
}
