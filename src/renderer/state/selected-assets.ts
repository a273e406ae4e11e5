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

/** What the user has chosen himself, the active one first, also while a search hides it and something else is shown. */
export function chosenAssets(state: Pick<WorkspaceState, 'assets' | 'selection'>): readonly AssetRecord[] {
  const { offered } = state.selection;
  const active = activeAsset(state);
  if (offered && offered.asset === active) return offered.instead;
  return active ? [...new Set([active, ...selectedAssets(state)])] : [];
}

/** Whatever becomes of an offered asset makes it the one that the user works on. */
export function takeUpOffer({ selection }: Pick<WorkspaceState, 'selection'>, asset: AssetRecord | undefined): void {
  if (selection.offered?.asset === asset) selection.offered = null;
}

/** How many of the chosen assets the search or the filters hide. */
export function countHidden(chosen: readonly AssetRecord[], visible: readonly AssetRecord[]): number {
  const shown = new Set(visible);
  return chosen.filter((asset) => !shown.has(asset)).length;
}
