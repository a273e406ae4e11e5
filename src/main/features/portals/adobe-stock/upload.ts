import type { PortalPage, PortalProfile, PortalStrip } from '../../../../desktop/types.ts';
import { errorText } from '../../../../shared/values.ts';
import { isOnDomain } from '../addresses.ts';
import { createBatches, type Entry, takeSameKind } from '../batches.ts';
import { createEnding, onAbort } from '../ending.ts';
import { leavePage, loadFailureCode, loadPage, within } from '../load-page.ts';
import { type BrowserUploadItem, PortalError, type PortalUploaders } from '../types.ts';
import { attachFile } from './attach-file.ts';
import { type PageReading, readPage, watchUpload } from './page-reading.ts';
import { type AdobeHosts, isAuthenticatedPage } from './session.ts';
import { failures, lines } from './texts.ts';

const IMAGE_BATCH_LIMIT = 10;
const VIDEO_BATCH_LIMIT = 5;
const READING_MS = 2000;
const UPLOAD_TIMEOUT_MS = 2 * 3600_000;
const WAITING_NOTE_MS = 30_000;

type AdobeEntry = Entry<BrowserUploadItem, { bytesSent: number }>;

interface UploadWindow {
  page: PortalPage;
  strip: PortalStrip;
}

/**
 * Uploads through the contributor portal's page, in a hidden window that stays from batch to batch. The page tells how
 * many files have arrived, not which: so it gets one at a time.
 */
export function createAdobeUploader(
  profile: PortalProfile,
  hosts: AdobeHosts,
  getLanguage: () => string,
): Pick<PortalUploaders, 'uploadAdobeInBrowser' | 'closeAdobeBrowserIfIdle'> {
  let open: UploadWindow | null = null;

  const openWindow = async (): Promise<UploadWindow> => {
    if (open && !open.page.window.isDestroyed()) return open;
    const page = await profile.createPage({ width: 1200, height: 850 });
    page.window.setNavigationRules({
      mayNavigate: () => true,
      mayOpen: (url) => isOnDomain(url, hosts.domain),
      onOpenRequest: () => {},
    });
    const strip = page.openStrip();
    const tell = (text: string) => strip.tell(JSON.stringify({ text, language: getLanguage() }));
    open = { page, strip: { ...strip, tell } };
    return open;
  };
  const batches = createBatches<BrowserUploadItem, { bytesSent: number }>({
    collectMs: 900,
    pauseMs: 1200,
    paused: failures.paused,
    take: (waiting) => takeSameKind(waiting, isVideo, (video) => (video ? VIDEO_BATCH_LIMIT : IMAGE_BATCH_LIMIT)),
    run: async (entries) => runBatch(await openWindow(), entries, hosts),
  });
  return {
    uploadAdobeInBrowser: batches.add,
    closeAdobeBrowserIfIdle: (hasQueuedJobs) => {
      if (hasQueuedJobs || !batches.isIdle()) return;
      open?.page.window.destroy();
      open = null;
    },
  };
}

const isVideo = ({ mediaKind, filePath, filename }: BrowserUploadItem): boolean =>
  mediaKind === 'video' || /\.(mov|mp4|mpe?g|avi)$/i.test(filePath || filename);

async function runBatch({ page, strip }: UploadWindow, entries: AdobeEntry[], hosts: AdobeHosts): Promise<void> {
  const { window } = page;
  const ending = createEnding();
  const startedAt = Date.now();
  const all = entries.length;
  let confirmed = 0;
  /** The file that the page has. */
  let current: { entry: AdobeEntry; watch: ReturnType<typeof watchUpload> } | null = null;
  /** How many the page shows once every confirmed file has its own there. Some appear late. */
  let tiles = 0;
  let isFinishing = false;
  let limit: NodeJS.Timeout | undefined;

  const restartLimit = () => {
    clearTimeout(limit);
    limit = setTimeout(() => ending.end(new PortalError(failures.tooLate, 'transfer')), UPLOAD_TIMEOUT_MS);
  };
  const cancel = () => {
    isFinishing = current?.watch.seemsDone() ?? false;
    if (isFinishing) strip.tell(lines.finishing);
    else ending.end(new PortalError(failures.canceled, 'browser-user-action'));
  };
  const read = async (): Promise<PageReading | null> => {
    if (!isAuthenticatedPage(window.url(), hosts)) throw new PortalError(failures.expired, 'credentials');
    // The page may be loading.
    return readPage(page).catch(() => null);
  };

  const open = async () => {
    strip.tell(lines.preparing(all));
    ending.check();
    strip.tell(lines.opening);
    const url = `https://${hosts.portal}/uploads?upload=1`;
    await ending
      .step(() => loadPage(page, url))
      .catch((error) => {
        throw ending.cause() ?? new PortalError(failures.notLoaded(errorText(error)), loadFailureCode(error));
      });
    // The user can sign in right there.
    if (!isAuthenticatedPage(window.url(), hosts)) throw new PortalError(failures.otherPage, 'browser-user-action');
    tiles = Math.max(tiles, await countEarlierTiles());
  };
  /** Earlier files appear in the list only after a while. */
  const countEarlierTiles = async (): Promise<number> => {
    let last: number | undefined;
    while (true) {
      const count = (await ending.step(read))?.tiles;
      if (count !== undefined && count === last) return count;
      last = count;
      await ending.pause(READING_MS);
    }
  };
  /** Answers whether the page can take the next file as it is. */
  const send = async (entry: AdobeEntry): Promise<boolean> => {
    const earlierConfirmed = confirmed;
    current = { entry, watch: watchUpload(tiles) };
    await attachFile(page, entry.item.filePath, hosts.stockDomain, ending);
    strip.tell(lines.attached);
    while (!entry.isSettled()) {
      await ending.pause(READING_MS);
      const reading = await ending.step(read);
      if (reading) judge(reading);
    }
    return confirmed > earlierConfirmed;
  };
  const judge = (reading: PageReading) => {
    const state = current?.watch.read(reading, Date.now());
    if (state === 'confirmed') confirm();
    else if (state === 'lost') throw new PortalError(failures.tooLate, 'transfer');
    else if (typeof state === 'object') refuse(state.problem);
    else if (state === 'busy') strip.tell(lines.uploading(entries.filter((entry) => !entry.isSettled()).length));
    else if (!isFinishing && Date.now() - startedAt > WAITING_NOTE_MS) strip.tell(lines.waiting(confirmed, all));
  };
  const confirm = () => {
    current?.entry.succeed({ bytesSent: current.entry.item.size });
    current = null;
    tiles++;
    strip.tell(lines.confirmed(++confirmed, all));
    restartLimit();
  };
  /** The other files are not to suffer for it. */
  const refuse = (problem: string) => {
    current?.entry.fail(new PortalError(failures.problem(problem), 'transfer'));
    current = null;
    restartLimit();
  };
  /** The page would go on sending, and the next attempt would send the same file again. */
  const stopPage = async () => {
    const reading = await within(3000, read()).catch(() => null);
    if (reading && current?.watch.read(reading, Date.now()) === 'confirmed') confirm();
    await leavePage(page);
  };

  restartLimit();
  const stopListening = [
    window.on('closed', () => ending.end(new PortalError(failures.closed, 'browser-user-action'))),
    window.on('loaded', () => current?.watch.reloaded(Date.now())),
    page.on('Inspector.targetCrashed', () => current?.watch.reloaded(Date.now())),
    strip.on((action) => {
      if (action === 'cancel') cancel();
    }),
    ...entries.map(({ item }) => onAbort(item.signal, () => ending.end(new PortalError(failures.paused, 'paused')))),
  ];
  try {
    let isReady = false;
    for (const entry of entries) {
      if (isFinishing) throw new PortalError(failures.canceled, 'browser-user-action');
      if (!isReady) await open();
      isReady = await send(entry);
    }
    strip.tell(isFinishing ? lines.finishedAfterCancel : lines.finished(confirmed));
  } catch (error) {
    const cause = ending.cause() ?? toPortalError(error);
    const isUsers = cause.failureCode === 'browser-user-action';
    strip.tell(cause.message);
    if (current && !window.isDestroyed() && (ending.cause() || cause.failureCode === 'transfer')) await stopPage();
    if (isUsers && !window.isDestroyed()) window.show();
    throw cause;
  } finally {
    clearTimeout(limit);
    for (const stop of stopListening) stop();
  }
}

/** What has no code of its own can only be solved by the user, in the window. */
const toPortalError = (error: unknown): PortalError =>
  error instanceof PortalError && error.failureCode ? error : new PortalError(errorText(error), 'browser-user-action');
