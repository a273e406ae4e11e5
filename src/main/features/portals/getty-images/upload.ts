import { statSync } from 'node:fs';
import { basename } from 'node:path';
import type { PortalPage, PortalProfile } from '../../../../desktop/types.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import { createBatches, takeSameKind } from '../batches.ts';
import { createEnding, type Ending, onAbort } from '../ending.ts';
import { loadPage } from '../load-page.ts';
import { type GettyUploadItem, PortalError, type PortalUploaders } from '../types.ts';
import type { BatchCache } from './batch-cache.ts';
import { type BatchItem, findBatchItems } from './batch-items.ts';
import { localDate } from './batch-names.ts';
import { batchesUrl, batchUrl, getOrCreateBatch, MAX_BATCH_ITEMS } from './choose-batch.ts';
import { deliver, type GettyEntry, PageLeft, untilReceived } from './deliver.ts';
import { knownFiles, sortEarlierFiles } from './earlier-files.ts';
import type { GettyHosts } from './hosts.ts';
import { waitFor } from './page-operations.ts';
import { exists, marked } from './page-scripts.ts';
import { mediaPathsForItem, submissionType } from './submission-types.ts';
import { createUploadWindow } from './upload-window.ts';

const IMAGE_TRANSFER_LIMIT = 10;
const VIDEO_TRANSFER_LIMIT = 5;
const SENDING_LIMIT_MS = 2 * 3600_000;
/** For a file that the portal has not shown whole yet, and that is not being sent any more. */
const LOOK_AGAIN_MS = 30_000;

const failures = {
  paused: ui('Getty browser upload paused.'),
  closed: ui('Getty Images browser window was closed.'),
};

interface Dependencies {
  profile: PortalProfile;
  hosts: GettyHosts;
  cache: BatchCache;
  /** The upload window has gone: the connection is confirmed again by the next upload. */
  onWindowClosed(): void;
}

/** Tells a file from its later contents; empty when it is gone. */
function versionOf(path: string): string {
  const found = statSync(path, { throwIfNoEntry: false });
  return found ? `${found.size} ${found.mtimeMs}` : '';
}

interface OpenBatch {
  batchId: string;
  items: BatchItem[];
}

/** Uploads into dated batches of the contributor portal, with the metadata in a CSV file. */
export function createGettyUploader({
  profile,
  hosts,
  cache,
  onWindowClosed,
}: Dependencies): Pick<PortalUploaders, 'uploadGettyInBrowser' | 'closeGettyBrowserIfIdle'> {
  const window = createUploadWindow(profile, hosts, onWindowClosed);
  /** What the page was given by the last run. Leaving the page would cut it off. */
  let sending: { url: string; files: { path: string; version: string }[] } | null = null;
  /** Files that a lost page has cut off once already: what cuts them off again is for the user to see. */
  const cutOffOnce = new WeakSet<GettyEntry>();

  const run = async (entries: GettyEntry[]) => {
    const [first] = entries;
    if (!first) return;
    const page = await window.open();
    const ending = createEnding();
    const stopListening = [
      page.window.on('closed', () => ending.end(new PortalError(failures.closed))),
      ...entries.map(({ item }) => onAbort(item.signal, () => ending.end(new PortalError(failures.paused, 'paused')))),
    ];
    try {
      await finishSending(page, ending);
      const rest = await resume(page, ending, entries);
      if (rest.length > 0) await sendNew(page, ending, rest);
    } catch (error) {
      if (error instanceof PageLeft) {
        const again = entries.filter((entry) => !entry.isSettled() && !cutOffOnce.has(entry));
        for (const entry of again) cutOffOnce.add(entry);
        batches.putAside(again, 0);
      }
      throw error;
    } finally {
      for (const stop of stopListening) stop();
    }
  };

  const finishSending = async (page: PortalPage, ending: Ending) => {
    if (sending && page.window.url() === sending.url) {
      // A copy made for the upload may be gone by now; then the page cannot go on.
      const names = sending.files
        .filter(({ path, version }) => versionOf(path) === version)
        .map(({ path }) => basename(path));
      await untilReceived(page, ending, { names, batchNames: names, limitMs: SENDING_LIMIT_MS }).catch((error) => {
        if (!(error instanceof PageLeft)) throw error;
      });
    }
    sending = null;
  };
  const openList = async (page: PortalPage, { item }: GettyEntry) => {
    const list = batchesUrl(hosts.portal);
    if (page.window.url().replace(/[?#].*$/, '') !== list) await loadPage(page, list);
    await window.ensureSignedIn(page, item.credentials);
  };
  /** Tells the user whether the portal lets the program in. */
  const connect = async <T>({ item }: GettyEntry, work: () => Promise<T>): Promise<T> => {
    const isNew = !window.isConnected();
    if (isNew) item.onConnectionStatus('checking');
    try {
      const result = await work();
      window.setConnected(true);
      if (isNew) item.onConnectionStatus('connected');
      return result;
    } catch (error) {
      const isRefused = error instanceof PortalError && error.failureCode === 'credentials';
      if (isNew || isRefused) item.onConnectionStatus('check-failed', errorText(error));
      if (isRefused) window.setConnected(false);
      throw error;
    }
  };

  const deliverTo = async (page: PortalPage, ending: Ending, batch: OpenBatch, entries: GettyEntry[]) => {
    const onAttached = (paths: string[]) => {
      sending = { url: page.window.url(), files: paths.map((path) => ({ path, version: versionOf(path) })) };
      // A page that was loaded anew sends nothing any more.
      const stopListening = page.window.on('loaded', () => {
        sending = null;
        stopListening();
      });
    };
    const stopWatching = page.window.on('loaded', () => ending.end(new PageLeft()));
    await deliver({ page, ending, cache, ...batch, entries, onAttached })
      .catch((error) => {
        if (error instanceof PageLeft) ending.end(error);
        throw error;
      })
      .finally(stopWatching);
    sending = null;
  };

  /** Finishes what earlier runs have begun, in whichever batch it lies, and answers the others. */
  const resume = async (page: PortalPage, ending: Ending, entries: GettyEntry[]): Promise<GettyEntry[]> => {
    const batchOf = (entry: GettyEntry) => knownFiles(cache, entry.item)[0]?.batchId;
    const begun = entries.filter(batchOf);
    const lost = new Set<GettyEntry>();
    for (const batchId of new Set(begun.map(batchOf))) {
      const here = begun.filter((entry) => batchOf(entry) === batchId);
      for (const entry of await finish(page, ending, batchId ?? '', here)) lost.add(entry);
    }
    return entries.filter((entry) => lost.has(entry) || !begun.includes(entry));
  };
  /** Answers those that must go out again: the batch does not have them after all, or not whole. */
  const finish = async (page: PortalPage, ending: Ending, batchId: string, begun: GettyEntry[]) => {
    const [first] = begun;
    if (!first) return [];
    await connect(first, () => openList(page, first));
    const items = (await ending.step(() => findBatchItems(page, batchId))) ?? [];
    const isThere = (entry: GettyEntry) =>
      knownFiles(cache, entry.item).some(({ name }) => items.some(({ filename }) => filename === name));
    const [there, lost] = [begun.filter(isThere), begun.filter((entry) => !isThere(entry))];
    for (const file of lost.flatMap(({ item }) => knownFiles(cache, item))) cache.forgetFile(file);
    if (there.length === 0) return lost;
    // The others are not to suffer for a failure here.
    const failThese = (entries: GettyEntry[]) => (error: unknown) => {
      ending.check();
      for (const entry of entries) entry.fail(error);
      return null;
    };
    const sorted = await openBatch(page, ending, batchId)
      .then(() => sortEarlierFiles({ page, ending, cache, items, entries: there }))
      .catch(failThese(there));
    if (!sorted) return lost;
    const { whole, inWork, cutOff } = sorted;
    batches.putAside(inWork, LOOK_AGAIN_MS);
    if (whole.length > 0) await deliverTo(page, ending, { batchId, items }, whole).catch(failThese(whole));
    return [...lost, ...cutOff];
  };

  const openBatch = async (page: PortalPage, ending: Ending, id: string) => {
    await ending.step(() => loadPage(page, batchUrl(hosts.portal, id)));
    await waitFor(page, exists(marked('batch-detail-content')), {
      timeoutMs: 30_000,
      message: ui('Getty Images could not select the submission batch.'),
      ending,
    });
  };

  const sendNew = async (page: PortalPage, ending: Ending, entries: GettyEntry[]) => {
    const [first] = entries;
    if (!first) return;
    const batch = await connect(first, () =>
      getOrCreateBatch({
        page,
        type: submissionType(first.item),
        date: localDate(),
        requiredSlots: weightOf(first),
        freeNames: entries.flatMap(cutOffNames),
        cache,
        portal: hosts.portal,
        openList: () => openList(page, first),
      }),
    );
    let room = MAX_BATCH_ITEMS - batch.count;
    const accepted = entries.filter((entry) => {
      const fits = weightOf(entry) <= room;
      if (fits) room -= weightOf(entry);
      return fits;
    });
    batches.putBack(entries.filter((entry) => !accepted.includes(entry)));
    if (accepted.length === 0) return;
    const { id, count, cacheKey, items } = batch;
    cache.recordBatch(cacheKey, { id, count });
    ending.check();
    await deliverTo(page, ending, { batchId: id, items }, accepted);
    cache.recordBatch(cacheKey, { id, count: MAX_BATCH_ITEMS - room });
  };
  const cutOffNames = ({ item }: GettyEntry) =>
    mediaPathsForItem(item)
      .map((path) => basename(path))
      .filter((name) => cache.wasCutOff(name, item.fingerprint));
  const weightOf = ({ item }: GettyEntry) => mediaPathsForItem(item).length;

  const batches = createBatches<GettyUploadItem, { bytesSent: number; batchId: string }>({
    collectMs: 700,
    pauseMs: 0,
    paused: failures.paused,
    take: (waiting) =>
      takeSameKind(waiting, submissionType, (type) =>
        type === 'istock_creative_video' ? VIDEO_TRANSFER_LIMIT : IMAGE_TRANSFER_LIMIT,
      ),
    run,
  });
  return {
    uploadGettyInBrowser: batches.add,
    closeGettyBrowserIfIdle: (hasQueuedJobs) => {
      if (!hasQueuedJobs && batches.isIdle()) window.close();
    },
  };
}
