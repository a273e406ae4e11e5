import type { InspectorSelection } from '../../../../shared/records/window.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { type AssetKey, assetKey } from '../../../runtime/keys.ts';
import { activeAsset, selectedAssets } from '../../../state/selected-assets.ts';
import type { WorkspaceState } from '../../../state/workspace-state.ts';

/** Handing over thousands of paths takes as long as several pictures: it waits for the next one. */
const PATHS_AT_ONCE = 1000;
const NEXT_PICTURE_MS = 50;

export interface SelectionMessage {
  /** Tells the other window what is selected here, unless it was told so last. */
  send(): void;
  /** The other window has to hear of an asset's new name, whatever is selected by now. */
  move(from: AssetKey, to: AssetKey): void;
}

/** What is selected in this window, without the records; null without an active asset. */
export function currentSelection(state: WorkspaceState): InspectorSelection | null {
  const active = activeAsset(state);
  if (!active) return null;
  const selectedPaths = selectedAssets(state).map(assetKey);
  return { sourcePath: assetKey(active), directory: state.workspace.currentDirectory ?? '', selectedPaths };
}

/** From now on both windows know this selection: it need not be told again. */
export function agreeOnSelection(state: WorkspaceState): void {
  state.inspector.agreedSelection = JSON.stringify(currentSelection(state));
}

export function createSelectionMessage(
  { api, state }: Pick<WorkspaceContext, 'api' | 'state'>,
  deps: { readonly inspectorPopout: boolean },
): SelectionMessage {
  let sentRecords = false;
  let late: ReturnType<typeof setTimeout> | undefined;

  function mayTell(sourcePath: string): boolean {
    if (!deps.inspectorPopout) return true;
    const { pendingInspectorPath, detachedActiveInspectorPath } = state.inspector;
    return !pendingInspectorPath && sourcePath === detachedActiveInspectorPath;
  }

  return {
    send() {
      const selection = currentSelection(state);
      if (!selection || !mayTell(selection.sourcePath)) return;
      // The records of a large selection are worth collecting only while somebody reads them.
      const withRecords = !deps.inspectorPopout && document.body.classList.contains('inspector-detached');
      const written = JSON.stringify(selection);
      if (written === state.inspector.agreedSelection && withRecords === sentRecords) return;
      state.inspector.agreedSelection = written;
      sentRecords = withRecords;
      const told = withRecords ? { ...selection, selectedAssets: selectedAssets(state) } : selection;
      clearTimeout(late);
      if (selection.selectedPaths.length <= PATHS_AT_ONCE) api.notifyAssetSelection(told);
      else late = setTimeout(() => api.notifyAssetSelection(told), NEXT_PICTURE_MS);
    },
    move(from, to) {
      const { inspector } = state;
      const renamed = (path: string) => (path === from ? to : path);
      const { detachedActiveInspectorPath: active, detachedInspectorSelectionPaths: selected } = inspector;
      inspector.detachedActiveInspectorPath = active && renamed(active);
      inspector.detachedInspectorSelectionPaths = selected?.map(renamed) ?? null;
      inspector.agreedSelection = null;
      if (!deps.inspectorPopout) return;
      const directory = state.workspace.currentDirectory ?? '';
      api.notifyAssetSelection({ sourcePath: to, directory, selectedPaths: [to], renamed: { from, to } });
      agreeOnSelection(state);
    },
  };
}
