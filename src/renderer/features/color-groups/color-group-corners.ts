import type { ColorGroup } from '../../../shared/records/asset.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { addedMatchingElements } from '../../runtime/document-changes.ts';

const MARKED = '.asset-card, .showcase-thumb';
const COLOR = '--asset-color-group';

/** Marks cards and thumbnails with their group's colour as they are drawn. Answers how to paint them all again. */
export function watchColorGroupCorners(
  { state }: Pick<WorkspaceContext, 'state'>,
  grid: HTMLElement,
  find: (id: string | undefined) => ColorGroup | undefined,
): () => void {
  function paint(item: HTMLElement): void {
    const index = Number(item.dataset.assetIndex ?? item.dataset.showcaseIndex);
    const color = find(state.assets.items[index]?.metadata?.colorGroupId)?.color ?? '';
    if (item.style.getPropertyValue(COLOR) === color) return;
    item.classList.toggle('has-color-group-corner', color !== '');
    item.style.setProperty(COLOR, color);
  }

  const observer = new MutationObserver((records) => {
    for (const item of addedMatchingElements(records, MARKED)) paint(item as HTMLElement);
  });
  observer.observe(grid, {
    subtree: true,
    childList: true,
    attributes: true,
    attributeFilter: ['data-color-group-id'],
  });
  return () => {
    for (const item of grid.querySelectorAll<HTMLElement>(MARKED)) paint(item);
  };
}
