import type { AssetRecord } from '../../../shared/records/asset.ts';
import { ui } from '../../../shared/ui.ts';
import { isVectorIllustrationAsset } from '../../runtime/asset-facts.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { assetKey } from '../../runtime/keys.ts';
import { activeAsset } from '../../state/selected-assets.ts';
import type { MetadataDependencies } from '../metadata/dependencies.ts';
import { createDetailsRequest } from '../records/missing-details.ts';
import { nameElement, showFirstUpload, showHeading, showNoAsset, showTechnicalLine } from './asset-heading.ts';
import { createInspectorPreview } from './inspector-preview.ts';
import { showTechnicalCard } from './technical-card.ts';

/** The editable part of the inspector, filled and read by the metadata controller. */
interface InspectorEditor {
  /** Called before anything of another asset is shown. */
  commitEdits(next: AssetRecord | undefined): void;
  fill(asset: AssetRecord): void;
  loadDetails(asset: AssetRecord): Promise<void>;
  /** Missing details may have come while nothing was drawn, so as not to disturb the user. */
  showDetails(): void;
  markIllustration(asset: AssetRecord): void;
  beginRename(asset: AssetRecord, host: HTMLElement): void;
}

/** What helps with the words of the shown asset follows them. */
export function tellWordsShown({ extensions }: Pick<WorkspaceContext, 'extensions'>, asset: AssetRecord): void {
  extensions.updateKeywordSuggestions?.(asset);
  const detail = { path: assetKey(asset) };
  window.dispatchEvent(new CustomEvent('ferlane:inspector-asset-rendered', { detail }));
}

const doubleClickName = () => nameElement()?.dispatchEvent(new MouseEvent('dblclick'));

/** Draws the inspector for the active asset. */
export function createInspectorView(
  context: WorkspaceContext,
  deps: MetadataDependencies,
  editor: InspectorEditor,
  tellSelection: () => void,
): () => void {
  const { actions, state } = context;
  const showPreview = createInspectorPreview(context, deps);
  const requestDetails = createDetailsRequest(context, deps, editor.loadDetails, editor.showDetails);

  /** The detached inspector waits until the selection it was told of is in its list. */
  function isWaitingForSelection(): boolean {
    if (!deps.inspectorPopout) return false;
    if (deps.applyPendingInspectorSelection()) deps.markInspectorReadyWhenInitialized();
    deps.restoreDetachedInspectorSelection();
    return Boolean(state.inspector.pendingInspectorPath);
  }

  function show(asset: AssetRecord): void {
    requestDetails(asset);
    showPreview(asset);
    const [issue] = deps.filenameRuleIssues(asset);
    showHeading(asset, issue?.reason, state.workspace.toRevisePaths.has(assetKey(asset)));

    const type = document.getElementById('preview-type');
    if (type) type.textContent = asset.isVideo ? ui('VIDEO') : asset.type;
    const delivery = deps.getDeliveryState(asset);
    showTechnicalLine(asset);
    showFirstUpload(delivery);
    editor.fill(asset);
    // Before its details are read, the file may be marked already: looking at it must not write it.
    const isUnmarked = asset.detailsLoaded !== false && asset.metadata?.illustration !== true;
    if (isVectorIllustrationAsset(asset) && isUnmarked) editor.markIllustration(asset);
    showTechnicalCard(asset);

    actions.renderAgencies();
    tellWordsShown(context, asset);
  }

  function renameActive(): void {
    const [asset, name] = [activeAsset(state), nameElement()];
    if (asset && name) editor.beginRename(asset, name);
  }

  // Whoever has no mouse renames too, where a double click would.
  document.addEventListener('keydown', (event) => {
    const isCovered = document.querySelector('dialog[open]') !== null || document.fullscreenElement !== null;
    const isAsked = context.extensions.ferlaneShortcuts?.matches(event, 'rename');
    if (!isAsked || isCovered || !nameElement()?.checkVisibility()) return;
    event.preventDefault();
    doubleClickName();
  });
  document.getElementById('filename-status')?.addEventListener('click', doubleClickName);

  return () => {
    if (isWaitingForSelection()) return;
    const inspector = document.querySelector('.inspector');
    const asset = activeAsset(state);
    editor.commitEdits(asset);
    tellSelection();
    if (!inspector) return;
    const name = nameElement();
    if (name) name.ondblclick = renameActive;
    if (!asset) {
      showNoAsset(inspector);
      return;
    }
    inspector.classList.remove('no-asset');
    show(asset);
  };
}
