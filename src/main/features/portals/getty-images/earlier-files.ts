import { basename } from 'node:path';
import type { PortalPage } from '../../../../desktop/types.ts';
import type { Ending } from '../ending.ts';
import type { GettyUploadItem } from '../types.ts';
import { showsCards } from './attach-media.ts';
import type { BatchCache, SentFile } from './batch-cache.ts';
import { type BatchItem, removeBatchItems } from './batch-items.ts';
import { readCards, receivedNames } from './cards.ts';
import { type GettyEntry, notConfirmed } from './deliver.ts';
import { waitFor } from './page-operations.ts';
import { mediaPathsForItem } from './submission-types.ts';

/** Where earlier runs have sent the files of an item. */
export const knownFiles = (cache: BatchCache, item: GettyUploadItem): SentFile[] =>
  mediaPathsForItem(item).flatMap((path) => cache.findFile(basename(path), item.fingerprint) ?? []);

interface EarlierFiles {
  page: PortalPage;
  ending: Ending;
  cache: BatchCache;
  /** What the batch on the page holds. */
  items: BatchItem[];
  entries: GettyEntry[];
}

/** Whether the rest of a file may never come, as far as the program has seen it go out. */
export const mayBeCutOff = (cache: BatchCache, item: GettyUploadItem): boolean => {
  const files = knownFiles(cache, item);
  return files.some(({ isSent }) => !isSent) && !files.some(({ isGivenUp }) => isGivenUp);
};

/**
 * Has files that were cut off go out again: into the same batch if the portal lets what it has of them be removed, else
 * into another one.
 */
export async function startOver({ page, cache, items, entries }: Omit<EarlierFiles, 'ending'>): Promise<void> {
  for (const { item } of entries) {
    const files = knownFiles(cache, item);
    // Noted first: the removal may not be the portal's last word.
    cache.updateFiles(files, { isCutOff: true });
    const halves = items.filter(({ filename }) => files.some(({ name }) => name === filename));
    const areGone = await removeBatchItems(page, files[0]?.batchId ?? '', halves).catch(() => false);
    if (areGone) for (const file of files) cache.forgetFile(file);
  }
}

/**
 * Sorts files that an earlier run has brought into the batch on the page, and that no page is sending any more. The
 * portal shows a file that was cut off just like one that it is still working on: the program must have seen for itself
 * that not all of it was sent. When in doubt, the portal has it.
 */
export async function sortEarlierFiles({ page, ending, cache, items, entries }: EarlierFiles) {
  await waitFor(page, showsCards(items.length), { timeoutMs: 20_000, message: notConfirmed, ending });
  const names = items.map(({ filename }) => filename);
  const received = receivedNames(await ending.step(() => readCards(page)), names);
  const isUnfinished = ({ name, isConfirmed }: SentFile) => names.includes(name) && !isConfirmed && !received.has(name);
  const wasCutOff = ({ name, isSent, isGivenUp }: SentFile) => !isSent && !isGivenUp && cache.seesSending(name);
  const sorted = { whole: [] as GettyEntry[], inWork: [] as GettyEntry[], cutOff: [] as GettyEntry[] };
  for (const entry of entries) {
    const files = knownFiles(cache, entry.item);
    const unfinished = files.filter(isUnfinished);
    if (unfinished.length === 0) sorted.whole.push(entry);
    else sorted[unfinished.some(wasCutOff) ? 'cutOff' : 'inWork'].push(entry);
  }
  return sorted;
}
