import { setImmediate as nextTurn } from 'node:timers/promises';
import { isRecord } from '../../../shared/values.ts';
import { readLimited } from '../../platform/read-limited.ts';
import { AccountError, isTransient, refusal } from './account-error.ts';

const ROUTES = '/wp-json/ferlane/v1/desktop/';
const TIMEOUT_MS = 30_000;
/** Answers are a few kilobytes. */
const MAX_ANSWER_BYTES = 16 * 1024 * 1024;
const tooLarge = () => new Error('The answer is too large.');
/** Pictures take their time: ten requests at once still get through a line of 2 Mbit/s. */
const SLOWEST_BYTES_PER_MS = 25;
/** The server was never reached. */
const UNREACHED = ['ECONNREFUSED', 'ENOTFOUND', 'EAI_AGAIN', 'ENETUNREACH', 'EHOSTUNREACH'];
/** The server had let go of a connection that was kept for the next request. */
const HUNG_UP = ['UND_ERR_SOCKET', 'ECONNRESET', 'EPIPE'];

interface Dependencies {
  /** Ferlane's server, for example "https://ferlane.example". */
  origin: string;
  fetchImpl: typeof fetch;
}

interface PostOptions {
  /** Bytes are JSON already. */
  body?: Record<string, unknown> | Buffer<ArrayBuffer>;
  token?: string | null;
  signal?: AbortSignal | undefined;
}

export interface DownloadOptions {
  query?: Record<string, string>;
  headers?: Record<string, string>;
  signal?: AbortSignal;
}

/** Speaks to the server: JSON requests with their refusals put into words, and downloads as they come. */
interface AccountClient {
  post(route: string, options?: PostOptions): Promise<unknown>;
  download(route: string, token: string, options?: DownloadOptions): Promise<Response>;
}

export function createAccountClient({ origin, fetchImpl }: Dependencies): AccountClient {
  return {
    post: async (route, { body = {}, token, signal } = {}) => {
      const content = Buffer.isBuffer(body) ? body : JSON.stringify(body);
      const timeout = AbortSignal.timeout(TIMEOUT_MS + Math.ceil(content.length / SLOWEST_BYTES_PER_MS));
      const { status, text } = await completed(route, signal, async () => {
        const response = await fetchImpl(new URL(ROUTES + route, origin), {
          method: 'POST',
          headers: { 'Content-Type': 'application/json', ...(token && bearer(token)) },
          body: content,
          // A token or password must not follow to wherever an answer points.
          redirect: 'error',
          signal: signal ? AbortSignal.any([signal, timeout]) : timeout,
        });
        return { status: response.status, text: await readLimited(response, MAX_ANSWER_BYTES, tooLarge) };
      });
      const answer = readJson(route, status, text);
      if (status >= 200 && status <= 299) return answer;
      throw refusal(status, isRecord(answer) ? answer.code : undefined);
    },
    download: (route, token, { query = {}, headers = {}, signal } = {}) => {
      const address = new URL(ROUTES + route, origin);
      for (const [name, value] of Object.entries(query)) address.searchParams.set(name, value);
      const allHeaders = new Headers(bearer(token));
      for (const [name, value] of Object.entries(headers)) allHeaders.set(name, value);
      const ask = () => fetchImpl(address, { headers: allHeaders, redirect: 'error', ...(signal && { signal }) });
      return ask().catch(async (error) => {
        if (!HUNG_UP.includes(systemCode(error))) throw error;
        // Other kept connections may have ended as well; their news has come by the next turn.
        await nextTurn();
        return ask();
      });
    },
  };
}

const bearer = (token: string) => ({ Authorization: `Bearer ${token}` });

async function completed<T>(route: string, signal: AbortSignal | undefined, request: () => Promise<T>): Promise<T> {
  try {
    return await request();
  } catch (error) {
    signal?.throwIfAborted();
    // Addresses, headers and bodies stay out of the log: they hold tokens and passwords.
    console.warn(['[account]', route, 'request failed:', errorName(error), systemCode(error)].join(' ').trim());
    throw new AccountError('Unable to reach Ferlane. Check your connection and retry.', {
      transient: true,
      code: 'ENETUNREACH',
      ...(UNREACHED.includes(systemCode(error)) && { unsent: true }),
    });
  }
}

function readJson(route: string, status: number, text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    console.warn(`[account] ${route} answered HTTP ${status} without valid JSON`);
    throw new AccountError('Ferlane returned an invalid response. Please retry.', { transient: isTransient(status) });
  }
}

const errorName = (error: unknown) => (error instanceof Error && error.name) || 'Error';

function systemCode(error: unknown): string {
  if (!(error instanceof Error)) return '';
  const { code } = error as NodeJS.ErrnoException;
  return typeof code === 'string' ? code : systemCode(error.cause);
}
