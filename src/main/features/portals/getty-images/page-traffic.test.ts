/*
 * Fires browser network events at a page held in memory and checks what the watcher concludes:
 * whether a file of a given size has gone out, and since when the page has been quiet. The first
 * test plays with sizes and statuses, the second with a clock that it sets by hand.
 */
import { expect, test, vi } from 'vitest';
import { createMemoryDesktop } from '../../../../desktop/memory.fixture.ts';
import { watchTraffic } from './page-traffic.ts';

const MB = 1024 * 1024;

/** A page whose requests a test plays. */
async function openPage() {
  const { portals, control } = createMemoryDesktop();
  await portals.open('persist:test').createPage({ width: 800, height: 600 });
  const [page] = control.portalPages;
  if (!page) throw new Error('No page was made.');
  let count = 0;
  // The size is told before the address, so the watcher has to keep details of a request it does
  // not know yet. The returned function answers the request and ends it.
  const begin = (url: string, bytes: number) => {
    const requestId = ++count;
    page.fire('Network.requestWillBeSentExtraInfo', { requestId, headers: { 'content-length': String(bytes) } });
    page.fire('Network.requestWillBeSent', { requestId, request: { url } });
    return (status: number) => {
      page.fire('Network.responseReceived', { requestId, response: { status } });
      page.fire('Network.loadingFinished', { requestId });
    };
  };
  return { page, begin };
}

test('a file counts as sent once one address has taken all of it, in one piece, in parts or in a form', async () => {
  const { page, begin } = await openPage();
  const onPart = vi.fn();
  const { hasSent } = watchTraffic(page, onPart);
  begin('https://store.test/whole', 3 * MB)(200);
  begin('https://store.test/form', 4 * MB + 700)(201);
  begin('https://store.test/parts?part=1', 5 * MB)(200);
  // The form's 700 extra bytes fall within the 4 KB allowed around a part. Of the last size, 10
  // bytes are still to come.
  expect([3 * MB, 4 * MB, 5 * MB + 10].map(hasSent)).toEqual([true, true, false]);
  begin('https://store.test/parts?part=2', 10)(503);
  expect(hasSent(5 * MB + 10)).toBe(false);
  begin('https://store.test/parts?part=2', 10)(200);
  expect(hasSent(5 * MB + 10)).toBe(true);
  // The part answered with 503 counts too, since its request also finished.
  expect(onPart).toHaveBeenCalledTimes(5);
});

test('a page is quiet from the end of its last part on, whatever else it tells its site', async () => {
  vi.useFakeTimers({ now: 1000 });
  const { page, begin } = await openPage();
  const { quietSince } = watchTraffic(page, () => {});
  const end = begin('https://store.test/1', MB);
  expect(quietSince()).toBe(Number.POSITIVE_INFINITY);
  vi.setSystemTime(5000);
  end(200);
  vi.setSystemTime(9000);
  // With 2000 bytes it is too small for a part, so the page stays quiet although this request
  // never ends.
  begin('https://statistics.test', 2000);
  expect(quietSince()).toBe(5000);
  // The connection is lost before the first byte of the next part.
  page.fire('Network.requestWillBeSent', { requestId: 'lost', request: { url: 'https://store.test/2' } });
  // It has no known size, but counts as a try because it failed at the site that took the earlier
  // part.
  page.fire('Network.loadingFailed', { requestId: 'lost' });
  expect(quietSince()).toBe(9000);
  vi.useRealTimers();
});
