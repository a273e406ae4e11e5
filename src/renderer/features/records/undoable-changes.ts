import { coalesced } from '../../runtime/coalesced.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import type { ChangedAssets, UndoableChanges } from '../metadata/types.ts';

export function createUndoableChanges({
  actions,
  bindings,
}: Pick<WorkspaceContext, 'actions' | 'bindings'>): UndoableChanges {
  let latest = 0;
  const refreshSoon = coalesced(() => {
    actions.renderAgencies();
    actions.renderGrid();
    actions.renderInspector();
  });

  async function takeBack({ undo }: ChangedAssets): Promise<void> {
    const undoing = undo();
    refreshSoon();
    await undoing;
    refreshSoon();
  }

  return {
    refreshSoon,
    async changeWithUndo(keys, change, notice, onUndo, options) {
      latest += 1;
      const number = latest;
      const changing = bindings.changeAssets(keys, change, options);
      refreshSoon();
      const changed = await changing;
      // Assets whose details had to be read first have changed only now.
      refreshSoon();
      // One that took longer than a later one must not be undone in its place.
      if (number === latest && changed.keys.length > 0) {
        bindings.showUndoToast(notice(changed), () => {
          onUndo?.();
          return takeBack(changed);
        });
      }
      return changed;
    },
  };
}
