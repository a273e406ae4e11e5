import type { WorkspaceApi } from '../../shared/bridge/workspace.ts';
import type { AgencyInclusion } from '../../shared/records/agency.ts';
import type { AgencyPanel, DeliveryRules } from '../features/agencies/delivery-rules-types.ts';
import type { FolderLibrary } from '../features/folders/types.ts';
import type { GalleryController } from '../features/gallery/types.ts';
import type { MetadataController, UndoableChanges } from '../features/metadata/types.ts';
import type { SelectionController } from '../features/selection/types.ts';
import type { AppPages } from '../features/settings/app-pages.ts';
import type { WorkspaceState } from '../state/workspace-state.ts';

/** What the features of one window share; each receives it in `initialize(context)`. */
export interface WorkspaceContext {
  /** The bridge to the main process; subscriptions end with the page. */
  api: WorkspaceApi;
  state: WorkspaceState;
  actions: ActionRegistry;
  bindings: WorkspaceBindings;
  extensions: WorkspaceExtensions;
  /** Settles when the start-up restore has finished; never rejects. */
  startup: Promise<void>;
  dispose(): void;
}

/** The named actions: one entry point each, which later features wrap. */
export interface WorkspaceActions {
  renderGrid(): void;
  renderInspector(): void;
  renderFavorites(): void;
  renderAgencies(): void;
  saveAgencyInclusion(): void;
  setCardMediaRatio(card: HTMLElement, media: HTMLImageElement | HTMLVideoElement): void;
  setViewMode(index: number, render?: boolean): void;
  syncFilterMenu(): void;
}

export type ActionRegistry = WorkspaceActions & {
  define<Name extends keyof WorkspaceActions>(name: Name, base: WorkspaceActions[Name]): WorkspaceActions[Name];
  /** `make` receives what runs now and answers what runs from now on. */
  extend<Name extends keyof WorkspaceActions>(
    name: Name,
    make: (previous: WorkspaceActions[Name]) => WorkspaceActions[Name],
  ): void;
  /** Drops every extension made so far. */
  setBase<Name extends keyof WorkspaceActions>(name: Name, base: WorkspaceActions[Name]): void;
};

/**
 * What features publish for features started later. Each declares its own members beside its code:
 * `declare module '<path>/runtime/context.ts' { interface WorkspaceExtensions { name?: … } }`
 */
export interface WorkspaceExtensions {
  ferlaneAgencyInclusion?: AgencyInclusion;
  /** Shows a short message. */
  ferlaneNotify?: Toasts['showMoveToast'];
  /** The text in the page's language. */
  translateText?: (text: string) => string;
  /** Asks with "Continue" and "Cancel". */
  confirmTranslated?: (message: string) => Promise<boolean>;
}

export type Query = <E extends HTMLElement = HTMLElement>(selector: string) => E | null;

/** Functions and elements of the shell, read at the moment of use. */
export interface WorkspaceBindings
  extends Pick<GalleryController, 'loadAssetImage'>,
    Pick<FolderLibrary, 'folderInView' | 'selectTreeFolder'>,
    Pick<
      MetadataController,
      | 'persistAssetState'
      | 'changeStatuses'
      | 'applyMetadataUpdate'
      | 'saveMetadataForAsset'
      | 'changeAssets'
      | 'loadAssetDetails'
      | 'confirmUploadedStatusReset'
    >,
    Pick<
      DeliveryRules,
      'agencyDeliveryStatus' | 'agencyDeliveryStatuses' | 'isAgencyIncluded' | 'filenameRuleIssues' | 'statusReason'
    >,
    Pick<AgencyPanel, 'assetCanUploadToAgency' | 'getSelectedUploadTargets' | 'isDeselected'>,
    Pick<SelectionController, 'selectAssets' | 'commitPendingInspectorEditBeforeAssetNavigation'>,
    UndoableChanges,
    Toasts {
  $: Query;
  grid: HTMLElement;
  /** The gallery's scrolling region. */
  workspace: HTMLElement;
  /** Shared and changed in place. */
  agencyNames: string[];
  /** This window is the detached inspector. */
  inspectorPopout: boolean;
  inspectorLayoutReady: boolean;
  markInspectorReadyWhenInitialized(): void;
  /** The full-width pages by name; features add theirs. */
  appPages: AppPages;
  /** Leaves the full-width page that is shown. */
  returnToLibrary(): void;
}

/** A button beside the message; it ends the message. */
interface ToastAction {
  label: string;
  run(): void;
}

export interface Toasts {
  /** With `Infinity` it stays until the user closes it, as for what takes long: the user looks elsewhere meanwhile. */
  showMoveToast(message: string, durationMs?: number, variant?: string, action?: ToastAction): void;
  showUndoToast(message: string, undo: () => Promise<unknown>, durationMs?: number): void;
}
