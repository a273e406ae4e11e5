import { characterCount, limits } from '../../../../shared/rules/metadata-readiness.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element, setText } from '../../../runtime/elements.ts';
import { createMetadataHighlight } from './metadata-highlight.ts';

const BOXES = [
  { id: 'title-input', maximum: limits.title, label: ui('Title') },
  { id: 'description-input', maximum: limits.description, label: ui('Description') },
];

/** Shows how long title and description are, and what of them is too much for metadata that is ready. */
export function initialize({ extensions }: Pick<WorkspaceContext, 'extensions'>): void {
  const refreshes = BOXES.flatMap(({ id, maximum, label }) => {
    const box = document.getElementById(id);
    if (!(box instanceof HTMLTextAreaElement)) return [];
    return [createCounter(box, maximum, label), createMetadataHighlight(box, maximum)];
  });
  extensions.updateMetadataCharacterCounts = () => {
    for (const refresh of refreshes) refresh();
  };
}

function createCounter(box: HTMLTextAreaElement, maximum: number, label: string): () => void {
  const id = `${box.id}-character-count`;
  const counter = element('span', { id, className: 'metadata-char-count', 'aria-live': 'polite' });
  box.before(' ', counter);

  function refresh(): void {
    const count = characterCount(box.value);
    const isOver = count > maximum;
    setText(counter, ui`(${count}/${maximum} characters)`);
    counter.classList.toggle('over-limit', isOver);
    const spoken = isOver
      ? ui`${label}: ${count} of ${maximum} characters, over limit`
      : ui`${label}: ${count} of ${maximum} characters`;
    counter.setAttribute('aria-label', spoken);
  }

  box.addEventListener('input', refresh);
  refresh();
  return refresh;
}
