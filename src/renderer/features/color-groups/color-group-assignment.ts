import type { AssetRecord } from '../../../shared/records/asset.ts';
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { type AssetKey, assetKey } from '../../runtime/keys.ts';
import { changedNotice } from '../../runtime/toasts.ts';

export const groupIdOf = ({ metadata }: AssetRecord): string => metadata?.colorGroupId ?? '';

/** Answers how to put assets into a colour group; `onDone` follows each time. */
export function createColorGroupAssignment(
  { actions, api, bindings, state }: WorkspaceContext,
  onDone: () => void,
): (assets: readonly AssetRecord[], id: string) => Promise<void> {
  async function giveOne(asset: AssetRecord, id: string): Promise<void> {
    try {
      const answer = await api.setAssetColorGroup(asset, id);
      if (!answer.ok) throw new Error(answer.error || ui('Could not save color group.'));
      bindings.applyMetadataUpdate({ path: asset.path, metadata: { colorGroupId: id } });
    } catch (error) {
      bindings.showMoveToast(errorText(error));
    }
  }

  /** One after another. When the page closes meanwhile, the others are sent at once. */
  async function give(groups: ReadonlyMap<AssetRecord, string>): Promise<void> {
    const waiting = new Map(groups);
    const sendWaiting = () => {
      for (const [asset, id] of waiting) void giveOne(asset, id);
    };
    window.addEventListener('beforeunload', sendWaiting);
    for (const [asset, id] of groups) {
      waiting.delete(asset);
      await giveOne(asset, id);
    }
    window.removeEventListener('beforeunload', sendWaiting);
    onDone();
    // Of a save that a later one overtook, nobody else tells the cards.
    actions.renderGrid();
  }

  /**
   * Not for assets that have got another group since, nor for those that have left the gallery: a record at
   * an old place would stay in the library for good.
   */
  async function takeBack(given: string, earlier: ReadonlyMap<AssetKey, string>): Promise<void> {
    const here = state.assets.items.filter((asset) => earlier.has(assetKey(asset)));
    if (here.length === 0) throw new Error('None of the changed assets is in the gallery.');
    const unchanged = here.filter((asset) => groupIdOf(asset) === given);
    await give(new Map(unchanged.map((asset) => [asset, earlier.get(assetKey(asset)) ?? ''])));
  }

  return async (assets, id) => {
    const other = assets.filter((asset) => groupIdOf(asset) !== id);
    const earlier = new Map(other.map((asset) => [assetKey(asset), groupIdOf(asset)]));
    await give(new Map(assets.map((asset) => [asset, id])));
    const changed = other.filter((asset) => groupIdOf(asset) === id).length;
    if (changed > 1) bindings.showUndoToast(changedNotice(changed), () => takeBack(id, earlier));
  };
}
