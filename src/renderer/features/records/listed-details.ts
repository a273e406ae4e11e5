import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { mergeScannedAsset } from './scan-merge.ts';

declare module '../../runtime/context.ts' {
  interface WorkspaceExtensions {
    /** Fills the standard price into an asset that has none. */
    applyStandardPriceToAsset?: (asset: AssetRecord) => void;
    /** Fills the default copyright and creator into an asset that has none. */
    applyMetadataAttributionToAsset?: (asset: AssetRecord) => void;
  }
}

/** A record that has just entered the list gets the user's defaults. */
export function applyDefaults({ extensions }: Pick<WorkspaceContext, 'extensions'>, asset: AssetRecord): void {
  extensions.applyStandardPriceToAsset?.(asset);
  extensions.applyMetadataAttributionToAsset?.(asset);
}

/** Loads an asset's full details when the inspector first shows it, once at a time for each asset. */
export function createAssetDetailsLoader(
  context: Pick<WorkspaceContext, 'api' | 'state' | 'actions' | 'extensions'>,
  refreshDrawnAsset: (asset: AssetRecord) => void,
) {
  const { api, state, actions } = context;
  const loading = new Set<string>();

  async function ensureInspectorAssetDetails(asset: AssetRecord): Promise<void> {
    const { path } = asset;
    if (!path || asset.detailsLoaded || loading.has(path)) return;
    loading.add(path);
    try {
      const details = await api.inspectAsset(path);
      if (details) takeDetails(details);
    } catch (error) {
      console.warn(`Unable to inspect ${asset.name}`, error);
    } finally {
      loading.delete(path);
    }
  }

  function takeDetails(details: AssetRecord): void {
    const { path } = details;
    const { items } = state.assets;
    const index = items.findIndex((item) => item.path === path);
    const current = items[index];
    if (!current) return;
    const merged = mergeScannedAsset(current, details, state.scan.changedPaths.has(path));
    const asset: AssetRecord = { ...merged, detailsLoaded: true };
    items[index] = asset;
    applyDefaults(context, asset);
    refreshDrawnAsset(asset);
    if (index === state.selection.index && !isTypingInForm()) actions.renderInspector();
  }

  return { ensureInspectorAssetDetails };
}

function isTypingInForm(): boolean {
  const focused = document.activeElement;
  return Boolean(focused?.matches('input, textarea, select') && focused.closest('#metadata-panel'));
}
