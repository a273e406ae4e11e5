/*
 * Tests the waiting rules of the generation gate and the batch status poller on a fake clock, with
 * functions in place of the server. The gate's tests record when or in which order tasks are let
 * through. The poller's tests go through `watchJobs`, which notes each question with its time and
 * gathers the states and outcome of each job. Time moves only when a test advances it, so promises
 * that wait for a timer are started first and awaited after the advance.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createGenerationGate } from './generation-gate.ts';
import { createBatchStatusPoller } from './status-poller.ts';
import type { GenerationRequest } from './types.ts';

// Has to come before a gate or poller is made, as their waits and the recorded times must follow
// the same clock.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const getAccountId = () => 'demo';
/**
 * A guard without a signal that refuses nothing: a pause under it ends by time alone.
 */
const free = { check: () => {} };
const limited = () => Object.assign(new Error('Too many attempts.'), { code: 'rate_limited', status: 429 });

test('submissions beyond the server’s number per minute wait for the oldest one to be a minute old', async () => {
  // Without `max_pending` the gate falls back on `max_parallel`. It needs a valid number there
  // even though this test is about the number per minute.
  const request = vi.fn(async () => ({ max_parallel: 1, per_user_per_minute: 2 }));
  const gate = createGenerationGate({ getAccountId, request });
  const states = new Set<string>();
  const admitted: number[] = [];
  const started = Date.now();
  const submit = () =>
    gate.beforeSubmit((state) => states.add(state), free).then(() => admitted.push(Date.now() - started));
  await submit();
  await vi.advanceTimersByTimeAsync(10_000);
  await submit();
  const late = [submit(), submit()];
  await vi.advanceTimersByTimeAsync(80_000);
  await Promise.all(late);
  // The gate counts a minute as 60,100 ms. Both late ones wake at 60,100, when the first admission
  // has lapsed; one takes the place, and the other waits until the admission at 10,000 lapses at
  // 70,100.
  expect(admitted).toEqual([0, 10_000, 60_100, 70_100]);
  expect([...states]).toEqual(['rate_wait']);
});

test('requests run in order of arrival, no more than the server takes', async () => {
  const gate = createGenerationGate({
    getAccountId,
    // `max_pending` goes before `max_parallel`, so two run at once and not nine.
    request: async () => ({ max_pending: 2, max_parallel: 9, per_user_per_minute: 9 }),
  });
  const ends: (() => void)[] = [];
  const started: number[] = [];
  const runs = [0, 1, 2, 3].map((number) =>
    gate.run(() => {
      started.push(number);
      return new Promise<void>((resolve) => ends.push(resolve));
    }),
  );
  // Advancing by nothing lets the settled promises run on while the clock stands still.
  await vi.advanceTimersByTimeAsync(0);
  expect(started).toEqual([0, 1]);
  ends[1]?.();
  await vi.advanceTimersByTimeAsync(0);
  expect(started).toEqual([0, 1, 2]);
  ends[0]?.();
  ends[2]?.();
  // The fourth task has to start before its `ends[3]` exists, so this step cannot be left out.
  await vi.advanceTimersByTimeAsync(0);
  ends[3]?.();
  await Promise.all(runs);
});

/** Watches jobs at a server that answers `reply` to each question for their states. */
function watchJobs(count: number, reply: (ids: string[], request: number) => unknown) {
  const asked: { at: number; ids: string[] }[] = [];
  const started = Date.now();
  const request: GenerationRequest = async (_action, body) => {
    const ids = (body as { job_ids: string[] }).job_ids;
    // Noted before the reply, so a question that is answered with an error counts too, and
    // `asked.length` numbers the questions from 1.
    asked.push({ at: Date.now() - started, ids });
    return reply(ids, asked.length);
  };
  const poller = createBatchStatusPoller({ request, getAccountId });
  const states: string[][] = [];
  const outcomes = Array.from({ length: count }, (_, index) => {
    const seen: string[] = [];
    states.push(seen);
    const watching = poller.watch(`job ${index}`, 'demo', { onStatus: (state) => void seen.push(state) });
    // A failure becomes its message, so that one failed job does not hide the outcomes of the
    // others.
    return watching.then(
      ({ state }) => state,
      (error: Error) => error.message,
    );
  });
  return { asked, states, outcomes: Promise.all(outcomes), poller };
}

const rows = (ids: string[], state: string) => ({ jobs: ids.map((id) => ({ id, state })), missing_ids: [] });

test('120 jobs are read in turn, fifty at a time, every two seconds', async () => {
  // The first three answers settle nothing. From the fourth on, the jobs asked for are done and
  // drop out: 120 become 70, then 20, then none.
  const { asked, outcomes } = watchJobs(120, (ids, request) => rows(ids, request > 3 ? 'completed' : 'processing'));
  await vi.advanceTimersByTimeAsync(20_000);
  expect(asked.map(({ at, ids }) => [at, ids.length])).toEqual([
    [8000, 50],
    [10_000, 50],
    [12_000, 50],
    [14_000, 50],
    [16_000, 50],
    [18_000, 20],
  ]);
  // Three questions have 150 places for 120 jobs: the third takes the last 20 and starts again
  // with 30 from the front.
  expect(new Set(asked.slice(0, 3).flatMap(({ ids }) => ids)).size).toBe(120);
  expect(new Set(await outcomes)).toEqual(new Set(['completed']));
});

test.each([
  [
    'missing in both lists',
    { jobs: [{ id: 'job 0', state: 'completed' }], missing_ids: [] },
    'Incomplete batch status',
  ],
  ['in an unknown state', rows(['job 0', 'job 1'], 'generating_metadata'), 'Invalid batch status response'],
  ['listed twice', rows(['job 0', 'job 0', 'job 1'], 'completed'), 'Invalid batch status response'],
])('an answer with a job %s settles none of them', async (_, answer, message) => {
  const { outcomes } = watchJobs(2, () => answer);
  await vi.advanceTimersByTimeAsync(8000);
  // Also the job whose own row was in order fails, since the answer is refused as a whole.
  for (const outcome of await outcomes) expect(outcome).toContain(message);
});

test('a limit on questions pauses them for a minute, and a wait still ends after fifteen', async () => {
  const { asked, states, outcomes } = watchJobs(1, (ids, request) => {
    if (request === 2) throw limited();
    return rows(ids, 'processing');
  });
  await vi.advanceTimersByTimeAsync(900_000);
  // The second question is refused at 10,000, and the next one follows 61 seconds later.
  expect(asked.slice(0, 3).map(({ at }) => at)).toEqual([8000, 10_000, 71_000]);
  expect(states[0]?.slice(0, 3)).toEqual(['processing', 'rate_wait', 'processing']);
  expect(await outcomes).toEqual([
    'Your generation is still queued or processing. Retry to reconnect without another charge.',
  ]);
  // No timer is left, so the poller has stopped asking about the job it gave up.
  expect(vi.getTimerCount()).toBe(0);
});
