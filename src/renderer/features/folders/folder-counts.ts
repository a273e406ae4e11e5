import type { WorkspaceContext } from '../../runtime/context.ts';
import { setText } from '../../runtime/elements.ts';
import type { FolderParts } from './dependencies.ts';

/** Asks how many media files lie in the folders whose number is not known yet. */
export function createFolderCounts(
  { api, state }: Pick<WorkspaceContext, 'api' | 'state'>,
  deps: { folderTree: HTMLElement | null },
  library: Pick<FolderParts, 'allAddedFolders'>,
): Pick<FolderParts, 'ensureFolderAssetCounts' | 'showFolderCounts' | 'forgetCounts'> {
  const { workspace } = state;
  /** What the newest request still has to answer. */
  let asked = new Set<string>();

  async function count(directories: string[]): Promise<void> {
    workspace.folderCountRequest += 1;
    const request = workspace.folderCountRequest;
    asked = new Set(directories);
    try {
      const answers = await api.countFolderAssets(directories.map((path) => ({ name: '', path })));
      if (request !== workspace.folderCountRequest) return;
      for (const answer of answers) if (answer) workspace.folderAssetCounts.set(answer.path, answer.count);
      writeCounts();
    } catch (error) {
      console.warn('Unable to count folder assets', error);
    }
    if (request === workspace.folderCountRequest) asked.clear();
  }

  function writeCounts(): void {
    for (const button of deps.folderTree?.querySelectorAll<HTMLElement>('[data-folder-path]') ?? []) {
      const number = workspace.folderAssetCounts.get(button.dataset.folderPath ?? '');
      const cell = button.querySelector('.folder-count');
      if (cell && number !== undefined) setText(cell, String(number));
    }
  }

  return {
    showFolderCounts: writeCounts,
    ensureFolderAssetCounts() {
      const { folderAssetCounts, folderScansPending } = workspace;
      const missing = library
        .allAddedFolders()
        .map(({ path }) => path)
        .filter((path) => !folderAssetCounts.has(path) && !folderScansPending.has(path));
      // The tree is drawn often: a request that is under way need not start over.
      if (missing.some((path) => !asked.has(path))) void count([...new Set(missing)]);
    },
    forgetCounts() {
      // An answer that is still on its way counted before the change.
      workspace.folderCountRequest += 1;
      workspace.folderAssetCounts.clear();
      asked.clear();
    },
  };
}
