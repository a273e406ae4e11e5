/*
 * `workspace.availability` is filled from two sides: callers report what they found out about
 * single folders, and a report that changes something sets off a check of all added and queued
 * folders. That check writes its answers through `note` and not through `noteAvailability`, so it
 * cannot set off another one.
 */
import type { WorkspaceContext } from '../../runtime/context.ts';
import type { FolderParts } from './dependencies.ts';

/** Knows which folders can be reached; the dots in the sidebar show it. */
export function createFolderAvailability(
  { api, state }: Pick<WorkspaceContext, 'api' | 'state'>,
  library: Pick<FolderParts, 'renderFolderTree'>,
): Pick<FolderParts, 'findState' | 'noteAvailability'> {
  const { workspace } = state;
  let newest = 0;

  function note(path: string, isAvailable: boolean): void {
    // Without its disk a folder counted as empty.
    if (isAvailable && workspace.availability.get(path) === false) workspace.folderAssetCounts.delete(path);
    workspace.availability.set(path, isAvailable);
  }

  /** A disk rarely comes or goes with one folder only. */
  async function checkAll(): Promise<void> {
    newest += 1;
    const turn = newest;
    try {
      const answers = await api.checkAvailability([...workspace.addedFolders, ...workspace.workingFolders]);
      // When checks overlap, only the one started last may write; an older answer that comes late
      // is dropped.
      if (turn !== newest) return;
      for (const { path, available } of answers) note(path, available);
      library.renderFolderTree();
    } catch (error) {
      console.warn('Unable to check folder availability:', error);
    }
  }

  return {
    async findState(directory) {
      try {
        const [answer] = await api.checkAvailability([{ name: '', path: directory }]);
        if (answer?.isLocked) return 'locked';
        return answer?.available === true ? 'there' : 'away';
      } catch (error) {
        console.warn('Unable to check folder availability after scan failure:', error);
        return 'away';
      }
    },
    noteAvailability(directories, isAvailable) {
      const { availability } = workspace;
      // Compared before the loop overwrites the old values. An unknown folder counts as reachable,
      // so a first report of `true` starts no check, while a first `false` does.
      const hasChanged = directories.some((path) => (availability.get(path) ?? true) !== isAvailable);
      for (const path of directories) note(path, isAvailable);
      if (hasChanged) void checkAll();
    },
  };
}
