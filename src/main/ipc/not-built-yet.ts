import type { WorkspaceGroup } from './caller.ts';

/**
 * Requests whose part of the program is not built yet, with the answers that the page knows for
 * "there is nothing". The list shrinks to nothing as the work goes on.
 */
const notBuilt = (): never => {
  throw new Error('This is not available yet.');
};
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
