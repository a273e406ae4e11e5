import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { assetKey } from '../../runtime/keys.ts';
import { activeAsset } from '../../state/selected-assets.ts';
import type { AssetDetails } from './asset-details.ts';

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
export function createInspectedDetails(
  context: Pick<WorkspaceContext, 'state' | 'actions' | 'extensions'>,
  details: AssetDetails,
  deps: { refreshDrawnAsset(asset: AssetRecord): void },
): (asset: AssetRecord) => Promise<void> {
  const { state, actions } = context;
  const loading = new Set<string>();

  return async (asset) => {
    const { path } = asset;
    if (!path || asset.detailsLoaded || loading.has(path)) return;
    loading.add(path);
    try {
      show(await details.load(path, asset));
    } catch (error) {
      console.warn(`Unable to inspect ${asset.name}`, error);
    } finally {
      loading.delete(path);
    }
  };

  function show(asset: AssetRecord): void {
    if (!state.assets.items.includes(asset)) return;
    applyDefaults(context, asset);
    deps.refreshDrawnAsset(asset);
    const active = activeAsset(state);
    if (active && assetKey(active) === assetKey(asset) && !isTypingInForm()) actions.renderInspector();
  }
}

function isTypingInForm(): boolean {
  const focused = document.activeElement;
  return Boolean(focused?.matches('input, textarea, select') && focused.closest('#metadata-panel'));
}
