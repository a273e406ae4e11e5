import type { FolderNode } from '../../../../shared/records/folder.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element, ownWords } from '../../../runtime/elements.ts';

type Context = Pick<WorkspaceContext, 'bindings' | 'state'>;

/** Stands in place of the cards. A folder shows its own files only: whose photos lie deeper leads there. */
export function emptyNote(context: Context): HTMLElement {
  const { assets, workspace } = context.state;
  const isOnlyParent = assets.items.length === 0 && !workspace.showingToRevise && workspace.currentFolders.length > 0;
  if (!isOnlyParent) return element('p', { className: 'asset-grid-empty' }, ui('No assets to display'));
  return element(
    'div',
    { className: 'asset-grid-empty' },
    element('p', {}, ui('There are only folders in here. Choose one to see its files:')),
    element('div', { className: 'subfolders' }, ...workspace.currentFolders.map((folder) => leadTo(folder, context))),
  );
}

function leadTo({ name, path }: FolderNode, { bindings, state }: Context): HTMLElement {
  const { currentDirectory, expandedFolderPaths } = state.workspace;
  const open = () => {
    // The tree shows where it leads.
    if (currentDirectory) expandedFolderPaths.add(currentDirectory);
    void bindings.selectTreeFolder(path, false);
  };
  return element('button', { type: 'button', className: 'button', onclick: open }, ownWords(name));
}
