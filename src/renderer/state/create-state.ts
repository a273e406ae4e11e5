import { assetIndex } from '../runtime/keys.ts';
import type { WorkspaceState } from './workspace-state.ts';

/** A fresh state for one window: nothing open, nothing selected, no scan running. */
export function createRendererState(): WorkspaceState {
  return {
    assets: { items: [] },
    selection: { index: assetIndex(0), indexes: new Set(), anchor: assetIndex(0), dragSelection: null },
    workspace: {
      currentDirectory: null,
      currentFolders: [],
      favoriteFolders: [],
      workingFolders: [],
      addedFolders: [],
      availability: new Map(),
      folderAssetCounts: new Map(),
      folderScansPending: new Set(),
      expandedFolderPaths: new Set(),
      sortMode: 'modified-desc',
      filterKinds: new Set(['image', 'video']),
      filterTypes: null,
      filterColorGroups: null,
      // Both are filled by the shell, which knows the statuses and the agencies.
      filterMetadata: new Set(),
      filterAgencies: new Set(),
      folderCountRequest: 0,
      draggedAssetPaths: [],
      toRevisePaths: new Set(),
      toReviseUnread: false,
      showingToRevise: false,
    },
    inspector: {
      inspectorLayoutReady: false,
      inspectorContentReady: false,
      inspectorStartupScanComplete: false,
      pendingInspectorPath: null,
      pendingInspectorPaths: null,
      detachedActiveInspectorPath: null,
      detachedInspectorSelectionPaths: null,
      agreedSelection: null,
      awaitsGallery: false,
      originalImageFitObserver: null,
    },
    delivery: { agencyInclusion: {}, deliveryStates: {}, uploadTargets: {} },
    scan: {
      activeScanRequest: null,
      scanHasVisibleAssets: false,
      scanComplete: true,
      startupScanRequest: null,
    },
    paging: {
      visibleLimit: 0,
      showMoreObserver: null,
      showMoreTimer: null,
      showMoreLoading: false,
      showMoreWaitingForScan: false,
    },
    view: {
      ribbonLayoutMode: 0,
      thumbnailControl: null,
      setThumbnailSize: null,
      allViewButtons: [],
      initialView: 0,
      sortButton: null,
      filterButton: null,
      sortMenu: null,
      filterMenu: null,
      selectionCount: null,
      ribbonLayoutButton: null,
      ribbonLayoutModes: [],
    },
    move: { pendingMove: null },
  };
}
