import { setMaxListeners } from 'node:events';
import { ui } from '../../../shared/ui.ts';
import { errorCode, errorText, isRecord } from '../../../shared/values.ts';
import { pause } from '../../platform/pause.ts';
import { ACCOUNT_CHANGED, type GenerationRequest, type GetAccountId } from './types.ts';

const LIMITS_MS = 30_000;
/** A little more than the server's minute. */
const MINUTE_MS = 60_100;
const STOPPED_MS = 600_000;
const STOPPED_BATCHES = 128;

/** Reasons that hold for everything the account could ask for now. */
const BLOCKING_CODES = new Set([
  'no_credits_left',
  'spending_limit',
  'insufficient_credits',
  'generation_paused',
  'generation_unconfigured',
  'generation_unavailable',
  'getty_dictionary_unavailable',
  'getty_disabled',
  'account_suspended',
  'invalid_session',
  'invalid_credentials',
  'provider_http_401',
  'provider_http_403',
  'provider_http_404',
]);

interface Dependencies {
  getAccountId: GetAccountId;
  request: GenerationRequest;
}

/** What a running task asks again before each step that costs something. */
export interface AdmissionGuard {
  /** Ends every pause once the task's batch has stopped. */
  signal?: AbortSignal | undefined;
  /** Fails when the account has changed or the batch has stopped. */
  check(): void;
}

interface RunOptions {
  /** Names the click that a request belongs to; anything but a short text makes it stand for itself. */
  batchId?: unknown;
  /** The window that asks: two windows never share a batch. */
  owner?: number;
}

export interface GenerationGate {
  /** Runs the task when its turn has come, in order of arrival, at most as many at once as the server takes. */
  run<Result>(task: (guard: AdmissionGuard) => Promise<Result>, options?: RunOptions): Promise<Result>;
  /** Settles when the account may start one more submission. */
  beforeSubmit(onStatus: (state: string) => void, guard: AdmissionGuard): Promise<void>;
}

interface Limits {
  maxPending: number;
  perMinute: number;
}

interface Batch {
  /** Its requests that wait or run. */
  count: number;
  stopped: { error: unknown; at: number } | null;
  abort: AbortController;
}

interface Entry {
  accountId: string | null;
  batch: Batch | null;
  start(): Promise<void>;
  fail(error: unknown): void;
}

/** The one limiter for the generations of all windows; it also ends a click whose remaining requests must fail. */
export function createGenerationGate({ getAccountId, request }: Dependencies): GenerationGate {
  const queue: Entry[] = [];
  const batches = new Map<string, Batch>();
  const admissions = new Map<string, number[]>();
  let running = 0;
  let isPumping = false;
  let cached: { accountId: string; limits: Limits; until: number } | null = null;

  function checkAccount(accountId: string | null): asserts accountId is string {
    if (accountId === null || getAccountId() !== accountId) throw new Error(ACCOUNT_CHANGED);
  }

  async function limitsOf(accountId: string | null): Promise<Limits> {
    checkAccount(accountId);
    if (cached?.accountId === accountId && cached.until > performance.now()) return cached.limits;
    const answer = await request('limits', {});
    checkAccount(accountId);
    const limits = readLimits(answer);
    cached = { accountId, limits, until: performance.now() + LIMITS_MS };
    return limits;
  }

  async function pump(): Promise<void> {
    if (isPumping) return;
    isPumping = true;
    for (let head = queue[0]; head; head = queue[0]) {
      const limits = await limitsOf(head.accountId).catch((error: unknown) => ({ error }));
      // It was taken out while the limits were on their way.
      if (queue[0] !== head) continue;
      if ('error' in limits) refuse(head, limits.error);
      else if (running >= limits.maxPending) break;
      else {
        queue.shift();
        running++;
        void head.start();
      }
    }
    isPumping = false;
  }

  function refuse(head: Entry, error: unknown): void {
    if (head.batch && isSharedBlockingError(error)) {
      stop(head.batch, error);
      return;
    }
    queue.shift();
    if (head.batch) head.batch.count--;
    head.fail(error);
  }

  function stop(batch: Batch, error: unknown): void {
    if (batch.stopped) return;
    batch.stopped = { error, at: performance.now() };
    batch.abort.abort();
    for (const entry of queue.filter((waiting) => waiting.batch === batch).reverse()) {
      queue.splice(queue.indexOf(entry), 1);
      batch.count--;
      entry.fail(stoppedError(batch));
    }
  }

  function batchOf(accountId: string | null, { batchId, owner = 0 }: RunOptions): Batch | null {
    if (typeof batchId !== 'string' || batchId === '' || batchId.length > 100) return null;
    const key = JSON.stringify([accountId, owner, batchId]);
    const batch = batches.get(key) ?? { count: 0, stopped: null, abort: new AbortController() };
    // Hundreds of photos may wait for its end.
    setMaxListeners(0, batch.abort.signal);
    batches.set(key, batch);
    return batch;
  }

  /** Forgets what has ended; a stopped batch refuses latecomers for a while. */
  function prune(): void {
    const isOver = ({ stopped }: Batch) => !stopped || performance.now() - stopped.at > STOPPED_MS;
    for (const [key, batch] of batches) if (batch.count === 0 && isOver(batch)) batches.delete(key);
    const idle = [...batches].filter(([, { count }]) => count === 0);
    for (const [key] of idle.slice(0, -STOPPED_BATCHES)) batches.delete(key);
  }

  return {
    async run(task, options = {}) {
      const accountId = getAccountId();
      prune();
      const batch = batchOf(accountId, options);
      if (batch?.stopped) throw stoppedError(batch);
      if (batch) batch.count++;
      const guard: AdmissionGuard = {
        signal: batch?.abort.signal,
        check: () => {
          checkAccount(accountId);
          if (batch?.stopped) throw stoppedError(batch);
        },
      };
      return new Promise((resolve, reject) => {
        const start = async () => {
          try {
            guard.check();
            resolve(await task(guard));
          } catch (error) {
            if (batch && isSharedBlockingError(error)) stop(batch, error);
            reject(error);
          }
          running--;
          if (batch) batch.count--;
          prune();
          void pump();
        };
        queue.push({ accountId, batch, start, fail: reject });
        void pump();
      });
    },

    async beforeSubmit(onStatus, guard) {
      const accountId = getAccountId();
      for (;;) {
        guard.check();
        const { perMinute } = await limitsOf(accountId);
        guard.check();
        checkAccount(accountId);
        const recent = (admissions.get(accountId) ?? []).filter((time) => performance.now() - time < MINUTE_MS);
        admissions.set(accountId, recent);
        const [oldest = 0] = recent;
        if (recent.length < perMinute) {
          recent.push(performance.now());
          return;
        }
        onStatus('rate_wait');
        await pauseWithin(Math.max(1, oldest + MINUTE_MS - performance.now()), guard);
      }
    },
  };
}

/** A pause that ends with the failure that has ended it. */
export async function pauseWithin(milliseconds: number, guard: AdmissionGuard): Promise<void> {
  try {
    await pause(milliseconds, guard.signal);
  } catch (error) {
    guard.check();
    throw error;
  }
}

const isSharedBlockingError = (error: unknown): boolean => BLOCKING_CODES.has(errorCode(error));

/** The page tells a stop by its code, and shows the message. */
const stoppedError = ({ stopped }: Batch): Error =>
  Object.assign(new Error(ui`Batch stopped: ${errorText(stopped?.error)}`), { code: 'batch_stopped' });

function readLimits(answer: unknown): Limits {
  const { max_pending, max_parallel, per_user_per_minute, paused } = isRecord(answer) ? answer : {};
  const [maxPending, perMinute] = [max_pending ?? max_parallel, per_user_per_minute].map(Number);
  const isCount = (count: number | undefined): count is number => Number.isInteger(count) && Number(count) >= 1;
  if (!isCount(maxPending) || !isCount(perMinute)) {
    throw refusalWith(
      'generation_unconfigured',
      ui('Generation limits are unavailable. Install the matching server update.'),
    );
  }
  if (paused === true) throw refusalWith('generation_paused', ui('Metadata generation is temporarily paused.'));
  return { maxPending, perMinute };
}

const refusalWith = (code: string, message: string): Error => Object.assign(new Error(message), { code });
