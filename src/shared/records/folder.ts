import type { AssetRecord, FileMove } from './asset.ts';

export interface FolderNode {
  name: string;
  path: string;
  children?: FolderNode[];
}

export interface FolderAvailability {
  path: string;
  available: boolean;
  /** It is there, but this user may not read it. */
  isLocked?: true;
}

export interface FolderAssetCount {
  path: string;
  count: number;
}

export interface FolderMediaFile {
  path: string;
  name: string;
  isVideo: boolean;
  unavailable: false;
}

export type ScanStage =
  'discovering' | 'metadata' | 'fingerprinting' | 'technical' | 'database' | 'locations' | 'complete' | 'failed';

export interface ScanProgress {
  stage: ScanStage;
  completed: number;
  total: number | null;
  directory: string;
  requestId: string;
}

/** The number of media files in a folder; sent once, before every other event of the scan. */
export interface ScanCount {
  directory: string;
  count: number;
  requestId: string;
}

/** Scanned records, never an empty list; a later record for a path is the newer one. */
export interface ScanBatch {
  directory: string;
  requestId: string;
  assets: AssetRecord[];
}

/** What has become of the folder that a page shows, apart from files that have come or changed: they come as batches. */
export interface FolderChange {
  directory: string;
  requestId: string;
  /** The paths of files that are no longer there. */
  gone?: string[];
  /** True when the whole folder is out of reach; false when it is back, and has to be read again. */
  isAway?: boolean;
}

export interface FolderScanResult {
  directory: string;
  folders: FolderNode[];
  assets: AssetRecord[];
  /** For a page that listens: the paths of all assets. `assets` holds only those of which it has not heard the last. */
  order?: string[];
  /** Media files whose names are not in the system's character set: no program that reads names as text finds them. */
  unreadableNames?: number;
  cancelled?: true;
}

export type RenameResult = { ok: true; renamed: FileMove[] } | { ok: false; error: string };

export type MoveResult =
  | { ok: true; moved: FileMove[] }
  /** `conflicts`: names that exist at the destination. `moved`: files that could not be put back. */
  | { ok: false; error: string; conflicts?: string[]; moved?: FileMove[] };
