import { basename } from 'node:path';
import type { PortalPage } from '../../../../desktop/types.ts';
import type { Ending } from '../ending.ts';
import type { GettyUploadItem } from '../types.ts';
import { showsCards } from './attach-media.ts';
import type { BatchCache, SentFile } from './batch-cache.ts';
import type { BatchItem } from './batch-items.ts';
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
    const isCutOff = unfinished.some(wasCutOff);
    if (isCutOff) cache.updateFiles(files, { isCutOff });
    if (unfinished.length === 0) sorted.whole.push(entry);
    else sorted[isCutOff ? 'cutOff' : 'inWork'].push(entry);
  }
  return sorted;
}
