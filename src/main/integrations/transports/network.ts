/*
 * Tells failures of the network from others by error code or wording, and probes public addresses
 * in turn until one answers.
 */
import { get } from 'node:https';
import { errorCode, errorText } from '../../../shared/values.ts';
import { connectivityProbes } from '../../configuration.ts';

const NETWORK_CODES = new Set([
  'ENOTFOUND',
  'EAI_AGAIN',
  'ETIMEDOUT',
  'ECONNRESET',
  'ECONNREFUSED',
  'ENETUNREACH',
  'EHOSTUNREACH',
  'EPIPE',
  'ECONNABORTED',
]);
const NETWORK_TEXT = /timed out|connection lost|socket hang up|network is unreachable/i;

/** Whether the network can be to blame, rather than the server or the file. */
export function isNetworkError(error: unknown): boolean {
  if (error === null || error === undefined) return false;
  return NETWORK_CODES.has(errorCode(error)) || NETWORK_TEXT.test(errorText(error));
}

/** Whether the public internet answers; one address after the other. Never rejects. */
export async function internetAvailable(timeoutMs = 5000, addresses: readonly string[] = connectivityProbes) {
  for (const address of addresses) if (await answers(address, timeoutMs)) return true;
  return false;
}

const answers = (address: string, timeoutMs: number): Promise<boolean> =>
  new Promise((resolve) => {
    const request = get(address, { timeout: timeoutMs }, (response) => {
      response.resume();
      const { statusCode = 0 } = response;
      // Any answer below 500 proves that the network works: a 404 counts, a 503 does not.
      resolve(statusCode >= 200 && statusCode < 500);
    });
    // The timeout is only an event and ends nothing by itself. Destroying the request with an
    // error raises `error`, which resolves the probe to false; without it the promise could stay
    // pending.
    request.on('timeout', () => request.destroy(new Error('Internet probe timed out')));
    request.on('error', () => resolve(false));
  });
