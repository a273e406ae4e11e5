import type { WorkspaceContext } from '../../runtime/context.ts';
import { assetKey } from '../../runtime/keys.ts';
import { activeAsset, selectedAssets } from '../metadata/asset-lookup.ts';

export interface SelectionMessage {
  /** Tells the other window what is selected here, unless it was told so last. */
  send(): void;
  /** The next render tells it again. */
  forget(): void;
}

export function createSelectionMessage(
  { api, state }: Pick<WorkspaceContext, 'api' | 'state'>,
  deps: { readonly inspectorPopout: boolean },
): SelectionMessage {
  let lastSent = '';

  function mayTell(sourcePath: string): boolean {
    if (!deps.inspectorPopout) return true;
    const { pendingInspectorPath, detachedActiveInspectorPath } = state.inspector;
    return !pendingInspectorPath && sourcePath === detachedActiveInspectorPath;
  }

  return {
    send() {
      const active = activeAsset(state);
      if (!active || !mayTell(assetKey(active))) return;
      const assets = selectedAssets(state);
      const selection = {
        sourcePath: assetKey(active),
        directory: state.workspace.currentDirectory ?? '',
        selectedPaths: assets.map(assetKey),
      };
      // The records of a large selection are worth collecting only while somebody reads them.
      const withRecords = !deps.inspectorPopout && document.body.classList.contains('inspector-detached');
      const message = JSON.stringify([selection, withRecords]);
      if (message === lastSent) return;
      lastSent = message;
      api.notifyAssetSelection(withRecords ? { ...selection, selectedAssets: assets } : selection);
    },
    forget() {
      lastSent = '';
    },
  };
}
