import type { AssetRecord, FileMove } from '../../../shared/records/asset.ts';
import type { FolderNode, FolderScanResult } from '../../../shared/records/folder.ts';
import type { AssetKey } from '../../runtime/keys.ts';

/** The sidebar's folders, the editing queue and "To revise", and everything that opens a folder. */
export interface FolderLibrary {
  startScanRequest(): string;
  beginFolderLoading(): void;
  endFolderLoading(): void;
  showDirectoryTitle(directory: string): void;
  renderFolderTree(): void;
  selectTreeFolder(
    directory: string,
    toggleExpansion?: boolean,
    forceReload?: boolean,
    preferredPaths?: ReadonlySet<string> | null,
  ): Promise<void>;
  openFolder(): Promise<void>;
  applyDirectory(result: FolderScanResult): Promise<boolean>;
  removeFolderFromLibrary(directory: string): Promise<void>;
  refreshAfterAssetMove(moved: FileMove[]): Promise<void>;
  ensureFolderAssetCounts(): void;
  findSubfolder(folders: FolderNode[], directory: string): FolderNode | null;
  findFolderList(
    folders: FolderNode[],
    directory: string,
  ): { list: FolderNode[]; index: number; folder: FolderNode; parent: FolderNode | null } | null;
  isSameOrInside(path: string, directory: string): boolean;
  allAddedFolders(): FolderNode[];
  renderFavoritesBase(): void;
  setFolderFavorite(folder: FolderNode): void;
  saveToRevisePaths(): Promise<void>;
  /** Whether the "To revise" view was shown and has been reopened with the new paths. */
  remapToReviseAssetPaths(moves: FileMove[]): Promise<boolean>;
  getToReviseAsset(key: AssetKey): Promise<AssetRecord | null>;
  openToReviseQueue(): Promise<void>;
  openMoveConfirmation(paths: string[], destination: string): void;
}
