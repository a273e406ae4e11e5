import type { AgencyInclusion } from '../../shared/records/agency.ts';
import type { AssetRecord, DeliveryState, DeliveryStatus } from '../../shared/records/asset.ts';
import type { FolderNode } from '../../shared/records/folder.ts';
import type { AssetIndex, AssetKey } from '../runtime/keys.ts';

interface Offer {
  /** None where nothing was found. */
  asset: AssetRecord | undefined;
  /** What the user had chosen before, the active one first. */
  instead: readonly AssetRecord[];
}

/** One window's state. Groups and fields are assigned in place by their owners, never replaced as a whole. */
export interface WorkspaceState {
  assets: {
    /** Every selection index points into this list. */
    items: AssetRecord[];
    /** Those whose files are gone from the folder: they stay only as long as the user works on them. */
    missing: Set<AssetRecord>;
  };
  selection: {
    /** The active asset, the one the inspector shows. */
    index: AssetIndex;
    /** All selected assets, in the order they were added. */
    indexes: Set<AssetIndex>;
    /** The `indexes` chosen as the whole folder during its scan: as long as they are in force, what it finds joins them. */
    everything: Set<AssetIndex> | null;
    anchor: AssetIndex;
    /** What the gallery has selected by itself, until the user chooses something or works on it. */
    offered: Offer | null;
    dragSelection: DragSelection | null;
  };
  workspace: {
    currentDirectory: string | null;
    currentFolders: FolderNode[];
    favoriteFolders: FolderNode[];
    workingFolders: FolderNode[];
    addedFolders: FolderNode[];
    /** A missing entry counts as reachable. */
    availability: Map<string, boolean>;
    folderAssetCounts: Map<string, number>;
    folderScansPending: Set<string>;
    expandedFolderPaths: Set<string>;
    sortMode: string;
    filterKinds: Set<string>;
    /** Null: all of them. */
    filterTypes: Set<string> | null;
    /** Null: all of them; the empty text stands for assets without a group. */
    filterColorGroups: Set<string> | null;
    filterMetadata: Set<DeliveryStatus>;
    filterAgencies: Set<string>;
    folderCountRequest: number;
    draggedAssetPaths: string[];
    toRevisePaths: Set<AssetKey>;
    /** The stored "To revise" list could not be read: read it again and merge before it is saved. */
    toReviseUnread: boolean;
    showingToRevise: boolean;
    /** Stands in the content header in place of "n / m assets match"; set it with `showFolderNotice`. */
    folderNotice?: { text: string; scanRequest: string | null } | null;
  };
  inspector: {
    inspectorLayoutReady: boolean;
    inspectorContentReady: boolean;
    inspectorStartupScanComplete: boolean;
    pendingInspectorPath: string | null;
    pendingInspectorPaths: string[] | null;
    detachedActiveInspectorPath: string | null;
    detachedInspectorSelectionPaths: string[] | null;
    /** How many steps this gallery has taken at the wish of the detached inspector. */
    stepsTaken: number;
    /** The detached inspector has asked the gallery for another asset, which has not come yet. */
    awaitsGallery: boolean;
    originalImageFitObserver: ResizeObserver | null;
  };
  delivery: {
    agencyInclusion: AgencyInclusion;
    deliveryStates: Record<string, DeliveryState>;
    uploadTargets: Record<string, string[]>;
  };
  scan: {
    activeScanRequest: string | null;
    scanHasVisibleAssets: boolean;
    scanComplete: boolean;
    startupScanRequest: string | null;
  };
  paging: {
    visibleLimit: number;
    showMoreObserver: IntersectionObserver | null;
    showMoreTimer: ReturnType<typeof setTimeout> | null;
    showMoreLoading: boolean;
    showMoreWaitingForScan: boolean;
  };
  view: {
    ribbonLayoutMode: number;
    thumbnailControl: HTMLInputElement | null;
    setThumbnailSize: ((size: number) => void) | null;
    allViewButtons: HTMLButtonElement[];
    initialView: number;
    sortButton: HTMLButtonElement | null;
    filterButton: HTMLButtonElement | null;
    sortMenu: HTMLElement | null;
    filterMenu: HTMLElement | null;
    selectionCount: HTMLElement | null;
    ribbonLayoutButton: HTMLButtonElement | null;
    ribbonLayoutModes: string[];
  };
  move: {
    pendingMove: { paths: string[]; destination: string } | null;
  };
}

/** The rubber band in progress. */
export interface DragSelection {
  pointerId: number;
  /** The press in the window, and in the scrolled content of the workspace. */
  startX: number;
  startY: number;
  startContentX: number;
  startContentY: number;
  /** The pointer's last place in the window. */
  pointerX: number;
  pointerY: number;
  /** What was selected and active at the press, in which list. */
  base: ReadonlySet<AssetIndex>;
  previousSelected: AssetIndex;
  items: AssetRecord[];
  /** The pointer has travelled far enough to draw a box. */
  moved: boolean;
  box: HTMLElement;
  /** The next step of scrolling at the edge. */
  frame: number | null;
  lastInspectorIndex: AssetIndex | null;
}
