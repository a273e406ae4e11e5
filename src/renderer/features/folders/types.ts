import type { AssetRecord, FileMove } from '../../../shared/records/asset.ts';
import type { FolderNode, FolderScanResult } from '../../../shared/records/folder.ts';
import type { AssetKey } from '../../runtime/keys.ts';

/** The sidebar's folders, the editing queue and "To revise", and everything that opens a folder. */
export interface FolderLibrary {
  startScanRequest(): string;
  /** Never rejects: with the complaint, a refused scan stands in the console. */
  readFolder(directory: string, request: string, complaint: string): Promise<FolderReading>;
  beginFolderLoading(): void;
  endFolderLoading(): void;
  /** The assets of the folder that is being opened do not get the focus. */
  keepFocus(): void;
  showDirectoryTitle(directory: string): void;
  renderFolderTree(): void;
  /** The folder that the gallery shows or is about to show; null for none and for "To revise". */
  folderInView(): string | null;
  selectTreeFolder(
    directory: string,
    toggleExpansion?: boolean,
    forceReload?: boolean,
    preferredPaths?: ReadonlySet<string> | null,
  ): Promise<void>;
  openFolder(): Promise<void>;
  /** Answers whether there was a result to show. */
  applyDirectory(result: FolderScanResult | null): Promise<boolean>;
  /** Without a parent, a folder that stands in the library twice is taken from the top level. */
  removeFolderFromLibrary(directory: string, parentPath?: string): Promise<void>;
  refreshAfterAssetMove(moved: FileMove[]): Promise<void>;
  /** From the call on, files that other programs delete leave the page, and a folder that is away says so. */
  followFolder(): void;
  ensureFolderAssetCounts(): void;
  /** Writes the known numbers into the sidebar. */
  showFolderCounts(): void;
  findSubfolder(folders: FolderNode[], directory: string): FolderNode | null;
  findFolderList(
    folders: FolderNode[],
    directory: string,
  ): { list: FolderNode[]; index: number; folder: FolderNode; parent: FolderNode | null } | null;
  isSameOrInside(path: string, directory: string): boolean;
  allAddedFolders(): FolderNode[];
  renderFavoritesBase(): void;
  setFolderFavorite(folder: FolderNode): void;
  /** Never rejects; the next save carries what a failed one lost. */
  saveToRevisePaths(): Promise<void>;
  /** Settles when no save of the "To revise" list is under way. */
  toReviseSaved(): Promise<void>;
  /** Assets that are no longer to be revised leave the "To revise" view. */
  followToReviseList(): void;
  /** Whether the "To revise" view was shown and has been reopened with the new paths. */
  remapToReviseAssetPaths(moves: FileMove[]): Promise<boolean>;
  /** A file that is gone is described by what the library remembers of it. */
  getToReviseAsset(key: AssetKey): Promise<AssetRecord>;
  /** With `follow`, which answers an asset's new key, the selected assets of the view stay selected. */
  openToReviseQueue(follow?: (key: AssetKey) => AssetKey): Promise<void>;
}

/** Null: the folder cannot be read. Superseded: a newer request owns the page now. */
export type FolderReading = FolderScanResult | null | 'superseded';

/** Moves assets to another folder once the user has agreed. */
export interface MoveConfirmation {
  openMoveConfirmation(paths: string[], destination: string): void;
}
