import { coalesced } from '../../../runtime/coalesced.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { activeAsset, selectedAssets } from '../../../state/selected-assets.ts';
import type { GalleryController } from '../../gallery/types.ts';
import type { MetadataController } from '../../metadata/types.ts';

/** Hundreds of updates follow a change to many assets. */
const SELECTION_PAUSE_MS = 100;

export type MetadataUpdateDependencies = Pick<GalleryController, 'refreshMetadataGallery'> &
  Pick<MetadataController, 'applyMetadataUpdate'>;

/** Shows what the other window and the upload queue have changed. */
export function connectMetadataUpdates(
  { actions, api, state }: WorkspaceContext,
  deps: MetadataUpdateDependencies,
): void {
  const renderSoon = coalesced(() => actions.renderInspector(), SELECTION_PAUSE_MS);

  api.onMetadataUpdated((update) => {
    const asset = deps.applyMetadataUpdate(update);
    if (!asset) return;
    if (state.selection.indexes.size > 1) {
      if (selectedAssets(state).includes(asset)) renderSoon();
    } else if (asset === activeAsset(state)) {
      actions.renderInspector();
    }
    deps.refreshMetadataGallery(asset);
  });
}
