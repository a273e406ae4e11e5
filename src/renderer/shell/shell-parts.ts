import type { AssetRecord } from '../../shared/records/asset.ts';
import type { AgencyPanel, DeliveryRules } from '../features/agencies/delivery-rules-types.ts';
import type { FolderLibrary, MoveConfirmation } from '../features/folders/types.ts';
import type { ThumbnailRequest } from '../features/gallery/pictures/thumbnail-state.ts';
import type { GalleryController } from '../features/gallery/types.ts';
import type { MetadataController } from '../features/metadata/types.ts';
import type { SelectionController } from '../features/selection/types.ts';
import type { WorkspaceBindings } from '../runtime/context.ts';

/** Everything that the parts of the page offer each other. */
export interface ShellParts
  extends WorkspaceBindings,
    DeliveryRules,
    FolderLibrary,
    GalleryController,
    MetadataController,
    MoveConfirmation,
    SelectionController,
    AgencyPanel {
  assetWorkspace: HTMLElement;
  thumbnailQueue: ThumbnailRequest[];
  folderLoading: HTMLElement;
  folderTree: HTMLElement | null;
  originalViewer: HTMLDialogElement;
  /** The statistics app's check of an opened folder. */
  checkFolderStatuses(directory: string): void;
  renderAgencyRibbon(asset: AssetRecord): HTMLElement;
}

declare module '../runtime/context.ts' {
  interface WorkspaceExtensions {
    applyGeneratedMetadataToAsset?: MetadataController['applyGeneratedMetadataToAsset'];
    /** Files have new paths: the "To revise" list follows. Answers whether it was shown and has been reopened. */
    ferlaneRemapToReviseAssetPaths?: FolderLibrary['remapToReviseAssetPaths'];
  }
}
