import { basename } from 'node:path';
import { ui } from '../../../../shared/ui.ts';
import type { Entry } from '../batches.ts';
import { type GettyUploadItem, PortalError } from '../types.ts';
import { attachMedia, showsCards } from './attach-media.ts';
import type { BatchCache, SentFile } from './batch-cache.ts';
import type { BatchItem } from './batch-items.ts';
import { readCards, receivedNames } from './cards.ts';
import { applyMetadataCsv } from './import-metadata.ts';
import { waitFor } from './page-operations.ts';
import { mediaPathsForItem } from './submission-types.ts';
import type { UploadRun } from './upload-window.ts';

export type GettyEntry = Entry<GettyUploadItem, { bytesSent: number; batchId: string }>;

interface Delivery {
  run: UploadRun;
  cache: BatchCache;
  /** The batch whose page is open. */
  batchId: string;
  /** What it held before. */
  items: BatchItem[];
  entries: GettyEntry[];
  /** The page gets these files now, and sends them whatever becomes of the run. */
  onAttached(files: AttachedFile[], batchNames: string[]): void;
}

export interface AttachedFile {
  path: string;
  sent: SentFile;
}

export const UPLOAD_TIMEOUT_MS = 2 * 3600_000;
/** How long the portal may leave a file unfinished that nobody is sending any more. */
export const UNFINISHED_MS = 2 * 60_000;
const LOOK_EVERY_MS = 2000;

export const notConfirmed = ui('Getty Images did not confirm all queued files in the selected batch.');

/** The page has gone elsewhere or was loaded anew, as when the session ends: it sends nothing any more. */
export class PageLeft extends PortalError {
  constructor() {
    super(notConfirmed);
  }
}

interface Upload {
  entry: GettyEntry;
  files: (AttachedFile & { isListed: boolean })[];
}

/**
 * Brings files and their metadata into the batch on the page. What an earlier run has brought there whole counts; a name
 * that belongs to another file does not. Files that nothing more becomes of are left without an outcome.
 */
export async function deliver(delivery: Delivery): Promise<void> {
  const { run, cache, batchId, items, onAttached } = delivery;
  const { page, ending } = run;
  const uploads = planUploads(delivery);
  const names = [...items.map(({ filename }) => filename), ...namesOf(uploads)];
  const missing = uploads.flatMap(({ files }) => files.filter(({ isListed }) => !isListed));
  if (missing.length > 0) {
    // Noted first: after a crash, nothing else tells whose files these are.
    cache.recordFiles(missing.map(({ sent }) => sent));
    onAttached(missing, names);
    await attachMedia(
      page,
      missing.map(({ path }) => path),
      ending,
    );
    await waitFor(page, showsCards(items.length + missing.length), {
      timeoutMs: 60_000,
      everyMs: 500,
      message: ui('Getty Images did not add the selected files to the batch.'),
      ending,
    });
  }
  await importMetadata(delivery, uploads);
  const complete = (whole: Set<string>) => {
    for (const { entry, files } of uploads) {
      if (entry.isSettled() || !files.every(({ sent }) => whole.has(sent.name))) continue;
      cache.updateFiles(
        files.map(({ sent }) => sent),
        { isConfirmed: true },
      );
      entry.succeed({ bytesSent: entry.item.size, batchId });
    }
  };
  await untilReceived(run, { names: namesOf(uploads), batchNames: names, onLook: complete });
}

/** Refuses the files whose names are taken: the portal could not tell them apart. */
function planUploads({ cache, batchId, items, entries }: Delivery): Upload[] {
  const taken = new Set(items.map(({ filename }) => filename));
  return entries.flatMap((entry) => {
    const { fingerprint } = entry.item;
    const files = mediaPathsForItem(entry.item).map((path) => {
      const name = basename(path);
      const known = cache.findFile(name, fingerprint);
      const isOurs = known?.batchId === batchId;
      return { path, isListed: taken.has(name), isOurs, sent: isOurs ? known : { batchId, name, fingerprint } };
    });
    const foreign = files.find(({ isListed, isOurs }) => isListed && !isOurs);
    if (foreign) {
      const { name } = foreign.sent;
      const text = ui`Getty Images already has another file named ${name} in this batch. Rename this file, then upload it again.`;
      entry.fail(new PortalError(text, 'filename'));
      return [];
    }
    for (const { sent } of files) taken.add(sent.name);
    return [{ entry, files }];
  });
}

/** While the portal may still be receiving the files. */
async function importMetadata({ run: { page, ending }, cache }: Delivery, uploads: Upload[]): Promise<void> {
  const lacking = uploads
    .map(({ entry, files }) => ({ entry, files: files.filter(({ sent }) => !sent.hasMetadata) }))
    .filter(({ files }) => files.length > 0);
  if (lacking.length === 0) return;
  const items = lacking.map(({ entry, files }) => ({ ...entry.item, csvFilePaths: files.map(({ path }) => path) }));
  await applyMetadataCsv(page, items, ending);
  cache.updateFiles(
    lacking.flatMap(({ files }) => files.map(({ sent }) => sent)),
    { hasMetadata: true },
  );
}

const namesOf = (uploads: Upload[]) => uploads.flatMap(({ files }) => files.map(({ sent }) => sent.name));

interface ReceivingOptions {
  names: string[];
  /** All names in the batch, to tell the cards apart. */
  batchNames: string[];
  onLook?: (received: Set<string>) => void;
}

/** Waits until the page shows these files whole, or sends nothing more while the rest stays as it is. */
export async function untilReceived(run: UploadRun, options: ReceivingOptions): Promise<void> {
  const { page, traffic, ending } = run;
  const { names, batchNames, onLook } = options;
  const { window } = page;
  const address = window.url();
  const end = Date.now() + UPLOAD_TIMEOUT_MS;
  let count = 0;
  let changedAt = Date.now();
  let isReloaded = false;
  const stopListening = window.on('loaded', () => {
    isReloaded = true;
  });
  try {
    while (Date.now() < end && Date.now() - Math.max(changedAt, traffic.quietSince()) < UNFINISHED_MS) {
      if (isReloaded || window.url() !== address) throw new PageLeft();
      const received = receivedNames(await ending.step(() => readCards(page).catch(() => [])), batchNames);
      onLook?.(received);
      if (names.every((name) => received.has(name))) return;
      // Without a connection the page waits as well.
      if (received.size > count || !(await page.evaluate('navigator.onLine').catch(() => true))) changedAt = Date.now();
      count = received.size;
      await ending.pause(LOOK_EVERY_MS);
    }
  } finally {
    stopListening();
  }
}
