/*
 * Draws the sidebar's tree as one flat run of rows, in which `depth` stands for the nesting. Each
 * drawing works the rows out anew from the workspace state and hands them to the keyed rows. What
 * the user does in a row goes to `library`, or to `toggleFolder`, which changes the set of
 * expanded paths and draws again. A drawing also renews the invitation, the favorites and the
 * folder counts.
 */
import type { FolderNode } from '../../../shared/records/folder.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element } from '../../runtime/elements.ts';
import { createKeyedRows } from '../../runtime/keyed-rows.ts';
import type { FolderParts, FoldersDependencies } from './dependencies.ts';
import { createFolderRow, type FolderRow } from './folder-row.ts';
import { connectTreeKeys } from './tree-keys.ts';

/** The sidebar's tree of the folders that the user has added. */
export function createFolderTree(
  { actions, state }: Pick<WorkspaceContext, 'actions' | 'state'>,
  deps: Pick<FoldersDependencies, '$' | 'folderTree'>,
  library: FolderParts,
): Pick<FolderParts, 'renderFolderTree' | 'toggleFolder'> {
  const { workspace } = state;
  // The methods are read from `library` when a row is made, not when the tree is: the record is
  // still being filled at that time.
  const drawRows = createKeyedRows<FolderRow>((row) =>
    createFolderRow(row, {
      activate: (directory) => void library.selectTreeFolder(directory),
      open: (directory) => void library.selectTreeFolder(directory, false),
      toggle: toggleFolder,
      queue: library.setFolderFavorite,
      remove: (directory, parentPath) => void library.removeFolderFromLibrary(directory, parentPath),
    }),
  );
  // Set by the first drawing, so that the keys are connected once; later drawings just call it.
  let keepOneStop: (() => void) | null = null;

  function renderFolderTree(): void {
    const { folderTree } = deps;
    if (folderTree) drawTree(folderTree);
    inviteNewUser();
    actions.renderFavorites();
    library.ensureFolderAssetCounts();
  }

  /** Instead of an empty gallery. */
  function inviteNewUser(): void {
    const invitation = deps.$('#first-folder');
    if (invitation) invitation.hidden = workspace.addedFolders.length > 0 || workspace.showingToRevise;
  }

  function drawTree(tree: HTMLElement): void {
    // The focus is remembered as a position among the buttons, and -1 means that it was outside
    // the tree.
    const focused = tree.contains(document.activeElement) ? buttonsOf(tree).indexOf(focusedButton()) : -1;
    if (workspace.addedFolders.length > 0) drawRows(tree, visibleRows());
    else tree.replaceChildren(element('p', { className: 'sidebar-empty' }, ui('No folders added yet')));
    keepOneStop ??= connectTreeKeys(tree, toggleFolder);
    keepOneStop();
    // The row that had the focus is gone: the one at its place takes over.
    if (focused >= 0 && !tree.contains(document.activeElement)) {
      // With the focus on position 4 and 3 buttons left, position 2 gets it. With no button left
      // the index is -1, which finds nothing.
      const buttons = buttonsOf(tree);
      buttons[Math.min(focused, buttons.length - 1)]?.focus({ preventScroll: true });
    }
  }

  function visibleRows(): Map<string, FolderRow> {
    const rows = new Map<string, FolderRow>();
    const openFolder = library.folderInView();
    const queued = new Set(workspace.workingFolders.map(({ path }) => path));

    function visit(folders: readonly FolderNode[], depth: number, parent?: FolderNode): void {
      for (const folder of folders) {
        const { path } = folder;
        const isExpanded = workspace.expandedFolderPaths.has(path);
        // The path alone would not do as a key: '/a/1' may stand below '/a' and by itself as well,
        // and the second row would replace the first.
        rows.set(`${parent?.path ?? ''}\n${path}\n${folder.name}`, {
          folder,
          parentPath: parent?.path,
          depth,
          isExpanded,
          isOpen: path === openFolder,
          isAvailable: workspace.availability.get(path) !== false,
          isQueued: queued.has(path),
          count: workspace.folderAssetCounts.get(path),
        });
        // Subfolders of a collapsed folder get no row, even if they are marked as expanded
        // themselves.
        if (isExpanded) visit(folder.children ?? [], depth + 1, folder);
      }
    }
    visit(workspace.addedFolders, 0);
    return rows;
  }

  function toggleFolder(directory: string): void {
    const { expandedFolderPaths } = workspace;
    // `delete` tells whether the path was there, so one call both tests and collapses.
    if (!expandedFolderPaths.delete(directory)) expandedFolderPaths.add(directory);
    renderFolderTree();
  }

  return { renderFolderTree, toggleFolder };
}

const buttonsOf = (tree: HTMLElement) => [...tree.querySelectorAll<HTMLElement>('.folder-button')];
/**
 * The focus may be on another control of the row. The body is in no list of buttons, so it yields
 * -1 there.
 */
const focusedButton = () =>
  document.activeElement?.closest('.folder-row')?.querySelector<HTMLElement>('.folder-button') ?? document.body;
