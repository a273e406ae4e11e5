/*
 * Listens for changes to the open folder and carries them into the gallery. Files that are gone
 * leave the list at once, except selected ones, which stay as missing until the selection moves
 * on. The drawing of the inspector is the signal for that: `letGo` runs after it and drops what is
 * no longer selected. A folder that goes away keeps its photos under a notice, and one that comes
 * back is read again.
 */
import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { selectedAssets } from '../../state/selected-assets.ts';
import { showFolderNotice } from '../gallery/folder-notice.ts';
import type { FolderParts, FoldersDependencies } from './dependencies.ts';
import { savedRecordsText } from './open-folder.ts';
import { currentChoice, keepMissing, replaceAssets } from './shown-assets.ts';

/** Keeps the gallery in line with what other programs do to the open folder. */
export function createFolderFollowing(
  context: WorkspaceContext,
  deps: Pick<FoldersDependencies, 'changeInPlace' | 'refreshDrawnAsset'>,
  library: FolderParts,
): Pick<FolderParts, 'followFolder'> {
  const { actions, api, state } = context;
  const { assets, scan, workspace } = state;

  // Draws nothing if none of the records is in the list. The choice is taken before the list
  // changes, since the selection is kept by index and removing items shifts those.
  function drop(gone: ReadonlySet<AssetRecord>): void {
    const left = assets.items.filter((asset) => !gone.has(asset));
    if (left.length === assets.items.length) return;
    deps.changeInPlace(() => {
      replaceAssets(state, left, currentChoice(state));
      // First, as the gallery says more when search or filters hide something.
      showCount();
      actions.renderGrid();
    });
  }

  function showCount(): void {
    const { currentDirectory } = workspace;
    if (currentDirectory === null) return;
    workspace.folderAssetCounts.set(currentDirectory, assets.items.length);
    library.showFolderCounts();
    library.showDirectoryTitle(currentDirectory);
  }

  function takeAway(paths: readonly string[]): void {
    const gone = new Set(paths);
    const missing = assets.items.filter(({ path }) => gone.has(path));
    const selected = new Set(selectedAssets(state));
    for (const asset of missing) {
      // The user may be working on a selected photo, so its record stays and is only marked and
      // redrawn.
      if (!selected.has(asset)) continue;
      keepMissing(state, asset);
      deps.refreshDrawnAsset(asset);
    }
    drop(new Set(missing.filter((asset) => !selected.has(asset))));
    if (missing.some((asset) => selected.has(asset))) actions.renderInspector();
  }

  function letGo(): void {
    const selected = new Set(selectedAssets(state));
    // Copied into an array first, as the set itself is changed in the next step.
    const left = [...assets.missing].filter((asset) => !selected.has(asset));
    for (const asset of left) assets.missing.delete(asset);
    // A file may be back by now.
    drop(new Set(left.filter(({ unavailable }) => unavailable)));
  }

  function showAway(directory: string, isAway: boolean): void {
    library.noteAvailability([directory], !isAway);
    if (isAway) showFolderNotice(context, savedRecordsText(assets.items.length, 'away'));
    else void library.reload(directory).then(library.renderFolderTree);
  }

  return {
    followFolder() {
      api.onFolderChanged(({ directory, requestId, gone, isAway }) => {
        // A report that belongs to an earlier scan must not touch the photos of the folder opened
        // since.
        if (requestId !== scan.activeScanRequest || workspace.showingToRevise) return;
        if (gone) takeAway(gone);
        // `false` means that the folder is back, and undefined that nothing is said about it. It
        // comes after `gone`, so that the notice counts what is left.
        if (isAway !== undefined) showAway(directory, isAway);
      });
      actions.extend('renderInspector', (previous) => () => {
        previous();
        // Not within a drawing that may itself have changed the selection.
        if (assets.missing.size > 0) setTimeout(letGo);
      });
    },
  };
}
