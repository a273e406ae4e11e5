import type { WorkspaceContext } from '../../runtime/context.ts';
import { setText } from '../../runtime/elements.ts';
import type { FolderParts } from './dependencies.ts';
import { allFolders } from './folder-search.ts';

/** Asks how many media files lie in the folders whose number is not known yet. */
export function createFolderCounts(
  { api, state }: Pick<WorkspaceContext, 'api' | 'state'>,
  deps: { folderTree: HTMLElement | null },
): Pick<FolderParts, 'ensureFolderAssetCounts' | 'forgetCounts'> {
  const { workspace } = state;
  let newestRequest = 0;
  /** What it still has to answer. */
  let asked = new Set<string>();

  async function count(directories: string[]): Promise<void> {
    newestRequest += 1;
    const request = newestRequest;
    asked = new Set(directories);
    try {
      const answers = await api.countFolderAssets(directories.map((path) => ({ name: '', path })));
      if (request !== newestRequest) return;
      for (const answer of answers) if (answer) workspace.folderAssetCounts.set(answer.path, answer.count);
      writeCounts();
    } catch (error) {
      console.warn('Unable to count folder assets', error);
    }
    if (request === newestRequest) asked.clear();
  }

  function writeCounts(): void {
    for (const button of deps.folderTree?.querySelectorAll<HTMLElement>('[data-folder-path]') ?? []) {
      const number = workspace.folderAssetCounts.get(button.dataset.folderPath ?? '');
      const cell = button.querySelector('.folder-count');
      if (cell && number !== undefined) setText(cell, String(number));
    }
  }

  return {
    ensureFolderAssetCounts() {
      const { folderAssetCounts, folderScansPending } = workspace;
      const missing = allFolders(workspace.addedFolders)
        .map(({ path }) => path)
        .filter((path) => !folderAssetCounts.has(path) && !folderScansPending.has(path));
      // The tree is drawn often: a request that is under way need not start over.
      if (missing.some((path) => !asked.has(path))) void count([...new Set(missing)]);
    },
    forgetCounts() {
      // An answer that is still on its way counted before the change.
      newestRequest += 1;
      workspace.folderAssetCounts.clear();
      asked.clear();
    },
  };
}
