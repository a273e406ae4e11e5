import type { AccountStatus } from '../records/account.ts';
import type { AgencyInclusion, ConnectionResult, CustomAgency } from '../records/agency.ts';
import type {
  AssetMetadata,
  AssetRecord,
  DeliveryState,
  MetadataUpdate,
  StoredAssetDetails,
  TechnicalMetadata,
} from '../records/asset.ts';
import type {
  FolderAssetCount,
  FolderAvailability,
  FolderMediaFile,
  FolderNode,
  FolderScanResult,
  MoveResult,
  RenameResult,
  ScanBatch,
  ScanCount,
  ScanProgress,
} from '../records/folder.ts';
import type {
  AiGenerationHistory,
  AiSettings,
  BatchTimingReport,
  GenerationResult,
  GenerationStatusEvent,
  GenerationTimingReport,
} from '../records/generation.ts';
import type { PreviewUrl, VideoProxyProgress } from '../records/preview.ts';
import type { ColorGroupResult, MetadataSaveOptions, MetadataSaveResult, StateSaveOptions } from '../records/save.ts';
import type { CsvFile, ScheduledUpload, UploadFailureDiagnostic, UploadItem, UploadJob } from '../records/upload.ts';
import type { InspectorSelection } from '../records/window.ts';
import { type BridgeHandlers, type Broadcasts, notice, type PageBridge, request, subscription } from './method.ts';

/** Plain data whose shape belongs to a subsystem that is not built yet. */
type Data = Record<string, unknown>;
type Saved = { ok: boolean; filePath?: string; zipped?: boolean; canceled?: boolean; error?: string };
type Credentials = Record<string, string>;

/** Everything the workspace page and the detached inspector can ask of the main process. */
export const workspaceBridge = {
  /** Served signed in or not, also to the login page. */
  account: {
    getAccountStatus: request<() => AccountStatus>(),
    refreshAccount: request<() => AccountStatus>(),
    logoutAccount: request<() => AccountStatus>(),
    manageAccount: request<() => unknown>(),
    onAccountChanged: subscription<(status: AccountStatus) => void>(),
  },
  application: {
    /** False when the user cancels, or when the question is already open. */
    quitApp: request<() => boolean>(),
  },
  windows: {
    openDetachedInspector:
      request<
        (sourcePath: string, directory: string, selectedPaths: string[], selectedAssets: AssetRecord[]) => boolean
      >(),
    markInspectorReady: notice<() => void>(),
    requestInspectorClose: notice<() => void>(),
    notifyAssetSelection: notice<(selection: InspectorSelection) => void>(),
    requestGalleryNavigation: notice<(key: string) => void>(),
    onGalleryNavigation: subscription<(key: string) => void>(),
    onInspectorSelection: subscription<(selection: InspectorSelection) => void>(),
    onInspectorClosed: subscription<() => void>(),
    onOpenRequested: subscription<() => void>(),
  },
  settings: {
    getAppVersion: request<() => string>(),
    getAgencyInclusion: request<() => AgencyInclusion | null>(),
    /** Takes the whole map: agencies missing from it are stored as switched off. */
    saveAgencyInclusion: request<(preferences: AgencyInclusion) => boolean>(),
    saveAppPreference: request<(key: string, value: unknown) => boolean>(),
    getAppPreference: request<(key: string) => unknown>(),
    onToReviseUpdated: subscription<(paths: string[]) => void>(),
  },
  folders: {
    openDirectory: request<(defaultPath?: string | null) => { directory: string } | null>(),
    getLastOpenedFolder: request<() => string | null>(),
    setLastOpenedFolder: request<(directory: string | null) => string | null>(),
    getFavorites: request<() => FolderNode[]>(),
    getWorkingFolders: request<() => FolderNode[]>(),
    setWorkingFolders: request<(folders: FolderNode[]) => FolderNode[]>(),
    getAddedFolders: request<() => FolderNode[]>(),
    setAddedFolders: request<(folders: FolderNode[]) => FolderNode[]>(),
    setFavorites: request<(folders: FolderNode[]) => FolderNode[]>(),
    checkAvailability: request<(folders: FolderNode[]) => FolderAvailability[]>(),
    countFolderAssets: request<(folders: FolderNode[]) => (FolderAssetCount | null)[]>(),
  },
  assets: {
    loadDirectory:
      request<
        (directory: string, requestId: string, batchSize?: number, sortMode?: string) => FolderScanResult | null
      >(),
    cancelDirectoryScan: notice<(requestId: string) => void>(),
    getCachedDirectoryAssets: request<(directory: string) => AssetRecord[]>(),
    getAllAssetFilenames:
      request<() => { ok: true; filenames: { path: string; name: string }[] } | { ok: false; error: string }>(),
    getFolderMediaFiles:
      request<(directory: string) => { ok: true; assets: FolderMediaFile[] } | { ok: false; error: string }>(),
    moveAssets: request<(paths: string[], destination: string) => MoveResult>(),
    renameAssets: request<(paths: string[], prefix: string, startNumber: number, suffix: string) => RenameResult>(),
    renameAsset: request<(sourcePath: string, filename: string) => RenameResult>(),
    inspectAsset: request<(sourcePath: string) => AssetRecord | null>(),
    refreshTechnicalMetadata:
      request<
        (sourcePath: string) => { path: string; size: number; modified: string; technical: TechnicalMetadata } | null
      >(),
    getAssetState: request<(sourcePath: string) => StoredAssetDetails | null>(),
    copyTextToClipboard: request<(value?: string) => boolean>(),
    onScanProgress: subscription<(progress: ScanProgress) => void>(),
    onScanCount: subscription<(count: ScanCount) => void>(),
    onScanAssets: subscription<(batch: ScanBatch) => void>(),
    onVideoAudioSilent: subscription<(video: { path: string }) => void>(),
  },
  metadata: {
    onMetadataUpdated: subscription<(update: MetadataUpdate) => void>(),
    saveAssetState:
      request<(asset: AssetRecord, delivery?: DeliveryState | null, options?: StateSaveOptions) => boolean>(),
    setAssetColorGroup: request<(asset: AssetRecord, groupId: string) => ColorGroupResult>(),
    authorizeDuplicateUpload: request<(input: UploadItem) => boolean>(),
    saveAssetMetadata:
      request<
        (asset: AssetRecord, delivery?: DeliveryState | null, options?: MetadataSaveOptions) => MetadataSaveResult
      >(),
  },
  previews: {
    getHeicPreview: request<(filePath: string) => PreviewUrl | null>(),
    getThumbnail:
      request<(filePath: string, size: number, priority?: string[] | null, requestId?: string) => PreviewUrl | null>(),
    getThumbnailPlaceholder: request<(filePath: string) => PreviewUrl | null>(),
    prewarmThumbnails: request<(paths: string[]) => unknown>(),
    /** Also takes back a request for a playback copy. */
    cancelThumbnail: request<(requestId: string) => boolean>(),
    setThumbnailPriorityOrder: request<(paths: string[]) => unknown>(),
    getDisplayPreview: request<(filePath: string, size: number) => PreviewUrl | null>(),
    getVideoPlayback: request<(filePath: string, requestId: string) => PreviewUrl>(),
    onVideoProxyProgress: subscription<(progress: VideoProxyProgress) => void>(),
  },
  uploads: {
    getUploadQueueItems: request<() => Data[]>(),
    getUploadJobs: request<() => UploadJob[]>(),
    getRecentFailedUploadDiagnostics: request<() => UploadFailureDiagnostic[]>(),
    preflightUploadItem:
      request<(item: UploadItem) => { ok: boolean; fileReadable: boolean; reason?: string; code?: string }>(),
    getUploadsPaused: request<() => boolean>(),
    setUploadsPaused: request<(paused: boolean) => boolean>(),
    retryUploadJob: request<(id: number) => unknown>(),
    getUnconnectedAgencies: request<(input: { sourcePath: string; agencies: string[] }) => string[]>(),
    scheduleUploadJobs:
      request<
        (input: { sourcePath: string; agencies: string[]; scheduledAt?: string; batchId?: string }) => ScheduledUpload[]
      >(),
    runPlannedUploadsNow: request<(input: { all?: boolean; jobIds?: number[]; jobId?: number }) => Data[]>(),
    reschedulePlannedUploadBatch:
      request<(input: { jobIds: number[]; scheduledAt: string }) => { count: number; scheduledAt: string }>(),
    removeUploadQueueItem: request<(input: { id: number } | UploadItem) => UploadItem>(),
    onUploadsUpdated: subscription<() => void>(),
  },
  agencies: {
    checkSavedAgencyConnection: request<(agency: string) => ConnectionResult>(),
    getAgencyConnectionResults: request<() => Record<string, ConnectionResult>>(),
    getCustomAgencies: request<() => CustomAgency[]>(),
    testCustomAgency: request<(connection: Data) => ConnectionResult>(),
    saveCustomAgency: request<(connection: Data) => ConnectionResult>(),
    removeCustomAgencyCredentials: request<(name: string) => ConnectionResult>(),
    getShutterstockCredentialsStatus: request<() => Data>(),
    testShutterstockCredentials: request<(credentials: Credentials) => ConnectionResult>(),
    saveShutterstockCredentials: request<(credentials: Credentials) => ConnectionResult>(),
    clearShutterstockCredentials: request<() => ConnectionResult>(),
    getAdobeCredentialsStatus: request<() => Data>(),
    testAdobeCredentials: request<(credentials: Credentials) => ConnectionResult>(),
    saveAdobeCredentials: request<(credentials: Credentials) => ConnectionResult>(),
    clearAdobeCredentials: request<() => ConnectionResult>(),
    getAdobeBrowserSessionStatus: request<() => Data>(),
    checkAdobeBrowserSession: request<() => ConnectionResult>(),
    loginAdobeBrowser: request<() => ConnectionResult>(),
    clearAdobeBrowserSession: request<() => ConnectionResult>(),
    getAmazingAerialBrowserSessionStatus: request<() => Data>(),
    checkAmazingAerialBrowserSession: request<() => ConnectionResult>(),
    loginAmazingAerialBrowser: request<() => ConnectionResult>(),
    clearAmazingAerialBrowserSession: request<() => ConnectionResult>(),
    getPond5CredentialsStatus: request<() => Data>(),
    testPond5Credentials: request<(credentials: Credentials) => ConnectionResult>(),
    savePond5Credentials: request<(credentials: Credentials) => ConnectionResult>(),
    clearPond5Credentials: request<() => ConnectionResult>(),
    getGettyCredentialsStatus: request<() => Data>(),
    testGettyCredentials: request<(credentials: Credentials) => ConnectionResult>(),
    saveGettyCredentials: request<(credentials: Credentials) => ConnectionResult>(),
    clearGettyCredentials: request<() => ConnectionResult>(),
    onAgencyConnectionStatus: subscription<(status: { agency: string; result: ConnectionResult }) => void>(),
  },
  keywords: {
    getKeywordAnalytics: request<(terms: string[]) => Record<string, Data>>(),
    getKeywordCompletions: request<(prefix: string, limit: number) => Data[]>(),
    getKeywordSuggestions: request<(text: string, excluded: string[], limit: number) => Data[]>(),
    getGettyKeywordLibraryStatus: request<() => { available: boolean } & Data>(),
    getGettyKeywordCompletions: request<(prefix: string, limit: number) => Data[]>(),
    validateGettyKeywords: request<(metadata: AssetMetadata) => Data>(),
    getKeywordEmbeddingCacheStatus: request<() => { phase: string } & Data>(),
    rebuildKeywordEmbeddingCache: request<() => { phase: string } & Data>(),
    onKeywordEmbeddingCacheProgress: subscription<(status: { phase: string } & Data) => void>(),
  },
  generation: {
    reportAiBatchTiming: request<(report: BatchTimingReport) => unknown>(),
    reportAiGenerationTiming: request<(jobId: string, timings: GenerationTimingReport) => { ok: true }>(),
    /**
     * The server makes the prompt itself: none is ever sent. Requests of one click share a batch. A refusal
     * carries the fields of `GenerationFailure`.
     */
    generateAiMetadata:
      request<(asset: AssetRecord, settings?: Partial<AiSettings>, batchId?: string) => GenerationResult>(),
    /** As the server sent them: to be checked. */
    getAiGenerationPricing: request<() => unknown>(),
    getAiGenerationHistory: request<() => AiGenerationHistory>(),
    onAiGenerationStatus: subscription<(status: GenerationStatusEvent) => void>(),
  },
  exports: {
    exportPreviousUploadCSVs: request<(files: CsvFile[]) => Saved & { agencyCount?: number }>(),
    exportMetadataCSVs: request<(files: CsvFile[]) => Saved & { fileCount?: number }>(),
  },
  insights: {
    findInsightsDatabase: request<() => string | null>(),
    testInsightsDatabase: request<(databasePath: string) => { ok: boolean } & Data>(),
    matchInsightsFolderAssets: request<(assets: AssetRecord[]) => { ok: boolean } & Data>(),
    reconcileInsightsFolder: request<(directory: string, assetPaths: string[]) => { ok: boolean } & Data>(),
  },
  diagnostics: {
    sendBugReport:
      request<
        (report: { reportId: string; message: string; includeLogs: boolean }) => { ok: boolean; error?: string }
      >(),
  },
};

export type WorkspaceBridge = typeof workspaceBridge;
/** The page's `ferlane` object. */
export type WorkspaceApi = PageBridge<WorkspaceBridge>;
export type WorkspaceHandlers<Caller> = BridgeHandlers<WorkspaceBridge, Caller>;
export type WorkspaceBroadcasts = Broadcasts<WorkspaceBridge>;
