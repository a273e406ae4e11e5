import type { AssetRecord } from '../../../shared/records/asset.ts';
import { type AssetKey, assetIndex, assetKey } from '../../runtime/keys.ts';
import type { WorkspaceState } from '../../state/workspace-state.ts';
import { createAssetSorter } from '../gallery/filters/sorted-assets.ts';

/** Selected assets by their keys, which outlive the list. Without `active` the first one is. */
interface Choice {
  keys: AssetKey[];
  active?: AssetKey | undefined;
}

export function currentChoice({ assets, selection }: WorkspaceState): Choice {
  const keyAt = (index: number) => {
    const asset = assets.items[index];
    return asset && assetKey(asset);
  };
  return { keys: [...selection.indexes].flatMap((index) => keyAt(index) ?? []), active: keyAt(selection.index) };
}

/** As the gallery will show them: the first one, which is selected, is then the first on screen. */
export const inDisplayOrder = (items: readonly AssetRecord[], { workspace }: WorkspaceState): AssetRecord[] => [
  ...createAssetSorter()(items, workspace.sortMode),
];

/** Puts another list into the gallery without drawing it. What is left of the choice stays selected, else the first. */
export function replaceAssets(state: WorkspaceState, items: AssetRecord[], choice: Choice = { keys: [] }): void {
  const places = new Map(items.map((asset, place) => [assetKey(asset), assetIndex(place)]));
  const chosen = choice.keys.flatMap((key) => places.get(key) ?? []);
  const active = choice.active === undefined ? undefined : places.get(choice.active);
  const index = active ?? chosen[0] ?? assetIndex(0);
  const indexes = new Set(items.length > 0 ? [...chosen, index] : []);
  state.assets.items = items;
  Object.assign(state.selection, { index, anchor: index, indexes });
}
