/*
 * Remembers the paths of the selected assets at a cut in the grid and hands them to the move
 * confirmation when a folder row receives the paste. Cutting with nothing selected drops an
 * earlier cut too.
 */
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import type { MoveConfirmation } from '../folders/types.ts';
import { selectedFiles } from './asset-drag.ts';
import { folderAt } from './folder-drops.ts';

interface Places {
  grid: HTMLElement;
  folderTree: HTMLElement;
}

/** Moves photographs without a mouse: cut in the gallery, they are pasted on a folder of the tree. */
export function connectCutAndPaste(
  { bindings, state }: Pick<WorkspaceContext, 'bindings' | 'state'>,
  { grid, folderTree }: Places,
  deps: MoveConfirmation,
): void {
  let cut: string[] = [];
  grid.addEventListener('cut', (event) => {
    cut = selectedFiles(state).map(({ path }) => path);
    if (cut.length === 0) return;
    event.preventDefault();
    bindings.showMoveToast(ui('Paste on a folder to move the selected assets there'));
  });
  folderTree.addEventListener('paste', ({ target }) => {
    const folder = folderAt(target);
    if (!folder || cut.length === 0) return;
    deps.openMoveConfirmation(cut, folder.path);
    // A new array rather than a cleared one, since the confirmation was given the old one. A
    // second paste finds nothing to move.
    cut = [];
  });
}
