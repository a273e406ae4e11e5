import type { AssetRecord } from '../../../shared/records/asset.ts';
import type { Query, Toasts } from '../../runtime/context.ts';
import type { DeliveryRules } from '../agencies/delivery-rules-types.ts';
import type { FolderLibrary } from '../folders/types.ts';
import type { MetadataController } from '../metadata/types.ts';
import type { SelectionController } from '../selection/types.ts';
import type { ThumbnailRequest } from './pictures/thumbnail-state.ts';
import type { GalleryController } from './types.ts';

/** Live accessors: each value is read when it is used, and may not exist earlier. */
export interface GalleryDependencies
  extends Pick<
      SelectionController,
      'applyAssetSelection' | 'markDrawnItems' | 'restoreDetachedInspectorSelection' | 'syncInspectorSelectionUI'
    >,
    Pick<
      DeliveryRules,
      'agencyDeliveryStatus' | 'agencyDeliveryStatuses' | 'filenameWarning' | 'getAssetStatus' | 'isAgencyIncluded'
    >,
    Pick<Toasts, 'showMoveToast'> {
  $: Query;
  grid: HTMLElement;
  /** The scrolling region around the grid. */
  assetWorkspace: HTMLElement;
  renderAgencyRibbon(asset: AssetRecord): HTMLElement;
  agencyNames: readonly string[];
  /** The waiting thumbnail jobs; a new scan empties the list in place. */
  thumbnailQueue: ThumbnailRequest[];
  /** The dialog that shows one asset at full size. */
  originalViewer: HTMLDialogElement;
}

/** What the scan intake calls; `folderTree` and `folderLoading` may be created after it. */
export interface ScanEventsDependencies
  extends Pick<MetadataController, 'take'>,
    Pick<FolderLibrary, 'beginFolderLoading' | 'endFolderLoading' | 'showDirectoryTitle' | 'showFolderCounts'>,
    Pick<
      SelectionController,
      'applyPendingInspectorSelection' | 'restoreDetachedInspectorSelection' | 'syncInspectorSelectionUI'
    >,
    Pick<
      GalleryController,
      | 'assetBatchSizeForViewport'
      | 'changeInPlace'
      | 'getVisibleAssets'
      | 'isUpToDate'
      | 'prioritizeThumbnailQueue'
      | 'refreshDrawnAsset'
      | 'showHidden'
    > {
  grid: HTMLElement;
  /** The loading state over the gallery, with one paragraph for the progress. */
  folderLoading: HTMLElement;
  folderTree: HTMLElement | null;
  inspectorPopout: boolean;
  markInspectorReadyWhenInitialized(): void;
}
