/*
 * Settles which batch of the day receives the next files. It lists the dated batches of one type,
 * opens them from the lowest number up, and takes the first with enough room and none of the names
 * to be kept free; failing that, it makes the next in the series. Either way the choice is
 * recorded in the cache, and the page is left on the chosen batch.
 */
import type { PortalPage } from '../../../../desktop/types.ts';
import { ui } from '../../../../shared/ui.ts';
import { loadPage } from '../load-page.ts';
import type { BatchCache } from './batch-cache.ts';
import { type BatchItem, readBatchItems, waitForBatchItems } from './batch-items.ts';
import { createBatch, type DatedBatch, findDatedBatches } from './batch-list.ts';
import { batchName } from './batch-names.ts';
import { waitFor } from './page-operations.ts';
import { exists, marked } from './page-scripts.ts';
import type { SubmissionType } from './submission-types.ts';

/**
 * Holds for the files already there plus the slots required: 97 and 3 still fit, 98 and 3 do not.
 */
export const MAX_BATCH_ITEMS = 100;

export interface ChosenBatch {
  id: string;
  /** Files in the batch already. */
  count: number;
  number: number;
  cacheKey: string;
  items: BatchItem[];
}

interface BatchChoice {
  page: PortalPage;
  type: SubmissionType;
  date: string;
  requiredSlots: number;
  /** The batch must have no file of these names. */
  freeNames: string[];
  cache: BatchCache;
  portal: string;
  /** Opens the list, signed in. */
  openList(): Promise<void>;
}

export const batchesUrl = (portal: string): string => `https://${portal}/contribute/batches`;
export const batchUrl = (portal: string, id: string): string => `${batchesUrl(portal)}/${encodeURIComponent(id)}`;

/**
 * The first of today's batches that has room, or the next one of the series, made through the portal. The page is then
 * that batch's own.
 */
export async function getOrCreateBatch(choice: BatchChoice): Promise<ChosenBatch> {
  const { page, type, date, cache, openList } = choice;
  const cacheKey = `${date}:${type}`;
  await openList();
  const dated = await findDatedBatches(page, type, date);
  // The list's own order need not follow the numbers, and the last entry must be the highest for
  // the numbering below.
  const inOrder = [...dated].sort((one, other) => one.number - other.number);
  for (const batch of inOrder) {
    const items = await openBatch(choice, batch);
    if (!items) continue;
    // The list and the batch itself may disagree, and the larger count prevents overfilling: 98
    // listed and 96 read count as 98.
    const count = Math.max(batch.count, items.length);
    if (count + choice.requiredSlots > MAX_BATCH_ITEMS) continue;
    if (items.some(({ filename }) => choice.freeNames.includes(filename))) continue;
    const { id, number } = batch;
    cache.recordBatch(cacheKey, { id, count, number });
    return { id, count, number, cacheKey, items };
  }
  // The loop may have left the page on some batch, while createBatch needs the list.
  await openList();
  // Gaps are not filled: after 1 and 3 comes 4. With no batch yet it is 1, whose name is the bare
  // date.
  const number = 1 + (inOrder.at(-1)?.number ?? 0);
  const id = await createBatch(page, type, batchName(date, number));
  // Recorded before the batch is opened, so that it stays known even if opening it fails.
  cache.recordBatch(cacheKey, { id, count: 0, number });
  const items = await openNewBatch(choice, id);
  if (items.length > 0) cache.recordBatch(cacheKey, { id, count: items.length, number });
  return { id, count: items.length, number, cacheKey, items };
}

/** Null when its page does not open. */
async function openBatch({ page, portal }: BatchChoice, { id }: DatedBatch): Promise<BatchItem[] | null> {
  await loadPage(page, batchUrl(portal, id));
  const isOpen = await waitFor(page, exists(marked('batch-detail-content')), { timeoutMs: 20_000 }).catch((error) => {
    if (page.window.isDestroyed()) throw error;
    return false;
  });
  // Only a page that does not open makes the caller move on; a failure to read the items ends the
  // whole search.
  return isOpen ? readBatchItems(page, id) : null;
}

/**
 * Unlike openBatch, this throws when the page does not open: there is no further batch to try.
 */
async function openNewBatch({ page, portal }: BatchChoice, id: string): Promise<BatchItem[]> {
  const content = marked('batch-detail-content');
  const controls = exists(
    `body:has(${content}) ${marked('open-upload-dialog-button')}`,
    `body:has(${content}) ${marked('file-upload-dialog')} ${marked('upload-contributions-button')}`,
  );
  await loadPage(page, batchUrl(portal, id));
  await waitFor(page, exists(content), {
    timeoutMs: 30_000,
    message: ui('Getty Images could not select the submission batch.'),
  });
  await waitFor(page, controls, {
    timeoutMs: 30_000,
    message: ui('Getty Images opened the new batch but its upload controls did not finish loading.'),
  });
  return waitForBatchItems(page, id);
}
