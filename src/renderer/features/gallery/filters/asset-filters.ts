import type { DeliveryStatus } from '../../../../shared/records/asset.ts';
import { ui } from '../../../../shared/ui.ts';
import type { WorkspaceState } from '../../../state/workspace-state.ts';
import type { GalleryDependencies } from '../dependencies.ts';

/** What the agency and the status filter choose from. */
type FilterChoices = Pick<GalleryDependencies, 'agencyNames' | 'agencyDeliveryStatuses'>;
type Filters = WorkspaceState['workspace'];

export type FilterKey = 'media' | 'type' | 'agency' | 'status' | 'color';

export interface AssetFilter {
  title: string;
  /** Marks the filter's checkboxes and holds their values. */
  attribute: `data-${string}`;
  /** Lets every asset pass. */
  isFull(filters: Filters, choices: FilterChoices): boolean;
  reset(filters: Filters, choices: FilterChoices): void;
}

/** In the order in which they are offered. */
export const assetFilters: Readonly<Record<FilterKey, AssetFilter>> = {
  media: {
    title: ui('Media'),
    attribute: 'data-kind',
    isFull: ({ filterKinds }) => filterKinds.size >= 2,
    reset(filters) {
      filters.filterKinds = new Set(['image', 'video']);
    },
  },
  type: {
    title: ui('File type'),
    attribute: 'data-type',
    isFull: ({ filterTypes }) => filterTypes === null,
    reset(filters) {
      filters.filterTypes = null;
    },
  },
  agency: {
    title: ui('Agency'),
    attribute: 'data-agency-filter',
    isFull: ({ filterAgencies }, { agencyNames }) => filterAgencies.size >= agencyNames.length,
    reset(filters, { agencyNames }) {
      filters.filterAgencies = new Set(agencyNames);
    },
  },
  status: {
    title: ui('Asset status'),
    attribute: 'data-metadata',
    isFull: ({ filterMetadata }, { agencyDeliveryStatuses }) => filterMetadata.size >= agencyDeliveryStatuses.length,
    reset(filters, { agencyDeliveryStatuses }) {
      filters.filterMetadata = new Set<DeliveryStatus>(agencyDeliveryStatuses);
    },
  },
  color: {
    title: ui('Colorgroups'),
    attribute: 'data-color-group-filter',
    isFull: ({ filterColorGroups }) => filterColorGroups === null,
    reset(filters) {
      filters.filterColorGroups = null;
    },
  },
};
