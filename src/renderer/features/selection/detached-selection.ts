/*
 * Turns remembered asset paths into places in this window's list and selects them, provided that
 * `inspectorPopout` is set. `applyPendingInspectorSelection` waits until the paths can be found,
 * stores them as the detached selection and leaves the selecting to
 * `restoreDetachedInspectorSelection`, which also works alone when the list has changed. Both
 * return whether the selection changed, so false may also mean that it was right already.
 */
import type { WorkspaceContext } from '../../runtime/context.ts';
import { pathKey } from '../../runtime/keys.ts';
import { placesOf } from './asset-places.ts';
import type { SelectionController } from './types.ts';

type DetachedSelection = Pick<
  SelectionController,
  'restoreDetachedInspectorSelection' | 'applyPendingInspectorSelection'
>;

/** In the detached inspector: finds the assets that the workspace window has selected in this window's own list. */
export function createDetachedSelection(
  { state }: Pick<WorkspaceContext, 'state'>,
  deps: { inspectorPopout: boolean },
  mark: SelectionController['syncInspectorSelectionUI'],
): DetachedSelection {
  const { assets, inspector, scan, selection } = state;

  const find = (paths: readonly string[]) => placesOf(assets.items, paths);

  function restoreDetachedInspectorSelection(): boolean {
    const paths = inspector.detachedInspectorSelectionPaths ?? [];
    const last = paths.at(-1);
    if (!deps.inspectorPopout || last === undefined) return false;
    const activePath = inspector.detachedActiveInspectorPath ?? inspector.pendingInspectorPath ?? last;
    const found = find([...paths, activePath]);
    const index = found.get(pathKey(activePath));
    if (index === undefined) return false;

    // Paths that are not in the list vanish, as `flatMap` flattens their empty array away. With c
    // at 2 and active, a at 0 and d missing, the paths d, c, a give {2, 0}.
    const indexes = new Set(paths.flatMap((path) => found.get(pathKey(path)) ?? [])).add(index);
    const isChanged =
      index !== selection.index ||
      indexes.size !== selection.indexes.size ||
      [...indexes].some((member) => !selection.indexes.has(member));
    // Written even when nothing has changed, so that the anchor returns to the active asset.
    Object.assign(selection, { index, indexes, anchor: index });
    if (isChanged) mark(index, indexes);
    return isChanged;
  }

  /** Waits for the active asset, and while the scan runs for all others too. */
  function applyPendingInspectorSelection(): boolean {
    const pending = inspector.pendingInspectorPath;
    if (!deps.inspectorPopout || !pending) return false;
    const paths = inspector.pendingInspectorPaths ?? inspector.detachedInspectorSelectionPaths ?? [pending];
    const activePath = inspector.detachedActiveInspectorPath ?? pending;
    const found = find([...paths, activePath]);
    if (!found.has(pathKey(activePath))) return false;
    if (!scan.scanComplete && paths.some((path) => !found.has(pathKey(path)))) return false;

    inspector.detachedInspectorSelectionPaths = [...new Set(paths)];
    const isChanged = restoreDetachedInspectorSelection();
    // Cleared only after the restore, which falls back on the pending path when no active path is
    // set.
    Object.assign(inspector, { pendingInspectorPath: null, pendingInspectorPaths: null });
    return isChanged;
  }

  return { restoreDetachedInspectorSelection, applyPendingInspectorSelection };
}
