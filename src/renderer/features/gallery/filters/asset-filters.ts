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
  /** Lets only assets with this value pass. */
  showOnly(filters: Filters, value: string): void;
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
    showOnly(filters, value) {
      filters.filterKinds = new Set([value === 'video' ? 'video' : 'image']);
    },
  },
  type: {
    title: ui('File type'),
    attribute: 'data-type',
    isFull: ({ filterTypes }) => filterTypes === null,
    reset(filters) {
      filters.filterTypes = null;
    },
    showOnly(filters, value) {
      filters.filterTypes = new Set([value]);
    },
  },
  agency: {
    title: ui('Agency'),
    attribute: 'data-agency-filter',
    isFull: ({ filterAgencies }, { agencyNames }) => filterAgencies.size >= agencyNames.length,
    reset(filters, { agencyNames }) {
      filters.filterAgencies = new Set(agencyNames);
    },
    showOnly(filters, value) {
      filters.filterAgencies = new Set([value]);
    },
  },
  status: {
    title: ui('Asset status'),
    attribute: 'data-metadata',
    isFull: ({ filterMetadata }, { agencyDeliveryStatuses }) => filterMetadata.size >= agencyDeliveryStatuses.length,
    reset(filters, { agencyDeliveryStatuses }) {
      filters.filterMetadata = new Set<DeliveryStatus>(agencyDeliveryStatuses);
    },
    showOnly(filters, value) {
      filters.filterMetadata = new Set([value as DeliveryStatus]);
    },
  },
  color: {
    title: ui('Colorgroups'),
    attribute: 'data-color-group-filter',
    isFull: ({ filterColorGroups }) => filterColorGroups === null,
    reset(filters) {
      filters.filterColorGroups = null;
    },
    showOnly(filters, value) {
      filters.filterColorGroups = new Set([value]);
    },
  },
};
