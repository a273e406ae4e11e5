import type { FolderScanResult } from '../../../shared/records/folder.ts';
import type { Query, Toasts } from '../../runtime/context.ts';
import type { ThumbnailRequest } from '../gallery/pictures/thumbnail-state.ts';
import type { GalleryController } from '../gallery/types.ts';
import type { MetadataController } from '../metadata/types.ts';
import type { SelectionController } from '../selection/types.ts';
import type { FolderLibrary } from './types.ts';

/** Live accessors: each value is read when it is used, and may not exist earlier. */
export interface FoldersDependencies
  extends Pick<
      GalleryController,
      | 'assetBatchSizeForViewport'
      | 'finishDirectoryRender'
      | 'focusSelectedAsset'
      | 'refreshDrawnAsset'
      | 'changeInPlace'
    >,
    Pick<
      SelectionController,
      | 'applyPendingInspectorSelection'
      | 'commitPendingInspectorEditBeforeAssetNavigation'
      | 'restoreDetachedInspectorSelection'
    >,
    Pick<MetadataController, 'hydrateAssetDeliveryStates' | 'take'>,
    Toasts {
  $: Query;
  grid: HTMLElement;
  /** The gallery's scrolling region. */
  assetWorkspace: HTMLElement;
  /** Lies over the gallery while a folder is read; its paragraph tells the progress. */
  folderLoading: HTMLElement;
  folderTree: HTMLElement | null;
  /** The waiting thumbnail jobs; a new scan empties the list in place. */
  thumbnailQueue: ThumbnailRequest[];
  inspectorPopout: boolean;
  checkFolderStatuses(directory: string): void;
  returnToLibrary(): void;
}

export type FolderState = 'there' | 'locked' | 'away';

/** What the files of this folder offer each other, beside what they offer the page. */
export interface FolderParts extends FolderLibrary {
  /** A scan behind the shown assets, which stay until its answer has come. */
  startQuietScan(): string;

  storeAddedFolders(): Promise<void>;
  storeWorkingFolders(): Promise<void>;
  storeLastOpenedFolder(directory: string | null): Promise<void>;

  /** Reads the open folder again behind what is shown. */
  reload(directory: string): Promise<void>;

  showTitle(title: string, subtitle: string): void;
  /** The heading of a folder whose assets are still to come. */
  announceFolder(directory: string): void;
  showNoFolder(): void;
  toggleFolder(directory: string): void;
  forgetCounts(): void;
  /** Locked: it is there, but this user may not read it. */
  findState(directory: string): Promise<FolderState>;
  noteAvailability(directories: string[], isAvailable: boolean): void;

  /** Makes a folder that has been read the open one. */
  showFolder(directory: string, result: FolderScanResult, preferredPaths?: ReadonlySet<string> | null): Promise<void>;
  /** Leaves the gallery without a folder. */
  closeFolder(): void;
  /** Makes the gallery the page that the user sees, without losing what was being typed. */
  bringLibraryForward(): void;
}
