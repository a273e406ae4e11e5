/*
 * Takes groups of items of one submission type through the single portal window. A run first lets
 * the page finish what it is still sending, then looks after files that earlier runs left in a
 * batch, and only then sends the rest into a batch with room. The cache carries what is known of
 * each file from run to run, and entries that cannot be answered yet are set aside for a later
 * one. A closed window, a pause or a page that loads anew all end a run through its shared ending.
 */
import { basename } from 'node:path';
import type { PortalPage, PortalProfile } from '../../../../desktop/types.ts';
import { ui } from '../../../../shared/ui.ts';
import { createBatches, takeSameKind } from '../batches.ts';
import { createEnding, onAbort } from '../ending.ts';
import { loadPage } from '../load-page.ts';
import { type GettyUploadItem, PortalError, type PortalUploaders } from '../types.ts';
import type { BatchCache } from './batch-cache.ts';
import { type BatchItem, findBatchItems } from './batch-items.ts';
import { localDate } from './batch-names.ts';
import { batchesUrl, batchUrl, getOrCreateBatch, MAX_BATCH_ITEMS } from './choose-batch.ts';
import {
  type AttachedFile,
  deliver,
  type GettyEntry,
  notConfirmed,
  PageLeft,
  UNFINISHED_MS,
  UPLOAD_TIMEOUT_MS,
} from './deliver.ts';
import { knownFiles, mayBeCutOff, sortEarlierFiles, startOver } from './earlier-files.ts';
import type { GettyHosts } from './hosts.ts';
import { waitFor } from './page-operations.ts';
import { exists, marked } from './page-scripts.ts';
import { createStillSending } from './still-sending.ts';
import { mediaPathsForItem, submissionType } from './submission-types.ts';
import { createUploadWindow, type UploadRun } from './upload-window.ts';

const IMAGE_TRANSFER_LIMIT = 10;
const VIDEO_TRANSFER_LIMIT = 5;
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
  // Shared by all runs, because a page may go on sending after the run that gave it the files is
  // over.
  const sending = createStillSending(cache);
  const window = createUploadWindow({ profile, hosts, onClosed: onWindowClosed, onPart: sending.note });
  /** Until when the portal may leave a file unfinished that no page is sending any more. */
  const deadlines = new WeakMap<GettyEntry, number>();
  /** Files that a lost page has cut off once already: what cuts them off again is for the user to see. */
  const cutOffOnce = new WeakSet<GettyEntry>();

  // The abort of a single item ends the run for all its entries, as they share one page.
  const runBatch = async (entries: GettyEntry[]) => {
    const ending = createEnding();
    const run = { ...(await window.open()), ending };
    const { page } = run;
    const stopListening = [
      page.window.on('closed', () => ending.end(new PortalError(failures.closed))),
      ...entries.map(({ item }) => onAbort(item.signal, () => ending.end(new PortalError(failures.paused, 'paused')))),
    ];
    try {
      // This has to come first: the steps after it load other pages, which would cut off what is
      // still going out. Then resume runs before sendNew and hands it only the entries that have
      // to be sent.
      await sending.finish(run);
      await sendNew(run, await resume(run, entries));
    } catch (error) {
      if (error instanceof PageLeft) {
        // An entry gets one more try, without a wait, after losing its page. If it is in
        // cutOffOnce already, it is not put aside again and the error thrown below is left to
        // speak for it.
        const again = entries.filter((entry) => !entry.isSettled() && !cutOffOnce.has(entry));
        for (const entry of again) cutOffOnce.add(entry);
        batches.putAside(again, 0);
      }
      throw error;
    } finally {
      // The window outlives the run, so listeners left on it would pile up with every batch.
      for (const stop of stopListening) stop();
    }
  };

  const openList = async (page: PortalPage, { item }: GettyEntry) => {
    const list = batchesUrl(hosts.portal);
    // Query and hash are left out of the comparison: the list with ?page=2 behind it counts as
    // open and is not loaded again.
    if (page.window.url().replace(/[?#].*$/, '') !== list) await loadPage(page, list);
    await window.ensureSignedIn(page, item.credentials);
  };
  const deliverTo = async (run: UploadRun, batch: OpenBatch, entries: GettyEntry[]) => {
    const { page, traffic, ending } = run;
    const stopWatching = page.window.on('loaded', () => ending.end(new PageLeft()));
    const onAttached = (files: AttachedFile[], names: string[]) => sending.begin(run, files, names);
    // Kept to tell afterwards whether a failure came from this page or from another that took its
    // place.
    const address = page.window.url();
    await deliver({ run, cache, ...batch, entries, onAttached })
      .catch((error) => {
        // Whatever fails on the page that came in its place says nothing of the files.
        if (error instanceof PageLeft || page.window.url() !== address) ending.end(new PageLeft());
        // If the run has ended, the reason for that goes before the error that followed from it.
        ending.check();
        throw error;
      })
      .finally(stopWatching);
    sending.release(traffic);
    for (const entry of entries.filter((one) => !one.isSettled())) {
      // Only a video whose known files have all gone out has the longer patience. It is looked at
      // again the first time; with a deadline already set, or for a photo, the entry is given up.
      const isInWork = patienceFor(entry) > UNFINISHED_MS && !deadlines.has(entry);
      if (isInWork) lookAgain([entry]);
      else giveUp(entry);
    }
  };
  const giveUp = (entry: GettyEntry) => {
    // The files stay known to the cache, so a later upload of the same item looks for them in
    // their batch before it sends anything.
    cache.updateFiles(knownFiles(cache, entry.item), { isGivenUp: true });
    entry.fail(new PortalError(notConfirmed));
  };
  /** The portal may need long for a video that it has. */
  const patienceFor = ({ item }: GettyEntry) =>
    item.mediaKind === 'video' && knownFiles(cache, item).every(({ isSent }) => isSent)
      ? UPLOAD_TIMEOUT_MS
      : UNFINISHED_MS;
  // Without a deadline an entry is not overdue, however long it has waited.
  const isOverdue = (entry: GettyEntry) => Date.now() >= (deadlines.get(entry) ?? Number.POSITIVE_INFINITY);
  /** Others go first while the portal works on what it has. */
  const lookAgain = (entries: GettyEntry[]) => {
    for (const entry of entries) {
      // The deadline is set at the first look and kept at later ones; otherwise each look, 30
      // seconds after the last, would push it back for ever.
      if (!deadlines.has(entry)) deadlines.set(entry, Date.now() + patienceFor(entry));
      if (isOverdue(entry)) giveUp(entry);
    }
    batches.putAside(
      entries.filter((entry) => !entry.isSettled()),
      LOOK_AGAIN_MS,
    );
  };

  /** Finishes what earlier runs have begun, in whichever batch it lies, and answers the others. */
  const resume = async (run: UploadRun, entries: GettyEntry[]): Promise<GettyEntry[]> => {
    // An EPS and its JPEG are judged by the batch of the first known file. An item without known
    // files has no batch and counts as new.
    const batchOf = (entry: GettyEntry) => knownFiles(cache, entry.item)[0]?.batchId;
    const begun = entries.filter(batchOf);
    const lost = new Set<GettyEntry>();
    for (const batchId of new Set(begun.map(batchOf))) {
      const here = begun.filter((entry) => batchOf(entry) === batchId);
      for (const entry of await finish(run, batchId ?? '', here)) lost.add(entry);
    }
    // With A and B begun, B lost and C new, this answers B and C. A has been dealt with in finish.
    return entries.filter((entry) => lost.has(entry) || !begun.includes(entry));
  };
  /** Answers those that must go out again: the batch does not have them after all, or not whole. */
  const finish = async (run: UploadRun, batchId: string, begun: GettyEntry[]) => {
    const { page, ending } = run;
    const [first] = begun;
    if (!first) return [];
    await window.connect(first.item, () => openList(page, first));
    // No answer counts as an empty batch: all entries are then lost and go out again.
    const items = (await ending.step(() => findBatchItems(page, batchId))) ?? [];
    // One listed file is enough, so an EPS whose JPEG is missing still counts as there and is
    // sorted further below.
    const isThere = (entry: GettyEntry) =>
      knownFiles(cache, entry.item).some(({ name }) => items.some(({ filename }) => filename === name));
    const [there, lost] = [begun.filter(isThere), begun.filter((entry) => !isThere(entry))];
    for (const file of lost.flatMap(({ item }) => knownFiles(cache, item))) cache.forgetFile(file);
    if (there.length === 0) return lost;
    // The others are not to suffer for a failure here.
    const failThese = (entries: GettyEntry[]) => (error: unknown) => {
      // An ended run still stops everything. Otherwise only these entries fail, and the null lets
      // the lost ones be sent all the same.
      ending.check();
      for (const entry of entries) entry.fail(error);
      return null;
    };
    const sorted = await openBatch(run, batchId)
      .then(() => sortEarlierFiles({ page, ending, cache, items, entries: there }))
      .catch(failThese(there));
    if (!sorted) return lost;
    const { whole, inWork } = sorted;
    // The portal does not work on a photo for so long.
    const isStuck = (entry: GettyEntry) =>
      entry.item.mediaKind !== 'video' && isOverdue(entry) && mayBeCutOff(cache, entry.item);
    // Stuck photos are taken out before lookAgain, which would give them up as overdue instead of
    // letting them go out again.
    const cutOff = [...sorted.cutOff, ...inWork.filter(isStuck)];
    // Sending begins anew, and so does the time that the portal is given.
    for (const entry of cutOff) deadlines.delete(entry);
    lookAgain(inWork.filter((entry) => !cutOff.includes(entry)));
    await ending.step(() => startOver({ page, cache, items, entries: cutOff }));
    if (whole.length > 0) await deliverTo(run, { batchId, items }, whole).catch(failThese(whole));
    return [...lost, ...cutOff];
  };

  const openBatch = async ({ page, ending }: UploadRun, id: string) => {
    await ending.step(() => loadPage(page, batchUrl(hosts.portal, id)));
    await waitFor(page, exists(marked('batch-detail-content')), {
      timeoutMs: 30_000,
      message: ui('Getty Images could not select the submission batch.'),
      ending,
    });
  };

  const sendNew = async (run: UploadRun, entries: GettyEntry[]) => {
    const { page, ending } = run;
    const [first] = entries;
    if (!first) return;
    const batch = await window.connect(first.item, () =>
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
    // Whatever fits is taken in order, past those that do not: with room for 3 and weights 2, 2
    // and 1, the first and third go in and the second is put back for a later run.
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
    await deliverTo(run, { batchId: id, items }, accepted);
    // Counts the accepted files in: 40 in the batch and three single photos make 43. If the
    // delivery throws, the count recorded before it stays.
    cache.recordBatch(cacheKey, { id, count: MAX_BATCH_ITEMS - room });
  };
  // A half-sent file that could not be removed may still hold its name in a batch, so the choice
  // of the batch has to know these names.
  const cutOffNames = ({ item }: GettyEntry) =>
    mediaPathsForItem(item)
      .map((path) => basename(path))
      .filter((name) => cache.wasCutOff(name, item.fingerprint));
  const weightOf = ({ item }: GettyEntry) => mediaPathsForItem(item).length;

  const batches = createBatches<GettyUploadItem, { bytesSent: number; batchId: string }>({
    collectMs: 700,
    pauseMs: 0,
    paused: failures.paused,
    // A run must not mix types, because its batch is chosen by the type of the first entry alone.
    take: (waiting) =>
      takeSameKind(waiting, submissionType, (type) =>
        type === 'istock_creative_video' ? VIDEO_TRANSFER_LIMIT : IMAGE_TRANSFER_LIMIT,
      ),
    run: runBatch,
  });
  return {
    uploadGettyInBrowser: batches.add,
    // Closing the window ends a run at work on it, so both the caller's queue and the batches here
    // must be empty.
    closeGettyBrowserIfIdle: (hasQueuedJobs) => {
      if (!hasQueuedJobs && batches.isIdle()) window.close();
    },
  };
}
