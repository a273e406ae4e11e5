/*
 * The editing queue in the sidebar is drawn from `workspace.workingFolders`, whose order is the
 * order on the page. Moving an entry or toggling a folder replaces that list, draws at once,
 * stores the list and draws again when the store has finished. The queue's element is looked up at
 * each drawing, and without it nothing is drawn.
 */
import type { FolderNode } from '../../../shared/records/folder.ts';
import { ui } from '../../../shared/ui.ts';
import type { Query, WorkspaceContext } from '../../runtime/context.ts';
import { element, ownWords } from '../../runtime/elements.ts';
import { createKeyedRows, type Row } from '../../runtime/keyed-rows.ts';
import type { FolderParts } from './dependencies.ts';
import { createDot } from './folder-row.ts';
import { connectQueueOrder } from './queue-order.ts';

interface QueueRow {
  folder: FolderNode;
  isOpen: boolean;
  isAvailable: boolean;
}

/** The folders that the user works through, in an order of the user's own. */
export function createEditingQueue(
  { actions, state }: Pick<WorkspaceContext, 'actions' | 'state'>,
  deps: { $: Query },
  library: FolderParts,
): Pick<FolderParts, 'renderFavoritesBase' | 'setFolderFavorite'> {
  const { workspace } = state;
  const drawRows = createKeyedRows<QueueRow>(({ folder }) =>
    createQueueRow(folder, () => void library.selectTreeFolder(folder.path)),
  );
  // Drawing happens often, but the reordering is connected only once, at the first drawing that
  // finds the element.
  let isConnected = false;

  function renderFavoritesBase(): void {
    const queue = deps.$('#editing-queue');
    if (!queue) return;
    if (!isConnected) connectQueueOrder(queue, moveEntry);
    isConnected = true;
    const openFolder = library.folderInView();
    // A folder that has not been checked has no entry in `availability` and counts as found; only
    // a stored `false` marks it as missing.
    const rows = workspace.workingFolders.map((folder): [string, QueueRow] => [
      folder.path,
      { folder, isOpen: folder.path === openFolder, isAvailable: workspace.availability.get(folder.path) !== false },
    ]);
    // The `.revise-row` elements in the same container are not made here, so they are handed over
    // along with the folder rows.
    drawRows(queue, new Map(rows), [...queue.querySelectorAll('.revise-row')]);
    // Counts every child element after the drawing, so a row of the other kind is also enough to
    // keep the text away.
    if (queue.childElementCount === 0) queue.append(emptyText());
  }

  /** Puts one entry before or after another. */
  function moveEntry(path: string, target: string, isAfter: boolean): void {
    const moved = workspace.workingFolders.find((folder) => folder.path === path);
    const others = workspace.workingFolders.filter((folder) => folder !== moved);
    // The place is counted in the list without the moved entry, so removing it cannot shift the
    // target. With A, B, C, moving A after C leaves B, C, finds C at 1 and inserts at 2: B, C, A.
    // An entry dropped on itself finds no target, and nothing happens.
    const place = others.findIndex((folder) => folder.path === target);
    if (!moved || place < 0) return;
    others.splice(isAfter ? place + 1 : place, 0, moved);
    workspace.workingFolders = others;
    actions.renderFavorites();
    void library.storeWorkingFolders().then(() => actions.renderFavorites());
  }

  return {
    renderFavoritesBase,
    setFolderFavorite({ name, path }) {
      const { workingFolders } = workspace;
      const others = workingFolders.filter((folder) => folder.path !== path);
      // A toggle: a shorter list means that the folder was queued, and it leaves; otherwise it
      // joins at the end. With A and B queued, A gives B, and C gives A, B, C. Only name and path
      // are taken over, not the children.
      workspace.workingFolders = others.length < workingFolders.length ? others : [...others, { name, path }];
      library.renderFolderTree();
      void library.storeWorkingFolders().then(() => library.renderFolderTree());
    },
  };
}

const emptyText = () => element('p', { className: 'sidebar-empty' }, ui('No folders in the editing queue'));

function createQueueRow({ name, path }: FolderNode, open: () => void): Row<QueueRow> {
  const dot = createDot();
  const button = element(
    'button',
    {
      type: 'button',
      className: 'queue-button',
      title: ui`Open ${name}`,
      'aria-keyshortcuts': 'Alt+ArrowUp Alt+ArrowDown',
      dataset: { workingOpen: path },
      onclick: open,
    },
    dot.element,
    ownWords(name, 'folder-name'),
  );
  const row = element(
    'div',
    { className: 'queue-row', draggable: true, title: ui('Drag to reorder') },
    button,
    element('span', { className: 'drag-handle', 'aria-hidden': 'true' }, '⠿'),
  );
  return {
    element: row,
    // Name and path are fixed when the row is built; only these two flags are refreshed.
    update({ isOpen, isAvailable }) {
      dot.update(isAvailable);
      for (const part of [row, button]) part.classList.toggle('selected', isOpen);
      if (isOpen) button.setAttribute('aria-current', 'true');
      else button.removeAttribute('aria-current');
    },
  };
}
