/*
 * Takes an asset from its stored operation through submission and polling to a result, and keeps
 * that result retrievable until it is acknowledged. `generate` joins a run under way or starts
 * `run`, which looks up the operation, submits it if it has no job id and follows the job to its
 * end. The caller then records the history with `saveHistory` and calls `complete`, which removes
 * the operation. The store carries progress from one step to the next, and the account is checked
 * again after waits because it may change meanwhile.
 */
import type { GenerationTimings } from '../../../shared/records/generation.ts';
import { ui } from '../../../shared/ui.ts';
import { errorCode, isRecord } from '../../../shared/values.ts';
import { type Patience, throughBreaks } from './breaks.ts';
import { type AdmissionGuard, type GenerationGate, pauseWithin } from './generation-gate.ts';
import { legacyKeyOf, type PendingOperation } from './operation-records.ts';
import type { OperationStore, Submission } from './operation-store.ts';
import { type BatchStatusPoller, LostJobError } from './status-poller.ts';
import { timed } from './timed.ts';
import {
  ACCOUNT_CHANGED,
  type GenerationJob,
  type GenerationParts,
  type GenerationRequest,
  type GetAccountId,
  type LocatedFile,
} from './types.ts';

/**
 * Counts the first submission too, so a refused one is repeated at most twice.
 */
const SUBMISSIONS = 3;
const RATE_LIMIT_MS = 61_000;
/**
 * Multiplied by the attempt: a full queue is waited for 5 seconds after the first refusal and 10
 * after the second.
 */
const QUEUE_MS = 5000;
const RETRIED = ['rate_limited', 'queue_full', 'account_queue_full'];

/** With these the server says that it has no job for a submission. */
const REFUSALS = [
  ...RETRIED,
  'invalid_generation',
  'invalid_request',
  'insufficient_credits',
  'account_suspended',
  'generation_paused',
  'generation_unconfigured',
  'getty_disabled',
  'spending_limit',
  'no_credits_left',
  'prompt_missing',
];
/**
 * Of these, 503 counts only together with a code from `REFUSALS`; for the others the status is
 * enough.
 */
const REFUSAL_STATUSES = [400, 401, 403, 404, 413, 422, 429, 503];

const ANSWER_EXPIRED = ui('This server answer has expired. Generate again to create a new result.');

interface Dependencies {
  store: OperationStore;
  poller: BatchStatusPoller;
  request: GenerationRequest;
  getAccountId: GetAccountId;
  beforeSubmit: GenerationGate['beforeSubmit'];
  patience?: Patience | undefined;
}

interface GenerationInput {
  file: LocatedFile;
  /** As the page named it. */
  assetPath: string;
  /**
   * Not called for an operation that already has a job id, unless the store needs the parts to
   * look for an older one.
   */
  prepare(): Promise<GenerationParts>;
  onStatus(state: string): void;
  guard: AdmissionGuard;
}

/** A finished job, whose result the server keeps until it is acknowledged. */
export interface GeneratedJob extends GenerationJob {
  metadata: Record<string, unknown>;
  operation: PendingOperation;
  clientTimings: Required<ClientTimings>;
}

type ClientTimings = Pick<
  GenerationTimings,
  'resumed' | 'admission_wait_ms' | 'upload_submit_ms' | 'poll_wait_ms' | 'result_requests_ms'
>;

/** The job itself has failed: the server has given back what it cost. */
export class FailedJobError extends Error {
  readonly code: string;
  readonly jobId: string;
  readonly clientTimings: ClientTimings;

  /**
   * Without `last_error` the code is empty and the message says `unknown`.
   */
  constructor({ id, last_error: reason = '' }: GenerationJob, clientTimings: ClientTimings) {
    super(failureText(reason));
    this.code = reason;
    this.jobId = id;
    this.clientTimings = clientTimings;
  }
}

export interface GenerationClient {
  /**
   * Carries one asset's generation from request to result. What a crash, a lost connection or a closed window has
   * cut short goes on where it was, without another charge. A failure is marked with `mayBeCharged` unless it is
   * certain that the server neither holds a job nor has finished one.
   */
  generate(input: GenerationInput): Promise<GeneratedJob>;
  /** Records the job's row in the history, once for each operation. */
  saveHistory(job: GeneratedJob, createHistory: () => unknown): Promise<number | string>;
  /** The result is saved: the server may forget it. False when no operation of the account has this job. */
  complete(jobId: string): Promise<boolean>;
}

export function createGenerationClient(dependencies: Dependencies): GenerationClient {
  const { store, poller, request, getAccountId, beforeSubmit, patience } = dependencies;
  // Holds the runs that have not ended, so that a second request for the same file and account
  // shares the first one's job.
  const underWay = new Map<LocatedFile, { accountId: string; job: Promise<GeneratedJob> }>();

  const requireAccount = (accountId: string, message: string) => {
    if (getAccountId() !== accountId) throw new Error(message);
  };

  async function run(input: GenerationInput, accountId: string): Promise<GeneratedJob> {
    const { onStatus } = input;
    const timings = {
      resumed: false,
      admission_wait_ms: 0,
      upload_submit_ms: 0,
      poll_wait_ms: 0,
      result_requests_ms: 0,
    };
    /** Until the store has told what is pending, anything may be. */
    const server = { mayHoldJob: true };
    // A failure while the operation is looked up is marked too, as `mayHoldJob` starts out true.
    try {
      const found = await findOperation(input, accountId);
      timings.resumed = found.isRecovered;
      let { operation } = found;
      const isReconnected = Boolean(operation.job_id);
      // For a job known from before, `queued` merely stands in until the poller reports its real
      // state. Not being final, it leads on to `followJob`.
      let job: GenerationJob = { id: operation.job_id ?? '', state: 'queued' };
      if (!isReconnected) {
        // An earlier submission may have reached the server: a refusal says nothing about that one.
        server.mayHoldJob = operation.phase === 'submitting' || operation.legacy_uncertain === true;
        const submission = await store.payload(operation, found.prepare);
        job = await submit(input, { operation, submission, timings, server });
        // The id is stored before the polling starts, so a later run can reconnect to the job
        // instead of submitting again.
        operation = await store.accepted(operation, job.id);
      }
      onStatus(job.state);
      if (!isFinal(job)) job = await followJob(input, { operation, job, isReconnected, timings });
      // Here the outcome is certain: the error goes out without the charge mark, and with the
      // operation gone the next try starts a new job.
      if (job.state === 'failed') {
        server.mayHoldJob = false;
        await store.remove(operation);
        throw new FailedJobError(job, timings);
      }
      const { metadata } = job;
      // A completed job without metadata would give the same answer at each later try, so its
      // operation is dropped.
      if (!isRecord(metadata)) {
        await store.remove(operation);
        throw new Error(ANSWER_EXPIRED);
      }
      // The operation stays in the store when this fails, so the result can still be fetched under
      // its own account.
      requireAccount(accountId, ACCOUNT_CHANGED);
      return { ...job, metadata, operation, clientTimings: timings };
    } catch (error) {
      throw server.mayHoldJob ? markCharge(error) : error;
    }
  }

  async function findOperation({ file, assetPath, prepare }: GenerationInput, accountId: string) {
    const found = await store.resolve(file, accountId);
    // The store asks for the request itself when it needs a legacy key to look for an older
    // operation. That key depends on the prepared parts, so they are made here and the store is
    // asked a second time.
    if (!('needsLegacyRequest' in found)) return { ...found, prepare };
    const parts = await prepare();
    const key = legacyKeyOf(accountId, assetPath, parts);
    const matched = await store.resolve(file, accountId, { key, settings: parts.settings });
    if ('needsLegacyRequest' in matched) throw new Error('The older operation was not looked for.');
    // Hands on the parts that are already there, so they are not prepared twice.
    return { ...matched, prepare: async () => parts };
  }

  interface Submitting {
    operation: PendingOperation;
    submission: Submission;
    timings: Required<ClientTimings>;
    server: { mayHoldJob: boolean };
  }

  // Each round waits for admission, sends, and either returns the job or decides whether the
  // refusal allows another round. The operation is dropped only while no submission can have left
  // a job behind; otherwise it stays for a later try.
  async function submit({ onStatus, guard }: GenerationInput, submitting: Submitting): Promise<GenerationJob> {
    const { operation, submission, timings, server } = submitting;
    const drop = async () => {
      if (!server.mayHoldJob) await store.remove(operation);
    };
    const send = async () => {
      // Inside `send`, so that it also holds for each repetition after a lost connection.
      requireAccount(operation.account_id, ACCOUNT_CHANGED);
      try {
        return (await request('submit', submission.body)) as GenerationJob;
      } catch (error) {
        // Once set, this stays: a clear refusal of a later attempt does not undo the doubt about
        // an earlier one.
        if (!hasNoEffect(error)) server.mayHoldJob = true;
        throw error;
      }
    };
    for (let attempt = 1; ; attempt++) {
      await timed(timings, 'admission_wait_ms', async () => {
        // Checked on both sides of the wait, which can last a minute or more.
        guard.check();
        await beforeSubmit(onStatus, guard);
        guard.check();
      }).catch(async (error: unknown) => {
        // A stopped batch gives up its operation. After other failures, such as a changed account,
        // the operation is kept.
        if (errorCode(error) === 'batch_stopped') await drop();
        throw error;
      });
      // Recorded before the first request leaves. A run that finds the phase `submitting` later
      // takes it that the server may have the job.
      if (attempt === 1) await store.submitting(operation, submission);
      try {
        // Only a break in the connection is repeated in here, with the same body; a refusal comes
        // out at once. The guard ends these pauses when the batch stops.
        return await timed(timings, 'upload_submit_ms', () =>
          throughBreaks(send, patience, (milliseconds) => pauseWithin(milliseconds, guard)),
        );
      } catch (error) {
        const code = errorCode(error);
        // Another round needs all three: status 429, a code from `RETRIED` and an attempt left. A
        // 429 with another code ends here.
        if (statusOf(error) !== 429 || !RETRIED.includes(code) || attempt === SUBMISSIONS) {
          // The job that it was in conflict with cannot be found any more: the next click begins anew.
          if (code === 'idempotency_conflict') await store.remove(operation);
          else await drop();
          throw error;
        }
        onStatus('rate_wait');
        const pauseMs = code === 'rate_limited' ? RATE_LIMIT_MS : QUEUE_MS * attempt;
        await timed(timings, 'admission_wait_ms', () => pauseWithin(pauseMs, guard)).catch(async (ended: unknown) => {
          // An aborted signal means that the batch has stopped, which is treated as it is during
          // admission.
          if (guard.signal?.aborted) await drop();
          throw ended;
        });
      }
    }
  }

  interface Following {
    operation: PendingOperation;
    job: GenerationJob;
    isReconnected: boolean;
    timings: Required<ClientTimings>;
  }

  async function followJob({ onStatus }: GenerationInput, following: Following): Promise<GenerationJob> {
    const { operation, job, isReconnected, timings } = following;
    try {
      return await poller.watch(job.id, operation.account_id, {
        isResumed: isReconnected,
        onStatus,
        onTiming: ({ waitMs, requestMs }) => {
          // Added up, as the poller may report more than once for a job.
          timings.poll_wait_ms += waitMs;
          timings.result_requests_ms += requestMs;
        },
      });
    } catch (error) {
      // A job that the server has forgotten would be asked for at every later try, and never come.
      if (!isReconnected || !(error instanceof LostJobError)) throw error;
      await store.remove(operation);
      throw new Error(ANSWER_EXPIRED);
    }
  }

  async function acknowledge(operation: PendingOperation): Promise<void> {
    // The server is told first and the operation removed after. If the request fails, the
    // operation remains and `complete` can be called again.
    await throughBreaks(() => request('ack', { job_id: operation.job_id }), patience).catch((error: unknown) => {
      // The answer to an earlier one was lost.
      if (errorCode(error) !== 'not_found') throw error;
    });
    requireAccount(operation.account_id, 'Account changed before generation could be acknowledged.');
    await store.remove(operation);
  }

  return {
    async generate(input) {
      const accountId = getAccountId();
      if (accountId === null) throw new Error(ui('Log in before generating metadata.'));
      const known = underWay.get(input.file);
      // The caller that joins gets the same result, but its own `onStatus` and `guard` are not
      // used.
      if (known?.accountId === accountId) return known.job;
      const own = {
        accountId,
        job: run(input, accountId).finally(() => {
          // A run for another account may have taken this place meanwhile, and its entry has to
          // stay.
          if (underWay.get(input.file) === own) underWay.delete(input.file);
        }),
      };
      // There is no `await` between the lookup and this line, so two calls cannot both find the
      // place empty.
      underWay.set(input.file, own);
      return own.job;
    },

    async saveHistory({ id, operation }, createHistory) {
      const message = 'Account changed before local history could be recorded.';
      requireAccount(operation.account_id, message);
      // Read again from the store, as the operation may have been removed or replaced since the
      // job was returned.
      const kept = await store.findByJob(operation.account_id, id);
      if (kept?.operation_id !== operation.operation_id) {
        throw new Error(ui('Pending operation changed before local history could be recorded.'));
      }
      // The row is made by a callback, so the store can leave it out when there is one already.
      // The account is checked right before the row is made and once more after it is stored.
      const historyId = await store.history(kept, () => {
        requireAccount(operation.account_id, message);
        return createHistory();
      });
      requireAccount(operation.account_id, message);
      return historyId;
    },

    async complete(jobId) {
      const accountId = getAccountId();
      if (accountId === null) throw new Error(ui('Log in before completing metadata generation.'));
      const operation = await store.findByJob(accountId, jobId);
      if (operation) await acknowledge(operation);
      return operation !== null;
    },
  };
}

const isFinal = ({ state }: GenerationJob) => state === 'completed' || state === 'failed';

/**
 * A missing or unreadable status becomes 0, which is in no list, so an error without one is not
 * taken for a refusal.
 */
const statusOf = (error: unknown): number => Number(isRecord(error) && error.status) || 0;

/** The submission never left, or the server says that it has no job for it. */
function hasNoEffect(error: unknown): boolean {
  const status = statusOf(error);
  // A 403 is a refusal by itself. A 503 is one with `generation_paused`, while without a known
  // code it leaves open whether a job exists.
  const isRefused = REFUSAL_STATUSES.includes(status) && (status < 500 || REFUSALS.includes(errorCode(error)));
  return isRefused || (isRecord(error) && error.unsent === true);
}

/** The error goes on to the page with its fields. */
export function markCharge(error: unknown): unknown {
  // The same error object is changed, so its class, code and message stay; a thrown value that is
  // no `Error` passes unmarked.
  return error instanceof Error ? Object.assign(error, { mayBeCharged: true }) : error;
}

function failureText(reason: string): string {
  if (reason === 'no_credits_left' || reason === 'spending_limit') return ui('no credits left');
  if (reason === 'metadata_invalid_title') {
    return ui(
      'The AI returned an empty, overlong, or invalid title. No metadata was saved. Check that the preview shows the asset clearly, or add verified context before retrying. Reserved Ferlane credits were released.',
    );
  }
  return ui`Metadata generation failed (${reason || 'unknown'}). Reserved Ferlane credits were released.`;
}
