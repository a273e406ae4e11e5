import type { AssetRecord } from '../../shared/records/asset.ts';
import type { WorkspaceState } from './workspace-state.ts';

/** The asset that the inspector shows. */
export function activeAsset({ assets, selection }: Pick<WorkspaceState, 'assets' | 'selection'>) {
  return assets.items[selection.index];
}

/** In the order in which they were selected. */
export function selectedAssets({ assets, selection }: Pick<WorkspaceState, 'assets' | 'selection'>): AssetRecord[] {
  return [...selection.indexes].flatMap((index) => assets.items[index] ?? []);
}

/** What the inspector is about: all selected assets, or the shown one. */
export function shownAssets(state: Pick<WorkspaceState, 'assets' | 'selection'>): AssetRecord[] {
  const selected = selectedAssets(state);
  const shown = activeAsset(state);
  return selected.length > 1 ? selected : shown ? [shown] : [];
}

/** How many of the chosen assets the search or the filters hide. */
export function countHidden(chosen: readonly AssetRecord[], visible: readonly AssetRecord[]): number {
  const shown = new Set(visible);
  return chosen.filter((asset) => !shown.has(asset)).length;
}
