import type { WorkspaceGroup } from './caller.ts';

/**
 * Requests whose part of the program is not built yet, with the answers that the page knows for
 * "there is nothing". The list shrinks to nothing as the work goes on.
 */
const notBuilt = (): never => {
  throw new Error('This is not available yet.');
};
const noConnection = () => ({ ok: false as const, error: 'This is not available yet.' });
const noCredentials = () => ({ configured: false, secureStorageAvailable: true });
const noSession = () => ({ configured: false });
const none = () => [];

export const uploads: Omit<WorkspaceGroup<'uploads'>, 'getRecentFailedUploadDiagnostics'> = {
  getUploadQueueItems: none,
  getUploadJobs: none,
  countUploadJobs: () => 0,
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
  getAgencyServers: () => ({}),
  checkSavedAgencyConnection: () => ({ state: 'unsupported' }),
  getAgencyConnectionResults: () => ({}),
  getCustomAgencies: none,
  testCustomAgency: noConnection,
  saveCustomAgency: notBuilt,
  removeCustomAgencyCredentials: notBuilt,
  getShutterstockCredentialsStatus: noCredentials,
  testShutterstockCredentials: noConnection,
  saveShutterstockCredentials: notBuilt,
  clearShutterstockCredentials: notBuilt,
  getAdobeCredentialsStatus: noCredentials,
  testAdobeCredentials: noConnection,
  saveAdobeCredentials: notBuilt,
  clearAdobeCredentials: notBuilt,
  getPond5CredentialsStatus: noCredentials,
  testPond5Credentials: noConnection,
  savePond5Credentials: notBuilt,
  clearPond5Credentials: notBuilt,
  getGettyCredentialsStatus: noCredentials,
  testGettyCredentials: noConnection,
  saveGettyCredentials: notBuilt,
  clearGettyCredentials: notBuilt,
  getAdobeBrowserSessionStatus: noSession,
  checkAdobeBrowserSession: noSession,
  loginAdobeBrowser: noConnection,
  clearAdobeBrowserSession: notBuilt,
  getAmazingAerialBrowserSessionStatus: noSession,
  checkAmazingAerialBrowserSession: noSession,
  loginAmazingAerialBrowser: noConnection,
  clearAmazingAerialBrowserSession: notBuilt,
};
