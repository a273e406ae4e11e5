import type { AssetRecord } from './asset.ts';

/** The selection as the gallery and the detached inspector tell it to each other. */
export interface InspectorSelection {
  sourcePath: string;
  directory: string;
  selectedPaths: string[];
  /** Snapshots; only the workspace window sends them. */
  selectedAssets?: AssetRecord[];
}
