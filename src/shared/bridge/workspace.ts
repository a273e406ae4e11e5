import type { AccountStatus } from '../records/account.ts';
import type {
  AgencyConnectionResults,
  AgencyInclusion,
  BrowserSessionStatus,
  ConnectionCheck,
  ConnectionTest,
  CredentialStatus,
  CustomAgencyEntry,
  CustomAgencyLogin,
  ServerAddress,
  ServerLogin,
  WebLogin,
  WebLoginTest,
} from '../records/agency.ts';
import type {
  AssetMetadata,
  AssetRecord,
  FileMove,
  MetadataUpdate,
  StatusChanges,
  StoredAssetDetails,
  TechnicalMetadata,
} from '../records/asset.ts';
import type { CsvSaveResult } from '../records/csv-export.ts';
import type {
  FolderAssetCount,
  FolderAvailability,
  FolderChange,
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
  GenerationElsewhere,
  GenerationResult,
  GenerationStatusEvent,
  GenerationTimingReport,
} from '../records/generation.ts';
import type {
  InsightsDatabaseTest,
  InsightsFolderCheckResult,
  InsightsLocalAsset,
  InsightsMatchResult,
} from '../records/insights.ts';
import type {
  EmbeddingCacheStatus,
  GettyLibraryStatus,
  GettyValidation,
  KeywordAnalyticsRow,
  KeywordSuggestion,
} from '../records/keyword.ts';

import type { PreviewUrl, VideoProxyProgress } from '../records/preview.ts';
import type { ChangedFields, ColorGroupResult, MetadataSaveResult, StateSaveOptions } from '../records/save.ts';
import type {
  CsvFile,
  ListedUploadJob,
  MovedUpload,
  PreflightResult,
  ScheduledFile,
  UploadFailureDiagnostic,
  UploadItem,
  UploadJobFilter,
  UploadQueueChanges,
  UploadQueueItem,
  UploadQueueItemFilter,
  UploadRequest,
} from '../records/upload.ts';
import type { InspectorSelection } from '../records/window.ts';
import { type BridgeHandlers, type Broadcasts, notice, type PageBridge, request, subscription } from './method.ts';

type SavedLogin = { ok: true; username: string };
type SavedAgency = { ok: true; name: string };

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
    /** The detached inspector has no such page. */
    requestAgencySettings: notice<() => void>(),
    onAgencySettingsRequested: subscription<() => void>(),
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
    /** A page that `listens` keeps what `onScanAssets` tells. The answer leaves that out, and all of a cancelled scan. */
    loadDirectory:
      request<
        (
          directory: string,
          requestId: string,
          batchSize?: number,
          sortMode?: string,
          listens?: boolean,
        ) => FolderScanResult | null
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
    /** Sent before anything else about the files at their new places; `number` counts these notices. */
    onFilesMoved: subscription<(notice: { moves: FileMove[]; number: number }) => void>(),
    /** From now on the page names the files as they lie after so many notices. */
    noteMovesHeard: notice<(number: number) => void>(),
    inspectAsset: request<(sourcePath: string) => AssetRecord | null>(),
    /** Puts damaged camera data in order; the picture stays as it is. */
    repairPhoto: request<(sourcePath: string) => { ok: true } | { ok: false; error: string }>(),
    refreshTechnicalMetadata:
      request<
        (sourcePath: string) => { path: string; size: number; modified: string; technical: TechnicalMetadata } | null
      >(),
    getAssetState: request<(sourcePath: string) => StoredAssetDetails | null>(),
    copyTextToClipboard: request<(value?: string) => boolean>(),
    onScanProgress: subscription<(progress: ScanProgress) => void>(),
    onScanCount: subscription<(count: ScanCount) => void>(),
    onScanAssets: subscription<(batch: ScanBatch) => void>(),
    onFolderChanged: subscription<(change: FolderChange) => void>(),
    onVideoAudioSilent: subscription<(video: { path: string }) => void>(),
  },
  metadata: {
    onMetadataUpdated: subscription<(update: MetadataUpdate) => void>(),
    saveAssetState: request<(asset: AssetRecord, options?: StateSaveOptions) => boolean>(),
    /** False when one of them was refused. Either way every window is told the statuses that hold now. */
    changeAssetStatuses: request<(sourcePath: string, changes: StatusChanges) => boolean>(),
    setAssetColorGroup: request<(asset: AssetRecord, groupId: string) => ColorGroupResult>(),
    authorizeDuplicateUpload: request<(input: UploadItem) => boolean>(),
    saveAssetMetadata: request<(asset: AssetRecord, options?: ChangedFields) => MetadataSaveResult>(),
    /** The page closes: from now on the main process alone answers for what it has changed. */
    saveLastWords: notice<(asset: AssetRecord, options: ChangedFields) => void>(),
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
    getUploadQueueItems: request<(filter?: UploadQueueItemFilter) => UploadQueueItem[]>(),
    /** Running jobs first, then the waiting, planned and finished ones, each by planned time and age. */
    getUploadJobs: request<(filter?: UploadJobFilter) => ListedUploadJob[]>(),
    /** Of the jobs that are not finished; -1 asks for all of them. */
    getUploadQueueChanges: request<(since: number) => UploadQueueChanges>(),
    countUploadJobs: request<(filter?: UploadJobFilter) => number>(),
    getRecentFailedUploadDiagnostics: request<() => UploadFailureDiagnostic[]>(),
    preflightUploadItem: request<(item: UploadItem) => PreflightResult>(),
    getUploadsPaused: request<() => boolean>(),
    /** Answers the flag now in force; a pause waits a moment for running transfers. */
    setUploadsPaused: request<(paused: boolean) => boolean>(),
    retryUploadJob: request<(id: number) => true>(),
    /** What waits for this agency, which could not be reached, need not wait any longer. */
    tryAgencyAtOnce: request<(agency: string) => void>(),
    /** Those of the agencies that nothing is saved for to sign in with. */
    getUnconnectedAgencies: request<(input: { sourcePath: string; agencies: string[] }) => string[]>(),
    /**
     * Answers what became of each file: one agency's refusal does not concern the others. The whole request is in the
     * library when the answer comes, and nothing of it before.
     */
    scheduleUploadJobs: request<(request: UploadRequest) => ScheduledFile[]>(),
    runPlannedUploadsNow: request<(input: { all?: boolean; jobIds?: number[]; jobId?: number }) => MovedUpload[]>(),
    reschedulePlannedUploadBatch:
      request<(input: { jobIds: number[]; scheduledAt: string }) => { count: number; scheduledAt: string }>(),
    /** Without an id the entry is an asset that is marked as queued but has no job. */
    removeUploadQueueItem: request<(input: Partial<MovedUpload>) => UploadItem>(),
    /** Answers how many are gone: what has begun to upload meanwhile stays. */
    removeUploadQueueItems: request<(inputs: Partial<MovedUpload>[]) => number>(),
    onUploadsUpdated: subscription<() => void>(),
  },
  /** A failed test or sign-in is an answer; a refused save or removal rejects with the text to show. */
  agencies: {
    /** The agencies' own servers: where their logins start from. An empty host is not known. */
    getAgencyServers: request<() => Record<string, ServerAddress>>(),
    checkSavedAgencyConnection: request<(agency: string) => ConnectionCheck>(),
    getAgencyConnectionResults: request<() => AgencyConnectionResults>(),
    getCustomAgencies: request<() => CustomAgencyEntry[]>(),
    /** `trustedFingerprint`: of a changed host key that the user has agreed to. */
    testCustomAgency: request<(login: CustomAgencyLogin, trustedFingerprint?: string) => ConnectionTest>(),
    saveCustomAgency: request<(login: CustomAgencyLogin) => SavedAgency>(),
    removeCustomAgencyCredentials: request<(name: string) => SavedAgency>(),
    /** With its login and its statuses; refused while uploads to it are open. */
    removeCustomAgency: request<(name: string) => SavedAgency>(),
    getShutterstockCredentialsStatus: request<() => CredentialStatus>(),
    testShutterstockCredentials: request<(login: ServerLogin) => ConnectionTest>(),
    saveShutterstockCredentials: request<(login: ServerLogin) => SavedLogin>(),
    clearShutterstockCredentials: request<() => { ok: true }>(),
    getAdobeCredentialsStatus: request<() => CredentialStatus>(),
    testAdobeCredentials: request<(login: ServerLogin) => ConnectionTest>(),
    saveAdobeCredentials: request<(login: ServerLogin) => SavedLogin>(),
    clearAdobeCredentials: request<() => { ok: true }>(),
    getPond5CredentialsStatus: request<() => CredentialStatus>(),
    testPond5Credentials: request<(login: ServerLogin) => ConnectionTest>(),
    savePond5Credentials: request<(login: ServerLogin) => SavedLogin>(),
    clearPond5Credentials: request<() => { ok: true }>(),
    getGettyCredentialsStatus: request<() => CredentialStatus>(),
    testGettyCredentials: request<(login: WebLogin) => WebLoginTest>(),
    saveGettyCredentials: request<(login: WebLogin) => SavedLogin>(),
    clearGettyCredentials: request<() => { ok: true }>(),
    getAdobeBrowserSessionStatus: request<() => BrowserSessionStatus>(),
    checkAdobeBrowserSession: request<() => BrowserSessionStatus>(),
    loginAdobeBrowser: request<() => ConnectionTest>(),
    clearAdobeBrowserSession: request<() => { ok: true }>(),
    getAmazingAerialBrowserSessionStatus: request<() => BrowserSessionStatus>(),
    checkAmazingAerialBrowserSession: request<() => BrowserSessionStatus>(),
    loginAmazingAerialBrowser: request<() => ConnectionTest>(),
    clearAmazingAerialBrowserSession: request<() => { ok: true }>(),
    onAgencyConnectionStatus: subscription<(status: { agency: string; result: ConnectionCheck }) => void>(),
  },
  keywords: {
    /** By normalized keyword; those without statistics are absent. */
    getKeywordAnalytics: request<(terms: string[]) => Record<string, KeywordAnalyticsRow>>(),
    getKeywordCompletions: request<(prefix: string, limit: number) => string[]>(),
    getKeywordSuggestions: request<(text: string, excluded: string[], limit: number) => KeywordSuggestion[]>(),
    getGettyKeywordLibraryStatus: request<() => GettyLibraryStatus>(),
    getGettyKeywordCompletions: request<(prefix: string, limit: number) => string[]>(),
    validateGettyKeywords: request<(metadata: AssetMetadata) => GettyValidation>(),
    getKeywordEmbeddingCacheStatus: request<() => EmbeddingCacheStatus>(),
    rebuildKeywordEmbeddingCache: request<() => EmbeddingCacheStatus>(),
    onKeywordEmbeddingCacheProgress: subscription<(status: EmbeddingCacheStatus) => void>(),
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
    /** Those under way that other windows have asked for. */
    getGenerationsElsewhere: request<() => GenerationStatusEvent[]>(),
    onGenerationElsewhere: subscription<(status: GenerationElsewhere) => void>(),
  },
  exports: {
    exportPreviousUploadCSVs: request<(files: CsvFile[]) => CsvSaveResult<'agencyCount'>>(),
    exportMetadataCSVs: request<(files: CsvFile[]) => CsvSaveResult<'fileCount'>>(),
  },
  insights: {
    findInsightsDatabase: request<() => string | null>(),
    testInsightsDatabase: request<(databasePath: string) => InsightsDatabaseTest>(),
    matchInsightsFolderAssets: request<(assets: InsightsLocalAsset[]) => InsightsMatchResult>(),
    reconcileInsightsFolder: request<(directory: string, assetPaths: string[]) => InsightsFolderCheckResult>(),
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
