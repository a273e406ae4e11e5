/*
 * Changes an asset's delivery statuses in the page's record first and then sends them to the api.
 * The request is built from the old delivery state, so both helpers depend on running in the order
 * used here. Failures end as a warning and the answer `false`, not as a rejection.
 */
import type { DeliveryState, StatusChanges } from '../../../shared/records/asset.ts';
import { holdingStatuses } from '../../../shared/rules/exclusive-agencies.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import type { StatusSaves, WantedStatuses } from '../metadata/types.ts';
import type { AssetDetails } from './asset-details.ts';

export function createStatusSaves({ api }: Pick<WorkspaceContext, 'api'>, details: AssetDetails): StatusSaves {
  return {
    async changeStatuses(asset, wanted) {
      try {
        // Only an explicit `false` causes loading; the record that `load` answers is the one
        // changed from here on.
        const current = asset.detailsLoaded === false ? await details.load(asset.path, asset) : asset;
        // Has to precede the next assignment: afterwards the old statuses would be overwritten,
        // and `before` would name the new ones.
        const changes = changesFrom(current.delivery, wanted);
        current.delivery = changedState(current.delivery, wanted);
        // Without `await` a rejected call would slip past the `catch`.
        return await api.changeAssetStatuses(current.path, changes);
      } catch (error) {
        console.warn(`Unable to change the delivery statuses of ${asset.name}:`, error);
        return false;
      }
    },
  };
}

/** Whether it tells what has happened at an agency, in contrast to what could happen next. */
export const isHistory = (status: string | undefined): boolean =>
  status === 'Rejected' || holdingStatuses.some((holding) => holding === status);

function changesFrom({ agencies = {} }: DeliveryState = {}, wanted: WantedStatuses): StatusChanges {
  const entries = Object.entries(wanted).map(([agency, change]) => {
    const known = agencies[agency];
    // An agency at 'Rejected' sends that as `before`; one with no status sends null.
    return [agency, { ...change, before: known && isHistory(known) ? known : null }];
  });
  return Object.fromEntries(entries);
}

function changedState(delivery: DeliveryState = {}, wanted: WantedStatuses): DeliveryState {
  const { agencies = {}, agencyMetadata = {} } = delivery;
  const changes = Object.entries(wanted);
  const statuses = changes.map(([agency, { status }]) => [agency, status]);
  // The status goes into `agencies`; whatever else the change holds is laid over the agency's
  // earlier metadata.
  const details = changes.map(([agency, { status: _, ...news }]) => [agency, { ...agencyMetadata[agency], ...news }]);
  // From entries: an agency may be named like a property that every object has.
  return {
    ...delivery,
    agencies: { ...agencies, ...Object.fromEntries(statuses) },
    agencyMetadata: { ...agencyMetadata, ...Object.fromEntries(details) },
  };
}
