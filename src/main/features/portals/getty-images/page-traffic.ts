import type { PortalPage } from '../../../../desktop/types.ts';
import { isRecord } from '../../../../shared/values.ts';

/** What a page sends, seen from outside: the page itself only shows when the portal is done with a file. */
export interface PageTraffic {
  /** Since when it has neither sent nor tried to send a part of a file; `Infinity` while it is sending one. */
  quietSince(): number;
  /** Whether one address has taken just as much as a file of this size. */
  hasSent(size: number): boolean;
}

interface Request {
  address: string;
  bytes: number;
  isTaken: boolean;
  hasFailed: boolean;
  endedAt: number;
}

/** Larger than what pages report of their visitors. */
const LEAST_PART = 64 * 1024;
/** What a form may add around a part. */
const LARGEST_FRAME = 4 * 1024;

/** `onPart` is called whenever a part of a file may have gone out. */
export function watchTraffic(page: PortalPage, onPart: () => void): PageTraffic {
  const startedAt = Date.now();
  const requests = new Map<unknown, Request>();
  const unknown = { address: '', bytes: 0, isTaken: false, hasFailed: false, endedAt: Number.POSITIVE_INFINITY };
  // The browser tells the details of one request in no certain order.
  const learn = (id: unknown, details: Partial<Request>) =>
    requests.set(id, { ...unknown, ...requests.get(id), ...details });
  const isPart = ({ bytes }: Request) => bytes >= LEAST_PART;

  page.on('Network.requestWillBeSent', ({ requestId, request }) =>
    learn(requestId, { address: String(isRecord(request) && request.url).replace(/[?#].*/, '') }),
  );
  page.on('Network.requestWillBeSentExtraInfo', ({ requestId, headers }) =>
    learn(requestId, { bytes: lengthOf(headers) }),
  );
  page.on('Network.responseReceived', ({ requestId, response }) =>
    learn(requestId, { isTaken: isRecord(response) && Number(response.status) < 300 }),
  );
  page.on('Network.loadingFinished', ({ requestId }) => {
    learn(requestId, { endedAt: Date.now() });
    onPart();
  });
  page.on('Network.loadingFailed', ({ requestId }) => learn(requestId, { endedAt: Date.now(), hasFailed: true }));
  page.window.on('loaded', () => requests.clear());
  page.send('Network.enable').catch(() => {});

  return {
    quietSince: () => {
      const all = [...requests.values()];
      const sites = new Set(all.filter(isPart).map(siteOf));
      // Without a connection, a page tries again and again.
      const tries = all.filter((one) => isPart(one) || (one.hasFailed && sites.has(siteOf(one))));
      return Math.max(startedAt, ...tries.map(({ endedAt }) => endedAt));
    },
    hasSent: (size) => {
      const taken = [...requests.values()].filter(({ isTaken, endedAt }) => isTaken && Number.isFinite(endedAt));
      return [...new Set(taken.filter(isPart).map(({ address }) => address))].some((address) => {
        const parts = taken.filter((one) => one.address === address);
        const more = parts.reduce((sum, { bytes }) => sum + bytes, 0) - size;
        return more >= 0 && more <= parts.length * LARGEST_FRAME;
      });
    },
  };
}

const siteOf = ({ address }: Request) => address.split('/', 3).join('/');

function lengthOf(headers: unknown): number {
  const found = Object.entries(isRecord(headers) ? headers : {}).find(([name]) => /^content-length$/i.test(name));
  return Number(found?.[1] ?? 0);
}
