import type { WorkspaceContext } from '../../runtime/context.ts';
import type { MoveConfirmation } from '../folders/types.ts';

/** Photographs dropped on a folder are moved there once the user has confirmed it. */
export function acceptAssetDrops(
  { state }: Pick<WorkspaceContext, 'state'>,
  folderTree: HTMLElement,
  deps: MoveConfirmation,
): void {
  const { workspace } = state;

  /** Only for a drag that began in this gallery: files from elsewhere are not taken. */
  const destination = ({ target }: DragEvent) => (workspace.draggedAssetPaths.length > 0 ? folderAt(target) : null);

  function mark(marked: Element | null): void {
    for (const row of folderTree.querySelectorAll('.drop-target')) {
      if (row !== marked) row.classList.remove('drop-target');
    }
    marked?.classList.add('drop-target');
  }

  folderTree.addEventListener('dragover', (event) => {
    const folder = destination(event);
    if (!folder) return;
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'move';
    mark(folder.row);
  });
  folderTree.addEventListener('dragleave', ({ target, relatedTarget }) => {
    const row = target instanceof Element ? target.closest('.folder-row') : null;
    if (!(relatedTarget instanceof Node && row?.contains(relatedTarget))) row?.classList.remove('drop-target');
  });
  folderTree.addEventListener('drop', (event) => {
    const folder = destination(event);
    if (!folder) return;
    event.preventDefault();
    event.stopPropagation();
    mark(null);
    deps.openMoveConfirmation([...workspace.draggedAssetPaths], folder.path);
  });
}

/** The folder of the tree to which an event belongs. */
export function folderAt(target: EventTarget | null): { row: Element; path: string } | null {
  const row = target instanceof Element ? target.closest('.folder-row') : null;
  const path = row?.querySelector<HTMLElement>('[data-folder-path]')?.dataset.folderPath;
  return row && path ? { row, path } : null;
}
