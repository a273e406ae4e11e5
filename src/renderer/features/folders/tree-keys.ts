/**
 * Tab reaches one folder of the tree; the arrow keys walk from there, and open and close branches.
 * Answers a function to call whenever the rows have changed.
 */
export function connectTreeKeys(tree: HTMLElement, toggle: (directory: string) => void): () => void {
  const buttons = () => [...tree.querySelectorAll<HTMLElement>('.folder-button')];
  let stop: HTMLElement | undefined;

  function keepOneStop(): void {
    const all = buttons();
    if (!stop || !all.includes(stop)) {
      stop = all.find((button) => button.matches('.selected-folder')) ?? all[0];
    }
    for (const button of all) {
      const tabIndex = button === stop ? 0 : -1;
      if (button.tabIndex !== tabIndex) button.tabIndex = tabIndex;
    }
  }

  function targetOf(key: string, all: HTMLElement[], current: number): HTMLElement | undefined {
    if (key === 'ArrowDown') return all[current + 1];
    if (key === 'ArrowUp') return all[Math.max(0, current - 1)];
    return key === 'Home' ? all[0] : all.at(-1);
  }

  tree.addEventListener('focusin', ({ target }) => {
    const button = folderButtonOf(target);
    if (!button || button === stop) return;
    stop = button;
    keepOneStop();
  });

  tree.addEventListener('keydown', (event) => {
    if (event.ctrlKey || event.metaKey || event.altKey || event.shiftKey) return;
    const all = buttons();
    const button = folderButtonOf(event.target);
    const current = button ? all.indexOf(button) : -1;
    if (['ArrowDown', 'ArrowUp', 'Home', 'End'].includes(event.key)) {
      targetOf(event.key, all, current)?.focus();
    } else if (button && isToToggle(button, event.key)) {
      toggle(button.dataset.folderPath ?? '');
    } else {
      return;
    }
    event.preventDefault();
  });

  return keepOneStop;
}

/** The row's own button, whichever of its buttons this is. */
const folderButtonOf = (target: EventTarget | null) =>
  (target as Element).closest('.folder-row')?.querySelector<HTMLElement>('.folder-button');

const isToToggle = (button: HTMLElement, key: string) =>
  (key === 'ArrowRight' && button.ariaExpanded === 'false') || (key === 'ArrowLeft' && button.ariaExpanded === 'true');
