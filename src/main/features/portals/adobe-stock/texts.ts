import { ui } from '../../../../shared/ui.ts';

/** What the strip above the portal's page says, in the order of a batch. */
export const lines = {
  preparing: (count: number) =>
    count === 1 ? ui`Preparing ${count} queued asset…` : ui`Preparing ${count} queued assets…`,
  opening: ui('Opening Adobe Stock and preparing the queued batch…'),
  attached: ui('Attached 1 file. Waiting for Adobe to confirm each upload…'),
  uploading: (count: number) =>
    count === 1 ? ui`Adobe is uploading ${count} remaining asset…` : ui`Adobe is uploading ${count} remaining assets…`,
  waiting: (done: number, all: number) => ui`Waiting for Adobe to confirm uploads (${done} of ${all} confirmed)…`,
  confirmed: (done: number, all: number) => ui`Adobe confirmed ${done} of ${all} uploads.`,
  finishing: ui('Adobe is no longer showing an active upload. Confirming the completed file before closing…'),
  finishedAfterCancel: ui('Adobe confirmed the upload.'),
  finished: (count: number) =>
    count === 1 ? ui`Adobe finished uploading ${count} asset.` : ui`Adobe finished uploading ${count} assets.`,
};

export const failures = {
  paused: ui('Adobe browser upload paused.'),
  closed: ui('Adobe browser upload window closed before Adobe confirmed completion.'),
  canceled: ui('Adobe browser upload was canceled before completion.'),
  tooLate: ui('Timed out waiting for Adobe to confirm the queued uploads.'),
  expired: ui('Adobe browser session expired. Sign in again in Agency settings.'),
  notLoaded: (reason: string) => ui`Could not open Adobe Contributor Portal: ${reason}`,
  problem: (text: string) => ui`Adobe reported an upload problem: ${text}`,
  otherPage: ui('Open the Adobe Stock Contributor upload page before attaching queued files.'),
  noBrowse: ui('Could not find Adobe’s visible Browse control.'),
  noChooser: ui('Adobe’s upload picker did not open.'),
  noInput: ui('Adobe opened a file picker without a file input.'),
};
