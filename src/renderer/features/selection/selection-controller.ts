// Temporary: selects one asset, until the selection of many is written.
import type { WorkspaceContext } from '../../runtime/context.ts';
import type { AssetIndex } from '../../runtime/keys.ts';
import type { ShellParts } from '../../shell/shell-parts.ts';

export function createSelectionController({ actions, state }: WorkspaceContext, deps: ShellParts) {
  const syncInspectorSelectionUI = (index: AssetIndex) => {
    for (const item of deps.grid.querySelectorAll<HTMLElement>('.asset-card, .showcase-thumb')) {
      item.classList.toggle('selected', Number(item.dataset.assetIndex ?? item.dataset.showcaseIndex) === index);
    }
  };
  return {
    syncInspectorSelectionUI,
    applyAssetSelection(index: AssetIndex): void {
      Object.assign(state.selection, { index, anchor: index, indexes: new Set([index]) });
      syncInspectorSelectionUI(index);
      actions.renderInspector();
    },
    commitPendingInspectorEditBeforeAssetNavigation(): void {
      const edited = document.querySelector<HTMLElement>('#metadata-panel [data-nav-dirty]');
      const asset = state.assets.items[state.selection.index];
      if (edited && asset) deps.saveMetadataForAsset(asset);
    },
    restoreDetachedInspectorSelection: () => false,
    applyPendingInspectorSelection: () => false,
  };
}
