import type { AssetRecord, FileMove } from './asset.ts';

/** The selection as the gallery and the detached inspector tell it to each other. */
export interface InspectorSelection {
  sourcePath: string;
  directory: string;
  selectedPaths: string[];
  /** Snapshots; only the workspace window sends them. */
  selectedAssets?: AssetRecord[];
  /** The inspector has given this file a new name; what is selected stays. */
  renamed?: FileMove;
}
