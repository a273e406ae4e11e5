import { element } from '../../../runtime/elements.ts';

export interface CompletionList {
  node: HTMLElement;
  /** Nothing is highlighted at first. */
  show(input: HTMLInputElement, choices: readonly string[]): void;
  close(): void;
  choices(): readonly string[];
}

let lists = 0;

/**
 * Choices under a field. While they are shown, the arrow keys, Enter on a highlighted one and Escape belong to them;
 * the listener on `host` must hear these keys before the field's own handlers.
 */
export function createCompletionList(
  host: HTMLElement,
  choose: (choice: string, input: HTMLInputElement) => void,
  className = '',
): CompletionList {
  lists += 1;
  const id = `keyword-completions-${lists}`;
  const node = element('div', { id, className: `keyword-completions popover ${className}`.trim(), role: 'listbox' });
  node.hidden = true;
  let input: HTMLInputElement | null = null;
  let choices: readonly string[] = [];
  let place = -1;

  function highlight(to: number): void {
    place = to;
    for (const [index, option] of [...node.children].entries()) {
      option.setAttribute('aria-selected', String(index === to));
      if (index === to) option.scrollIntoView({ block: 'nearest' });
    }
    if (to < 0) input?.removeAttribute('aria-activedescendant');
    else input?.setAttribute('aria-activedescendant', `${id}-${to}`);
  }

  function close(): void {
    choices = [];
    node.hidden = true;
    node.replaceChildren();
    input?.setAttribute('aria-expanded', 'false');
    highlight(-1);
  }

  function pick(choice: string | undefined): void {
    const chosenFor = input;
    close();
    if (choice !== undefined && chosenFor) choose(choice, chosenFor);
  }

  const steps: Record<string, () => void> = {
    ArrowDown: () => highlight(place + 1 < choices.length ? place + 1 : 0),
    ArrowUp: () => highlight(place > 0 ? place - 1 : choices.length - 1),
    Enter: () => pick(choices[place]),
    Escape: close,
  };

  host.addEventListener(
    'keydown',
    (event) => {
      const hasModifier = event.ctrlKey || event.metaKey || event.altKey;
      const step = hasModifier || event.isComposing ? undefined : steps[event.key];
      if (node.hidden || !step || (event.key === 'Enter' && place < 0)) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      step();
    },
    true,
  );
  host.addEventListener('focusin', ({ target }) => {
    if (!(target instanceof HTMLInputElement)) return;
    target.setAttribute('role', 'combobox');
    target.setAttribute('aria-autocomplete', 'list');
    target.setAttribute('aria-controls', id);
    target.setAttribute('aria-expanded', String(!node.hidden));
  });
  // Before the editor of several assets, which keeps this event to itself.
  window.addEventListener('focusout', ({ target }) => target instanceof Node && host.contains(target) && close(), true);

  return {
    node,
    close,
    choices: () => choices,
    show(shownFor, shown) {
      input = shownFor;
      choices = shown;
      const options = shown.map((choice, index) => {
        const option = element(
          'button',
          { type: 'button', id: `${id}-${index}`, role: 'option', tabIndex: -1, title: choice, translate: 'no' },
          choice,
        );
        // A click would come after the field has lost the focus and added what was typed.
        option.addEventListener('mousedown', (event) => {
          event.preventDefault();
          pick(choice);
        });
        return option;
      });
      node.replaceChildren(...options);
      node.hidden = shown.length === 0;
      input.setAttribute('aria-expanded', String(!node.hidden));
      highlight(-1);
    },
  };
}
