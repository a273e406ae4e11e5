import type { WorkspaceGroup } from './caller.ts';

/**
 * Requests whose part of the program is not built yet, with the answers that the page knows for
 * "there is nothing". The list shrinks to nothing as the work goes on.
 */
const notBuilt = (): never => {
  throw new Error('This is not available yet.');
};
const noConnection = () => ({ ok: false, message: 'This is not available yet.' });
const noCredentials = () => ({ available: false, saved: false });
const nothing = () => null;
const none = () => [];

export const uploads: Omit<WorkspaceGroup<'uploads'>, 'getRecentFailedUploadDiagnostics'> = {
  getUploadQueueItems: none,
  getUploadJobs: none,
  preflightUploadItem: () => ({ ok: false, fileReadable: false, reason: 'This is not available yet.' }),
  getUploadsPaused: () => false,
  setUploadsPaused: () => false,
  retryUploadJob: notBuilt,
  getUnconnectedAgencies: (_caller, { agencies }) => agencies,
  scheduleUploadJobs: notBuilt,
  runPlannedUploadsNow: none,
  reschedulePlannedUploadBatch: notBuilt,
  removeUploadQueueItem: notBuilt,
};

export const agencies: WorkspaceGroup<'agencies'> = {
  checkSavedAgencyConnection: noConnection,
  getAgencyConnectionResults: () => ({}),
  getCustomAgencies: none,
  testCustomAgency: noConnection,
  saveCustomAgency: noConnection,
  removeCustomAgencyCredentials: noConnection,
  getShutterstockCredentialsStatus: noCredentials,
  testShutterstockCredentials: noConnection,
  saveShutterstockCredentials: noConnection,
  clearShutterstockCredentials: noConnection,
  getAdobeCredentialsStatus: noCredentials,
  testAdobeCredentials: noConnection,
  saveAdobeCredentials: noConnection,
  clearAdobeCredentials: noConnection,
  getAdobeBrowserSessionStatus: noCredentials,
  checkAdobeBrowserSession: noConnection,
  loginAdobeBrowser: noConnection,
  clearAdobeBrowserSession: noConnection,
  getAmazingAerialBrowserSessionStatus: noCredentials,
  checkAmazingAerialBrowserSession: noConnection,
  loginAmazingAerialBrowser: noConnection,
  clearAmazingAerialBrowserSession: noConnection,
  getPond5CredentialsStatus: noCredentials,
  testPond5Credentials: noConnection,
  savePond5Credentials: noConnection,
  clearPond5Credentials: noConnection,
  getGettyCredentialsStatus: noCredentials,
  testGettyCredentials: noConnection,
  saveGettyCredentials: noConnection,
  clearGettyCredentials: noConnection,
};

export const keywords: WorkspaceGroup<'keywords'> = {
  getKeywordAnalytics: () => ({}),
  getKeywordCompletions: none,
  getKeywordSuggestions: notBuilt,
  getGettyKeywordLibraryStatus: () => ({ available: false }),
  getGettyKeywordCompletions: none,
  validateGettyKeywords: notBuilt,
  getKeywordEmbeddingCacheStatus: () => ({ phase: 'unavailable' }),
  rebuildKeywordEmbeddingCache: () => ({ phase: 'unavailable' }),
};

export const exports: WorkspaceGroup<'exports'> = {
  exportPreviousUploadCSVs: () => ({ ok: false, error: 'This is not available yet.' }),
  exportMetadataCSVs: () => ({ ok: false, error: 'This is not available yet.' }),
};

export const insights: WorkspaceGroup<'insights'> = {
  findInsightsDatabase: nothing,
  testInsightsDatabase: () => ({ ok: false }),
  matchInsightsFolderAssets: () => ({ ok: false }),
  reconcileInsightsFolder: () => ({ ok: false }),
};
