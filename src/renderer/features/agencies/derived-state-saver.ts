import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import type { AssetRecord } from '../../../shared/records/asset.ts';

/** One rendering can change the statuses of thousands of assets: so many saves go out at a time. */
const SLICE = 50;

interface DerivedStateSaver {
  /** Tells what deriving the asset's statuses came to; a change is saved soon, without waiting for it. */
  note(asset: AssetRecord, hasChanged: boolean): void;
}

/** Saves derived delivery statuses in the background; the stored metadata stays as it is. */
export function createDerivedStateSaver(api: Pick<WorkspaceApi, 'saveAssetState'>): DerivedStateSaver {
  const waiting = new Map<string, AssetRecord>();
  /** Their details are still being read: what is known of them is not fit to be saved. */
  const unfinished = new Set<string>();
  let isRunning = false;

  async function run(): Promise<void> {
    isRunning = true;
    // The pass that changed the statuses finishes first.
    await new Promise((resolve) => setTimeout(resolve));
    while (waiting.size > 0) {
      const slice = [...waiting].slice(0, SLICE);
      for (const [path] of slice) waiting.delete(path);
      await Promise.all(slice.map(([, asset]) => save(asset)));
    }
    isRunning = false;
  }

  async function save(asset: AssetRecord): Promise<void> {
    try {
      await api.saveAssetState(asset, asset.delivery ?? null, { preserveMetadata: true });
    } catch (error) {
      console.warn('Unable to advance ready agency statuses:', error);
    }
  }

  return {
    note(asset, hasChanged) {
      const { path } = asset;
      if (!path || !(hasChanged || unfinished.has(path))) return;
      if (asset.detailsLoaded === false) {
        unfinished.add(path);
        return;
      }
      unfinished.delete(path);
      waiting.set(path, asset);
      if (!isRunning) void run();
    },
  };
}
