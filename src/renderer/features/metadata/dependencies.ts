import type { Query, Toasts } from '../../runtime/context.ts';
import type { DeliveryRules } from '../agencies/delivery-rules-types.ts';
import type { FolderLibrary } from '../folders/types.ts';
import type { GalleryController } from '../gallery/types.ts';
import type { SelectionController } from '../selection/types.ts';

/** What the metadata controller uses of the page's other parts, each looked up at the moment of use. */
export interface MetadataDependencies
  extends Toasts,
    Pick<FolderLibrary, 'folderInView' | 'selectTreeFolder' | 'remapToReviseAssetPaths'>,
    Pick<SelectionController, 'applyPendingInspectorSelection' | 'restoreDetachedInspectorSelection'>,
    Pick<
      GalleryController,
      | 'loadDisplayImage'
      | 'cancelDisplayImage'
      | 'showMissingAssetPlaceholder'
      | 'enableVideoProxyFallback'
      | 'refreshDrawnAsset'
      | 'refreshMetadataGallery'
    >,
    Pick<DeliveryRules, 'deliveryKey' | 'getDeliveryState' | 'agencyDeliveryStatus' | 'filenameRuleIssues'> {
  $: Query;
  /** This window is the detached inspector. */
  inspectorPopout: boolean;
  markInspectorReadyWhenInitialized(): void;
}
