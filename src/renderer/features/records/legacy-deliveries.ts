import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { WorkspaceState } from '../../state/workspace-state.ts';
import { DELIVERY_STORAGE_KEY } from '../agencies/delivery-rules.ts';
import type { AssetSaves } from './metadata-saves.ts';

interface Dependencies {
  deliveryKey(asset: AssetRecord): string;
  persistAssetState: AssetSaves['persistAssetState'];
}

/** Delivery states that earlier versions kept in the page's storage: they move into the library one by one. */
export function createLegacyDeliveries({ delivery }: Pick<WorkspaceState, 'delivery'>, deps: Dependencies) {
  function store(): void {
    localStorage.setItem(DELIVERY_STORAGE_KEY, JSON.stringify(delivery.deliveryStates));
  }

  /** An entry that could not be saved stays for a later attempt. */
  async function moveIntoLibrary(asset: AssetRecord, key: string): Promise<void> {
    if (!(await deps.persistAssetState(asset, true))) return;
    delete delivery.deliveryStates[key];
    store();
  }

  return {
    hydrate(assets: readonly AssetRecord[]): void {
      if (Object.keys(delivery.deliveryStates).length === 0) {
        for (const asset of assets) if (asset.replaced) startAnew(asset);
        return;
      }
      let hasDropped = false;
      for (const asset of assets) {
        const key = deps.deliveryKey(asset);
        const entry = delivery.deliveryStates[key];
        if (asset.replaced) {
          hasDropped ||= entry !== undefined;
          delete delivery.deliveryStates[key];
          startAnew(asset);
          // What the library holds for the others is not known yet: their turn comes with their details.
        } else if (entry && !asset.delivery && asset.detailsLoaded !== false) {
          asset.delivery = entry;
          if (asset.path) void moveIntoLibrary(asset, key);
        }
      }
      if (hasDropped) store();
    },

    rename(from: string, to: string): void {
      const entry = delivery.deliveryStates[from];
      if (!entry) return;
      delete delivery.deliveryStates[from];
      delivery.deliveryStates[to] = entry;
      store();
    },
  };
}

/** Another file took the path: nothing of the earlier one's deliveries holds for it. */
function startAnew(asset: AssetRecord): void {
  const metadataReady = asset.delivery?.metadataReady ?? false;
  asset.delivery = { metadataReady, agencies: {}, agencyMetadata: {} };
}
