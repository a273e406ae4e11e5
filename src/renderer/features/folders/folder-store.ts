import type { FolderNode } from '../../../shared/records/folder.ts';
import { ui } from '../../../shared/ui.ts';
import type { Toasts, WorkspaceContext } from '../../runtime/context.ts';
import type { FolderParts } from './dependencies.ts';

type Operations = Pick<FolderParts, 'storeAddedFolders' | 'storeWorkingFolders' | 'storeLastOpenedFolder'>;

/**
 * Keeps the folder lists in the library. The stored list becomes the page's own, with new nodes: look
 * folders up again afterwards. None of these reject; the next store carries what a failed one lost.
 */
export function createFolderStore(
  { api, state }: Pick<WorkspaceContext, 'api' | 'state'>,
  deps: Pick<Toasts, 'showMoveToast'>,
): Operations {
  const { workspace } = state;

  function storing(
    list: 'addedFolders' | 'workingFolders',
    store: (folders: FolderNode[]) => Promise<FolderNode[]>,
  ): () => Promise<void> {
    let newest = 0;
    return async () => {
      newest += 1;
      const turn = newest;
      try {
        const stored = await store(workspace[list]);
        // The answer to an earlier store lacks what has changed since.
        if (turn === newest) workspace[list] = stored;
      } catch (error) {
        console.warn('Unable to save the folder list:', error);
        deps.showMoveToast(ui('The folder list could not be saved.'));
      }
    };
  }

  return {
    storeAddedFolders: storing('addedFolders', (folders) => api.setAddedFolders(folders)),
    storeWorkingFolders: storing('workingFolders', (folders) => api.setWorkingFolders(folders)),
    async storeLastOpenedFolder(directory) {
      try {
        await api.setLastOpenedFolder(directory);
      } catch (error) {
        console.warn('Unable to save the last opened folder:', error);
      }
    },
  };
}
