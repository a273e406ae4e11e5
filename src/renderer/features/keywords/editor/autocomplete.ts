import type { WorkspaceContext } from '../../../runtime/context.ts';
import { foldedKeyword } from '../../metadata/keywords/keyword-list.ts';
import { textOfChip } from './chip-analytics.ts';
import { createCompletionList } from './completion-list.ts';

const CHOICES = 8;
const SHORTEST = 2;

/** Offers keywords that sell while one is being typed. */
export function initialize({ api }: Pick<WorkspaceContext, 'api'>): void {
  const host = document.getElementById('keyword-editor');
  if (!host) return;
  // The field for one photo and that for several take turns in the host.
  const list = createCompletionList(host, enter);
  let latest = 0;

  const present = () => new Set([...host.querySelectorAll('.keyword')].map((chip) => foldedKeyword(textOfChip(chip))));

  async function complete(input: HTMLInputElement): Promise<void> {
    latest += 1;
    const number = latest;
    const prefix = input.value.trim();
    if (prefix.length < SHORTEST) {
      list.close();
      return;
    }
    const found = await api.getKeywordCompletions(prefix, CHOICES).catch(() => []);
    if (number !== latest || document.activeElement !== input) return;
    const chips = present();
    list.show(
      input,
      found.filter((keyword) => !chips.has(foldedKeyword(keyword))),
    );
  }

  host.addEventListener('input', ({ target }) => {
    if (target instanceof HTMLInputElement) void complete(target);
  });
  // What is entered, by whatever key, is complete.
  host.addEventListener('keydown', ({ key, isComposing }) => {
    if (isComposing || (key !== 'Enter' && key !== ',' && key !== 'Escape')) return;
    latest += 1;
    list.close();
  });
  // Outside the host, whose content is drawn anew at any time.
  host.after(list.node);
}

/** As if it had been typed. */
function enter(choice: string, input: HTMLInputElement): void {
  input.value = choice;
  input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
}
