/*
 * Lets many callers wait for generation jobs while one request at a time per account asks for the
 * states of up to 50 of them. A call to watch adds a waiter to its job and schedules the account's
 * group; the timer's tick picks the due jobs, reads them, hands the waiters their rows and
 * schedules again. A waiter leaves by a final row, an error, its deadline or a change of account,
 * and the last to leave takes the job with it. All of this lives in memory, with isBusy as the
 * group's lock while a request is under way.
 */
import { ui } from '../../../shared/ui.ts';
import { errorCode, isRecord } from '../../../shared/values.ts';
import { ACCOUNT_CHANGED, type GenerationJob, type GenerationRequest, type GetAccountId } from './types.ts';

const MOST_JOBS = 50;
const RATE_LIMIT_MS = 61_000;
const STATES = ['queued', 'processing', 'completed', 'failed'];

interface Dependencies {
  request: GenerationRequest;
  getAccountId: GetAccountId;
  /** When a new job is read first. */
  initialDelayMs?: number;
  intervalMs?: number;
}

interface WatchOptions {
  /** The job was taken some time ago: it is read at once. */
  isResumed?: boolean;
  timeoutMs?: number;
  onStatus?(state: string): void;
  /** Between two calls went by: time in which nothing was asked, then time in which a request was under way. */
  onTiming?(passed: { waitMs: number; requestMs: number }): void;
}

export interface BatchStatusPoller {
  /** Answers the job once it has come to its end. */
  watch(jobId: string, accountId: string, options?: WatchOptions): Promise<GenerationJob>;
}

interface Waiter extends Required<Pick<WatchOptions, 'onStatus' | 'onTiming'>> {
  deadline: number;
  waitingSince: number;
  settle(job: GenerationJob): void;
  fail(error: unknown): void;
}

interface WatchedJob {
  id: string;
  /**
   * The job is not read before this time; a delivered answer moves it to the start of that request
   * plus the interval.
   */
  eligibleAt: number;
  lastChecked: number;
  waiters: Set<Waiter>;
}

/** All awaited jobs of one account. */
interface Group {
  accountId: string;
  jobs: Map<string, WatchedJob>;
  timer?: NodeJS.Timeout | undefined;
  isBusy: boolean;
  lastRequest: number;
  blockedUntil: number;
}

const now = () => performance.now();

/** Reads the states of all awaited jobs together, so that a hundred assets cost the server no more than one. */
export function createBatchStatusPoller(dependencies: Dependencies): BatchStatusPoller {
  const { request, getAccountId, initialDelayMs = 8000, intervalMs = 2000 } = dependencies;
  const groups = new Map<string, Group>();

  function groupOf(accountId: string): Group {
    const known = groups.get(accountId);
    if (known) return known;
    const group = { accountId, jobs: new Map(), isBusy: false, lastRequest: Number.NEGATIVE_INFINITY, blockedUntil: 0 };
    groups.set(accountId, group);
    return group;
  }

  function schedule(group: Group): void {
    // The running tick schedules when its request is over. A deadline that passes meanwhile waits
    // for the answer, which may still settle the waiter.
    if (group.isBusy) return;
    endOverdue(group);
    // Ending an overdue waiter comes back into schedule and may set a timer, so clearing comes
    // after it. The tick clears once more before its request for the same reason.
    clearTimeout(group.timer);
    if (group.jobs.size === 0) {
      if (groups.get(group.accountId) === group) groups.delete(group.accountId);
      return;
    }
    const jobs = [...group.jobs.values()];
    const earliest = Math.min(...jobs.map(({ eligibleAt }) => eligibleAt));
    // With the last request at 7000, an interval of 2000, no block and a job eligible at 8000, the
    // next read is at 9000. A deadline at 8500 wakes the timer sooner, just to end that waiter.
    const nextRead = Math.max(group.lastRequest + intervalMs, group.blockedUntil, earliest);
    const deadline = Math.min(...waitersOf(jobs).map((waiter) => waiter.deadline));
    group.timer = setTimeout(() => void tick(group), Math.max(0, Math.min(nextRead, deadline) - now()));
  }

  async function tick(group: Group): Promise<void> {
    if (getAccountId() !== group.accountId) {
      for (const waiter of waitersOf(group.jobs.values())) waiter.fail(new Error(ACCOUNT_CHANGED));
      return;
    }
    endOverdue(group);
    const started = now();
    const isAllowed = started >= Math.max(group.blockedUntil, group.lastRequest + intervalMs);
    const due = isAllowed ? dueJobs(group, started) : [];
    if (due.length === 0) {
      schedule(group);
      return;
    }
    clearTimeout(group.timer);
    Object.assign(group, { isBusy: true, lastRequest: started });
    const present = due.map((job) => ({ job, waiters: [...job.waiters] }));
    const waiters = present.flatMap((entry) => entry.waiters);
    // Set before the answer is known, so a refused round counts as well and the other jobs come
    // first next time.
    for (const { job } of present) job.lastChecked = started;
    for (const waiter of waiters) {
      tell(waiter, () => waiter.onTiming({ waitMs: Math.max(0, started - waiter.waitingSince), requestMs: 0 }));
    }
    const answer = await read(group, due).catch((error: unknown) => ({ error }));
    const finished = now();
    for (const waiter of waiters) {
      waiter.waitingSince = finished;
      tell(waiter, () => waiter.onTiming({ waitMs: 0, requestMs: finished - started }));
    }
    if ('error' in answer) refuse(group, waiters, answer.error);
    else for (const entry of present) deliver(entry, answer.get(entry.job.id), started);
    // Must come before schedule, which returns at once while the group is busy: polling would stop
    // here.
    group.isBusy = false;
    schedule(group);
  }

  async function read(group: Group, due: WatchedJob[]): Promise<Map<string, GenerationJob>> {
    const ids = due.map(({ id }) => id);
    const answer = await request('batch', { job_ids: ids });
    if (getAccountId() !== group.accountId) throw new Error(ACCOUNT_CHANGED);
    return checkedRows(answer, ids);
  }

  function deliver(
    { job, waiters }: { job: WatchedJob; waiters: Waiter[] },
    row: GenerationJob | undefined,
    at: number,
  ) {
    job.eligibleAt = at + intervalMs;
    for (const waiter of waiters) {
      if (!row) {
        waiter.fail(new LostJobError());
        continue;
      }
      tell(waiter, () => waiter.onStatus(row.state));
      // If the listener threw, the waiter has failed already and settling changes nothing: a
      // promise keeps its first outcome.
      if (isFinal(row)) waiter.settle(row);
    }
  }

  function refuse(group: Group, waiters: Waiter[], error: unknown): void {
    // A rate limit fails nobody: the whole group pauses for 61 seconds, counted from the refusal,
    // while deadlines run on. Other errors end the waiters of this round and leave the rest
    // waiting.
    if (errorCode(error) === 'rate_limited' && isRecord(error) && error.status === 429) {
      group.blockedUntil = now() + RATE_LIMIT_MS;
      for (const waiter of waitersOf(group.jobs.values())) tell(waiter, () => waiter.onStatus('rate_wait'));
    } else {
      for (const waiter of waiters) waiter.fail(error);
    }
  }

  return {
    async watch(jobId, accountId, options = {}) {
      const { isResumed = false, timeoutMs = 900_000, onStatus = () => {}, onTiming = () => {} } = options;
      if (getAccountId() !== accountId) throw new Error(ACCOUNT_CHANGED);
      const group = groupOf(accountId);
      const started = now();
      const eligibleAt = isResumed ? started : started + initialDelayMs;
      const job = group.jobs.get(jobId) ?? {
        id: jobId,
        eligibleAt,
        lastChecked: Number.NEGATIVE_INFINITY,
        waiters: new Set(),
      };
      group.jobs.set(jobId, job);
      return new Promise((resolve, reject) => {
        const end = () => {
          // A request that is under way may still have news for it.
          Object.assign(waiter, { onStatus: () => {}, onTiming: () => {} });
          job.waiters.delete(waiter);
          if (job.waiters.size === 0 && group.jobs.get(jobId) === job) group.jobs.delete(jobId);
          schedule(group);
        };
        const waiter: Waiter = {
          onStatus,
          onTiming,
          deadline: started + timeoutMs,
          waitingSince: started,
          settle: (row) => {
            resolve(row);
            end();
          },
          fail: (error) => {
            reject(error);
            end();
          },
        };
        job.waiters.add(waiter);
        schedule(group);
      });
    },
  };
}

/** The server does not know the job. */
export class LostJobError extends Error {
  constructor() {
    super(ui('Generation job not found for this account.'));
  }
}

const waitersOf = (jobs: Iterable<WatchedJob>): Waiter[] => [...jobs].flatMap(({ waiters }) => [...waiters]);

/**
 * A failed generation settles the wait too: the caller gets the row and has to look at its state.
 */
const isFinal = ({ state }: GenerationJob): boolean => state === 'completed' || state === 'failed';

/** The least recently read first, so that all have their turn. */
function dueJobs({ jobs }: Group, at: number): WatchedJob[] {
  // With 120 eligible jobs that stay unfinished, the rounds take 50, then 50, then the last 20
  // with 30 of the first. Two jobs not yet read subtract to NaN, which sort treats as equal, so
  // they keep their order of arrival.
  return [...jobs.values()]
    .filter(({ eligibleAt }) => eligibleAt <= at)
    .sort((a, b) => a.lastChecked - b.lastChecked)
    .slice(0, MOST_JOBS);
}

function endOverdue({ jobs }: Group): void {
  const at = now();
  for (const waiter of waitersOf(jobs.values())) {
    if (waiter.deadline > at) continue;
    waiter.fail(
      new Error(ui('Your generation is still queued or processing. Retry to reconnect without another charge.')),
    );
  }
}

/** A listener's fault ends its own wait only. */
function tell(waiter: Waiter, notify: () => void): void {
  try {
    notify();
  } catch (error) {
    waiter.fail(error);
  }
}

function checkedRows(answer: unknown, ids: string[]): Map<string, GenerationJob> {
  const { jobs, missing_ids: missing } = isRecord(answer) ? answer : {};
  const rows = new Map<string, GenerationJob>();
  const isNewRow = (row: unknown): row is GenerationJob =>
    isRecord(row) && ids.includes(String(row.id)) && !rows.has(String(row.id)) && STATES.includes(String(row.state));
  const isValid = Array.isArray(jobs) && Array.isArray(missing);
  // An answer of the wrong shape becomes a single null row, which isNewRow rejects, as it does an
  // id not asked for, a second row for the same id and an unknown state. One bad row fails the
  // whole round.
  for (const row of isValid ? jobs : [null]) {
    if (!isNewRow(row)) throw new Error(ui('Invalid batch status response. Retry to reconnect to your jobs.'));
    rows.set(row.id, row);
  }
  // An id listed as missing passes without a row, and deliver then fails its waiters with
  // LostJobError. An id in neither list fails the round.
  if (!ids.every((id) => rows.has(id) || (missing as unknown[]).includes(id))) {
    throw new Error(ui('Incomplete batch status response. Retry to reconnect to your jobs.'));
  }
  return rows;
}
