import { ui } from '../../../shared/ui.ts';
import type { Toasts, WorkspaceContext } from '../../runtime/context.ts';
import { type AssetKey, pathKey } from '../../runtime/keys.ts';
import type { FolderLibrary } from './types.ts';

const PREFERENCE = 'toReviseAssetPaths';

/** Keeps the list of assets to revise in the library, from where every window receives it. */
export function createToReviseSaves(
  { api, state }: Pick<WorkspaceContext, 'api' | 'state'>,
  deps: Pick<Toasts, 'showMoveToast'>,
): Pick<FolderLibrary, 'saveToRevisePaths' | 'toReviseSaved'> {
  const { workspace } = state;
  let saving: Promise<void> = Promise.resolve();

  async function save(): Promise<void> {
    try {
      if (workspace.toReviseUnread) await readAgain();
      await api.saveAppPreference(PREFERENCE, [...workspace.toRevisePaths]);
    } catch (error) {
      console.warn('Unable to save the revision list:', error);
      deps.showMoveToast(ui('The list of assets to revise could not be saved.'));
    }
  }

  /** What the start could not read must not be overwritten. */
  async function readAgain(): Promise<void> {
    const stored = toReviseKeys(await api.getAppPreference(PREFERENCE)) ?? [];
    workspace.toRevisePaths = new Set([...stored, ...workspace.toRevisePaths]);
    workspace.toReviseUnread = false;
  }

  return {
    saveToRevisePaths() {
      saving = saving.then(save);
      return saving;
    },
    async toReviseSaved() {
      for (let seen: unknown = null; seen !== saving; ) {
        seen = saving;
        await saving;
      }
    },
  };
}

/** A stored or received list; null for anything else. */
export function toReviseKeys(value: unknown): AssetKey[] | null {
  return Array.isArray(value) ? value.filter((path) => typeof path === 'string').map(pathKey) : null;
}
