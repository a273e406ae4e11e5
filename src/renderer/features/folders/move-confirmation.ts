/*
 * Asks before files are moved, moves them and brings the page up to date. `openMoveConfirmation`
 * keeps the request in `move.pendingMove` and fills the dialog; agreeing runs `moveAssets`, which
 * reads the request from there. Closing the dialog clears it, so a later confirmation without a
 * new question does nothing. On failure the dialog stays open with its request, and the user can
 * try again.
 */
import type { FileMove } from '../../../shared/records/asset.ts';
import type { MoveResult } from '../../../shared/records/folder.ts';
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { Toasts, WorkspaceContext } from '../../runtime/context.ts';
import { countHidden } from '../../state/selected-assets.ts';
import type { GalleryController } from '../gallery/types.ts';
import { lastSegment } from './folder-paths.ts';
import { createMoveDialog } from './move-dialog.ts';
import type { FolderLibrary, MoveConfirmation } from './types.ts';

/** Moves assets to another folder after asking. */
export function createMoveConfirmation(
  { api, state }: WorkspaceContext,
  deps: Pick<FolderLibrary, 'findSubfolder' | 'refreshAfterAssetMove'> &
    Pick<GalleryController, 'getVisibleAssets'> &
    Pick<Toasts, 'showMoveToast'>,
): MoveConfirmation {
  const { assets, move, workspace } = state;
  const dialog = createMoveDialog({
    confirm: () => void moveAssets(),
    close: () => {
      move.pendingMove = null;
    },
  });

  function openMoveConfirmation(dragged: string[], destination: string): void {
    // A path that was dragged twice counts once, in the question as in the move.
    const paths = [...new Set(dragged)];
    if (paths.length === 0) return;
    move.pendingMove = { paths, destination };
    // Paths that are not among the loaded assets are named by their last segment.
    const names = new Map(assets.items.map(({ path, name }) => [path, name]));
    const moving = new Set(paths);
    dialog.ask({
      folderName: knownName(destination) ?? lastSegment(destination),
      destination,
      fileNames: paths.map((path) => names.get(path) ?? lastSegment(path)),
      hidden: countHidden(
        assets.items.filter(({ path }) => moving.has(path)),
        deps.getVisibleAssets(),
      ),
    });
  }

  // Undefined for a destination outside the added folders; each caller has its own substitute.
  const knownName = (directory: string) => deps.findSubfolder(workspace.addedFolders, directory)?.name;

  async function moveAssets(): Promise<void> {
    const { pendingMove } = move;
    if (!pendingMove) return;
    dialog.setBusy(true);
    // Kept in locals, because closing the dialog sets `pendingMove` to null before the toast needs
    // the destination.
    const { paths, destination } = pendingMove;
    // A rejected call becomes an ordinary failed result, so the busy dialog is released on this
    // way too.
    const answer = await api.moveAssets(paths, destination).catch(failedMove);
    if (answer.ok) {
      // Closed before the page is refreshed, so that the user need not wait for the reload in
      // front of a dialog.
      dialog.close();
      await followMoves(answer.moved);
      deps.showMoveToast(movedText(answer.moved.length, knownName(destination) ?? ui('folder')));
    } else {
      // Files that could not be put back are shown where they are now.
      if (answer.moved?.length) await followMoves(answer.moved);
      // Also ends the busy state, so it comes after the refresh. An empty error text falls back to
      // the general sentence.
      dialog.showError(answer.error || ui('The assets could not be moved.'));
    }
  }

  /** The files have moved whatever happens here: the user still has to hear of it. */
  async function followMoves(moved: FileMove[]): Promise<void> {
    try {
      await deps.refreshAfterAssetMove(moved);
    } catch (error) {
      console.warn('Unable to reload the open folder after a move:', error);
    }
  }

  return { openMoveConfirmation };
}

/**
 * Has no `moved` list, so the page is not refreshed after it.
 */
function failedMove(error: unknown): MoveResult {
  const reason = errorText(error);
  return { ok: false, error: ui`The assets could not be moved: ${reason}` };
}

const movedText = (count: number, folder: string) =>
  count === 1 ? ui`Moved ${count} asset to ${folder}` : ui`Moved ${count} assets to ${folder}`;
