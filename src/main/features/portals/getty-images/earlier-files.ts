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

/** How long the portal may work on a file that it has whole, before the file counts as cut off and is sent again. */
const PATIENCE_MS = 10 * 60_000;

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
 * portal shows a file that was cut off just like one that it is still working on: only time tells them apart.
 */
export async function sortEarlierFiles({ page, ending, cache, items, entries }: EarlierFiles) {
  await waitFor(page, showsCards(items.length), { timeoutMs: 20_000, message: notConfirmed, ending });
  const names = items.map(({ filename }) => filename);
  const received = receivedNames(await ending.step(() => readCards(page)), names);
  const isHalf = ({ name, isConfirmed }: SentFile) => names.includes(name) && !isConfirmed && !received.has(name);
  const sorted = { whole: [] as GettyEntry[], inWork: [] as GettyEntry[], cutOff: [] as GettyEntry[] };
  for (const entry of entries) {
    const files = knownFiles(cache, entry.item);
    if (!files.some(isHalf)) {
      sorted.whole.push(entry);
      continue;
    }
    const unfinishedSince = Math.min(Date.now(), ...files.flatMap((file) => file.unfinishedSince ?? []));
    const isCutOff = Date.now() - unfinishedSince >= PATIENCE_MS;
    cache.recordFiles(files.map((file) => ({ ...file, unfinishedSince, isCutOff })));
    sorted[isCutOff ? 'cutOff' : 'inWork'].push(entry);
  }
  return sorted;
}
