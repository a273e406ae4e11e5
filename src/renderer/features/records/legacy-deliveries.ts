import type { AssetRecord, DeliveryState } from '../../../shared/records/asset.ts';
import type { WorkspaceState } from '../../state/workspace-state.ts';
import { DELIVERY_STORAGE_KEY } from '../agencies/delivery-rules.ts';
import type { StatusSaves, WantedStatuses } from '../metadata/types.ts';
import { isHistory } from './status-saves.ts';

interface Dependencies extends StatusSaves {
  deliveryKey(asset: AssetRecord): string;
}

/** Delivery states that earlier versions kept in the page's storage: they move into the library one by one. */
export function createLegacyDeliveries({ delivery }: Pick<WorkspaceState, 'delivery'>, deps: Dependencies) {
  /** Once a session is enough for what the library refuses. */
  const sent = new Set<string>();

  function drop(key: string): void {
    delete delivery.deliveryStates[key];
    store();
  }

  function store(): void {
    localStorage.setItem(DELIVERY_STORAGE_KEY, JSON.stringify(delivery.deliveryStates));
  }

  async function moveIntoLibrary(asset: AssetRecord, key: string, entry: DeliveryState): Promise<void> {
    sent.add(key);
    const wanted = unknownStatuses(asset, entry);
    const isKnown = Object.keys(wanted).length === 0;
    if (isKnown || (await deps.changeStatuses(asset, wanted))) drop(key);
  }

  return {
    hydrate(assets: readonly AssetRecord[]): void {
      const isEmpty = Object.keys(delivery.deliveryStates).length === 0;
      for (const asset of assets) {
        if (asset.replaced) asset.delivery = { agencies: {}, agencyMetadata: {} };
        const key = isEmpty ? '' : deps.deliveryKey(asset);
        const entry = delivery.deliveryStates[key];
        if (!entry) continue;
        if (asset.replaced) drop(key);
        // What the library holds for the others is not known yet: their turn comes with their details.
        else if (asset.path && asset.detailsLoaded !== false && !sent.has(key)) void moveIntoLibrary(asset, key, entry);
      }
    },

    move(targets: ReadonlyMap<string, string>): void {
      const entries = Object.entries(delivery.deliveryStates);
      if (!entries.some(([key]) => targets.has(key))) return;
      delivery.deliveryStates = Object.fromEntries(entries.map(([key, entry]) => [targets.get(key) ?? key, entry]));
      store();
    },
  };
}

/** What has happened to the asset before there was a library, as far as that does not know it. */
function unknownStatuses({ delivery }: AssetRecord, { agencies = {}, agencyMetadata }: DeliveryState): WantedStatuses {
  const entries = Object.entries(agencies)
    .filter(([agency, status]) => isHistory(status) && !isHistory(delivery?.agencies?.[agency]))
    .map(([agency, status]) => [agency, { ...agencyMetadata?.[agency], status }]);
  return Object.fromEntries(entries);
}
