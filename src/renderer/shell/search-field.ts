import { focusItem } from '../features/selection/drawn-items.ts';
import type { WorkspaceContext } from '../runtime/context.ts';

/** The gallery follows every letter; Enter and the arrow down go to the first match. */
export function connectSearchField(
  { actions }: Pick<WorkspaceContext, 'actions'>,
  { grid, search }: { grid: HTMLElement; search: HTMLElement },
): void {
  search.addEventListener('input', () => actions.renderGrid());
  search.addEventListener('keydown', (event) => {
    if (event.isComposing || (event.key !== 'Enter' && event.key !== 'ArrowDown')) return;
    const match = grid.querySelector<HTMLElement>('.selected');
    if (!match) return;
    event.preventDefault();
    focusItem(match);
  });
}
