import type { PortalPage } from '../../../desktop/types.ts';
import { errorText } from '../../../shared/values.ts';
import type { PortalFailureCode } from './types.ts';

/** A site that never finishes loading must not hold the queue up for ever. */
const LIMIT_MS = 2 * 60_000;

export async function loadPage(page: PortalPage, url: string): Promise<void> {
  const work = page.navigate(url).then(() => true);
  if (!(await within(LIMIT_MS, work))) throw new Error('net::ERR_TIMED_OUT');
}

/** What a page that cannot be loaded means for its files: without a connection, there is nothing for the user to do. */
export const loadFailureCode = (error: unknown): PortalFailureCode =>
  /net::ERR_(?!CERT|BLOCKED|ABORTED)/.test(errorText(error)) ? 'agency-connection' : 'browser-user-action';

/** Ends everything that the page has under way, and shows it anew. */
export async function leavePage(page: PortalPage): Promise<void> {
  const url = page.window.url();
  // At once, also when the site does not answer.
  await page.navigate('about:blank').catch(() => {});
  loadPage(page, url).catch(() => {});
}

/** Null when the work takes longer. */
export async function within<T>(ms: number, work: Promise<T>): Promise<T | null> {
  let timer: NodeJS.Timeout | undefined;
  const time = new Promise<null>((resolve) => {
    timer = setTimeout(resolve, ms, null);
  });
  return Promise.race([work, time]).finally(() => clearTimeout(timer));
}
