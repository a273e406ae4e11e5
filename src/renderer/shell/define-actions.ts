import { storeAgencyInclusion } from '../features/agencies/agency-list.ts';
import type { AgencyPanel } from '../features/agencies/delivery-rules-types.ts';
import type { FolderLibrary } from '../features/folders/types.ts';
import type { GalleryController } from '../features/gallery/types.ts';
import type { MetadataController } from '../features/metadata/types.ts';
import type { WorkspaceContext } from '../runtime/context.ts';

type Bases = Pick<
  GalleryController,
  'renderGrid' | 'setCardMediaRatioBase' | 'setViewModeBase' | 'syncFilterMenuBase'
> &
  Pick<MetadataController, 'renderInspectorBase'> &
  Pick<FolderLibrary, 'renderFavoritesBase'> &
  Pick<AgencyPanel, 'renderAgenciesBase'>;

/** The actions that features started later wrap. */
export function defineActions({ actions, state }: WorkspaceContext, bases: Bases): void {
  actions.define('renderGrid', () => bases.renderGrid());
  actions.define('renderInspector', () => bases.renderInspectorBase());
  actions.define('renderFavorites', () => bases.renderFavoritesBase());
  actions.define('renderAgencies', () => bases.renderAgenciesBase());
  actions.define('saveAgencyInclusion', () => storeAgencyInclusion(state.delivery.agencyInclusion));
  actions.define('setCardMediaRatio', (card, media) => bases.setCardMediaRatioBase(card, media));
  actions.define('setViewMode', (index, render) => bases.setViewModeBase(index, render));
  actions.define('syncFilterMenu', () => bases.syncFilterMenuBase());
}
