/*
 * Sends files in batches through one window that is kept from batch to batch. Entries are
 * gathered, planBatch picks the next ones by folder, and runBatch loads the upload page, notes
 * what its list already shows, attaches the files and then reads the list every two seconds until
 * each entry has an outcome. A pause, a closed window and the time limit all go through one
 * `ending`, whose first cause makes the current step fail. Files settled before a failure keep
 * their outcome.
 */
import { basename } from 'node:path';
import type { PortalPage, PortalProfile } from '../../../../desktop/types.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import { isOnHost } from '../addresses.ts';
import { createBatches, type Entry } from '../batches.ts';
import { createEnding, onAbort } from '../ending.ts';
import { leavePage, loadFailureCode, loadPage, within } from '../load-page.ts';
import { setFileInput } from '../page-input.ts';
import { type AmazingAerialUploadItem, PortalError, type PortalUploaders } from '../types.ts';
import { planBatch } from './plan-batch.ts';
import { readUploadStatuses, type UploadRowStatus } from './read-statuses.ts';
import { type AmazingAerialHosts, isSignInPage, uploadUrl } from './session.ts';

const INPUT_WAIT_MS = 25_000;
const INPUT_EVERY_MS = 400;
const READING_MS = 2000;
const MISSING_ROW_MS = 2 * 60_000;
const UPLOAD_TIMEOUT_MS = 2 * 3600_000;

const failures = {
  paused: ui('AmazingAerials browser upload paused.'),
  expired: ui('AmazingAerials session expired. Sign in again in Agency settings.'),
  noInput: ui('The AmazingAerials upload page did not show its file picker.'),
  inputGone: ui('The AmazingAerials upload page has no file input.'),
  notOpened: (reason: string) => ui`Could not open the AmazingAerials upload page: ${reason}`,
  refused: (name: string, detail: string) => ui`AmazingAerials did not accept ${name}: ${detail}`,
  notShown: (name: string) => ui`AmazingAerials did not show ${name} after attaching it.`,
  tooLate: ui('Timed out waiting for AmazingAerials to confirm the uploads.'),
  closed: ui('The AmazingAerials upload window was closed before the upload was confirmed.'),
};

type AerialEntry = Entry<AmazingAerialUploadItem, { bytesSent: number }>;

/** Uploads through the site's own page, which tells of each file whether it has arrived. */
export function createAmazingAerialUploader(
  profile: PortalProfile,
  hosts: AmazingAerialHosts,
): Pick<PortalUploaders, 'uploadAmazingAerialInBrowser' | 'closeAmazingAerialBrowserIfIdle'> {
  let open: PortalPage | null = null;

  // A window that was closed since the last batch is replaced by a new one here.
  const openPage = async () => {
    if (!open || open.window.isDestroyed()) open = await profile.createPage({ width: 1200, height: 850 });
    return open;
  };
  const batches = createBatches<AmazingAerialUploadItem, { bytesSent: number }>({
    collectMs: 900,
    pauseMs: 1200,
    paused: failures.paused,
    // planBatch looks only at the paths, so each entry travels along with its item's fields. The
    // same entry objects must come back, as the batches find them by identity.
    take: (waiting) => planBatch(waiting.map((entry) => ({ ...entry.item, entry }))).map(({ entry }) => entry),
    run: async (entries) => runBatch(await openPage(), entries, hosts),
  });
  return {
    uploadAmazingAerialInBrowser: batches.add,
    // Between two batches, and while files are waiting, `isIdle` is false too, so the window is
    // not taken from a batch about to start.
    closeAmazingAerialBrowserIfIdle: (hasQueuedJobs) => {
      if (hasQueuedJobs || !batches.isIdle()) return;
      open?.window.destroy();
      open = null;
    },
  };
}

async function runBatch(page: PortalPage, entries: AerialEntry[], hosts: AmazingAerialHosts): Promise<void> {
  const { window } = page;
  const ending = createEnding();
  const names = entries.map(({ item }) => basename(item.filePath));
  let earlierText = '';
  let isAttached = false;
  let missingSince = 0;
  let limit: NodeJS.Timeout | undefined;

  // Called again after each outcome, so the two hours run from the last settled file and not from
  // the start of the batch.
  const restartLimit = () => {
    clearTimeout(limit);
    limit = setTimeout(() => ending.end(new PortalError(failures.tooLate, 'transfer')), UPLOAD_TIMEOUT_MS);
  };
  const checkSession = () => {
    if (isSignInPage(window.url(), hosts)) throw new PortalError(failures.expired, 'credentials');
  };
  const waitForInput = async () => {
    const end = Date.now() + INPUT_WAIT_MS;
    while (Date.now() < end) {
      checkSession();
      // A page that is still loading may fail the script, which counts as no input yet.
      const hasInput = () => page.evaluate('!!document.querySelector("input[type=file]")').catch(() => false);
      if (await ending.step(hasInput)) return;
      await ending.pause(INPUT_EVERY_MS);
    }
    throw new PortalError(failures.noInput, 'browser-user-action');
  };
  /** Earlier uploads may appear in the list only after a while. */
  const readEarlierText = async (): Promise<string> => {
    const end = Date.now() + INPUT_WAIT_MS;
    let last: string | undefined;
    while (true) {
      checkSession();
      const text = await ending.step(() => readText(page));
      // Two equal readings in a row, two seconds apart, mean that the list has come to rest. After
      // 25 seconds the latest reading is taken as it is.
      if (text === last || Date.now() >= end) return text;
      last = text;
      await ending.pause(READING_MS);
    }
  };
  const attach = async () => {
    await ending.step(() => loadPage(page, uploadUrl(hosts)));
    await waitForInput();
    earlierText = await readEarlierText();
    const files = entries.map(({ item }) => item.filePath);
    // Set before the files are handed over: if that step is interrupted, the page may already have
    // them and has to be left.
    isAttached = true;
    await setFileInput(page, ending, { selector: 'input[type=file]', files, noInput: failures.inputGone });
  };
  const readRows = async (): Promise<UploadRowStatus[] | null> => {
    checkSession();
    // Null means that nothing can be said now. Calling the files missing instead would start the
    // clock for lost rows.
    if (!isOnHost(window.url(), hosts.site)) return null;
    // The page may be loading.
    const text = await readText(page).catch(() => null);
    return text === null ? null : readUploadStatuses(text, names, earlierText);
  };
  const settle = (rows: UploadRowStatus[]) => {
    const isOpen = (_row: unknown, index: number) => !entries[index]?.isSettled();
    const isMissing = rows.filter(isOpen).some(({ state }) => state === 'missing');
    // Keeps the moment when a row was first missed, and 0 while no open file lacks one. A row
    // missed at second 10 is lost once more than 120 seconds have passed, but one reading with all
    // rows there starts the count afresh.
    missingSince = isMissing ? missingSince || Date.now() : 0;
    const isLost = isMissing && Date.now() - missingSince > MISSING_ROW_MS;
    for (const [index, entry] of entries.entries()) {
      // Rows come in the order of `names`, which is that of the entries, so the index pairs them,
      // even with two files of one name.
      const { state, filename, detail } = rows[index] ?? { state: 'missing', filename: '', detail: '' };
      if (entry.isSettled() || state === 'busy' || (state === 'missing' && !isLost)) continue;
      // The page's list gives only a state here, so the whole size of the file is reported as
      // sent.
      if (state === 'uploaded') entry.succeed({ bytesSent: entry.item.size });
      else if (state === 'failed') entry.fail(new PortalError(failures.refused(filename, detail), 'eligibility'));
      else entry.fail(new PortalError(failures.notShown(filename), 'transfer'));
      restartLimit();
    }
  };
  /** The page would go on sending, and the next attempt would send the same files again. */
  const stopPage = async () => {
    // Reads without `ending.step`, which would only throw the cause again. This last look lets
    // files that have already arrived succeed, so that they are not sent a second time.
    const rows = await within(3000, readRows()).catch(() => null);
    if (rows) settle(rows);
    await leavePage(page);
  };

  restartLimit();
  // A signal that is already aborted ends the batch right here, and then `attach` fails at its
  // first step, before any page is loaded.
  const stopListening = [
    window.on('closed', () => ending.end(new PortalError(failures.closed, 'browser-user-action'))),
    ...entries.map(({ item }) => onAbort(item.signal, () => ending.end(new PortalError(failures.paused, 'paused')))),
  ];
  try {
    await attach();
    while (entries.some((entry) => !entry.isSettled())) {
      await ending.pause(READING_MS);
      const rows = await ending.step(readRows);
      if (rows) settle(rows);
    }
  } catch (error) {
    // The cause of the ending goes first: closing the window, for example, can also make a running
    // script fail, and that error would hide the reason.
    const cause = ending.cause() ?? toPortalError(error);
    const isOver = ending.cause() || cause.failureCode === 'credentials';
    if (isAttached && isOver && !window.isDestroyed()) await stopPage();
    // The user has something to do in the window, such as when no file input appeared. A closed
    // window has the same code but can't be shown.
    if (cause.failureCode === 'browser-user-action' && !window.isDestroyed()) window.show();
    // The batches fail each entry that has no outcome yet with this cause.
    throw cause;
  } finally {
    // The window outlives the batch, so listeners left on it would pile up with each one.
    clearTimeout(limit);
    for (const stop of stopListening) stop();
  }
}

/**
 * `innerText` gives the visible text with its line breaks, which the reading of rows depends on.
 */
const readText = (page: PortalPage) =>
  page.evaluate<string>('(document.querySelector("main") ?? document.body).innerText');

/**
 * An error that already has a failure code passes unchanged; others are reported as a page that
 * could not be opened.
 */
const toPortalError = (error: unknown): PortalError =>
  error instanceof PortalError && error.failureCode
    ? error
    : new PortalError(failures.notOpened(errorText(error)), loadFailureCode(error));
