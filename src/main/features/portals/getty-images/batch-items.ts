import type { PortalPage } from '../../../../desktop/types.ts';
import { ui } from '../../../../shared/ui.ts';
import { PortalError } from '../types.ts';
import { waitFor } from './page-operations.ts';

export interface BatchItem {
  id: string;
  filename: string;
  status: string;
}

/** Asked from inside the page, so that the portal's cookies go along. */
const request = (id: string) => `(async () => {
  const address = '/api/submission/v1/submission_batches/${encodeURIComponent(id)}/contributions';
  const answer = await fetch(address + '?with_asset_view_data=true&with_brief_notes=true', { credentials: 'include' });
  if (!answer.ok) return { status: answer.status };
  const list = await answer.json().catch(() => null);
  if (!Array.isArray(list)) return {};
  return { items: list.map((one) => ({ id: one.id, filename: one.file_name, status: one.status })) };
})()`;

/** What the portal has in a batch, or has begun to receive; null when there is no such batch any more. */
export async function findBatchItems(page: PortalPage, id: string): Promise<BatchItem[] | null> {
  const { status, items } = await page.evaluate<{ status?: number; items?: BatchItem[] }>(request(id));
  if (status === 404 || status === 410) return null;
  if (status) throw notReadable(status);
  if (!items) throw new PortalError(ui('Getty Images returned an unexpected batch item list.'));
  return items;
}

export async function readBatchItems(page: PortalPage, id: string): Promise<BatchItem[]> {
  const items = await findBatchItems(page, id);
  if (!items) throw notReadable(404);
  return items;
}

/** Takes files out of a batch, where the portal allows it. Answers whether they are gone. */
export async function removeBatchItems(page: PortalPage, id: string, items: BatchItem[]): Promise<boolean> {
  const paths = items.map((item) => `${encodeURIComponent(id)}/contributions/${encodeURIComponent(item.id)}`);
  const remove = `(async () => {
    for (const path of ${JSON.stringify(paths)}) {
      await fetch('/api/submission/v1/submission_batches/' + path, { method: 'DELETE', credentials: 'include' });
    }
  })()`;
  const left = await page.evaluate(remove).then(
    () => findBatchItems(page, id),
    () => items,
  );
  return !left?.some((one) => items.some((item) => item.id === one.id));
}

/** A new batch answers only after a while. */
export const waitForBatchItems = (page: PortalPage, id: string, timeoutMs = 30_000): Promise<BatchItem[]> =>
  waitFor(page, `${request(id)}.then(({ items }) => items)`, {
    timeoutMs,
    everyMs: 500,
    message: ui('Getty Images created the batch but did not make it ready for uploads.'),
  });

const notReadable = (status: number) =>
  new PortalError(ui`Getty Images could not read the selected batch (HTTP ${status}).`);
