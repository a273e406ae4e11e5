import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AssetDatabase } from '../../../persistence/asset-database.ts';
import type { Library } from '../../../persistence/operations.ts';
import { createOutcomeReporter, failureDetailOf, failureTypeOf } from './outcome-reporter.ts';

let library: Library;
beforeEach(() => {
  library = new AssetDatabase(':memory:');
});
afterEach(() => {
  library.close();
  vi.useRealTimers();
});

const job = (id = 1, retryCount = 0) => ({ id, filename: 'logo.SVG', mediaKind: 'photo' as const, retryCount });
const failed = (failureCode: string, error: unknown = new Error('x')) => ({
  outcome: 'failed' as const,
  failureCode,
  error,
});
const refusal = (status?: number) => Object.assign(new Error('refused'), status ? { status } : {});

function createReporter({ isOnline = true, send = vi.fn(async (_body: object): Promise<unknown> => ({})) } = {}) {
  const state = { isOnline };
  const reporter = createOutcomeReporter({
    getDatabase: () => library,
    send,
    operationIdFor: ({ id }) => `i:${id}`,
    isOnline: () => state.isOnline,
  });
  return { ...reporter, send, state };
}

it('sends one report for each upload, its last word', async () => {
  const reporter = createReporter({ isOnline: false });
  reporter.enqueue(job(), failed('transfer'));
  reporter.enqueue(job(1, 2), { outcome: 'completed' });
  reporter.enqueue(job(1, 3), failed('transfer'));
  reporter.enqueue(
    job(2),
    failed('agency-connection', Object.assign(new Error('/secret.jpg'), { code: 'ECONNRESET' })),
  );
  expect(reporter.pending()).toBe(2);
  await reporter.flush();
  reporter.state.isOnline = true;
  await reporter.flush();
  expect(reporter.send.mock.calls).toEqual([
    [{ operation_id: 'i:1', outcome: 'completed', attempts: 3 }],
    [{ operation_id: 'i:2', outcome: 'failed', attempts: 1, failure_type: 'connection', failure_detail: 'ECONNRESET' }],
  ]);
  expect(reporter.pending()).toBe(0);
});

it.each([
  [400, 0],
  [429, 2],
  [503, 2],
  [undefined, 2],
])('after the answer %s, %i reports wait for the next time', async (status, waiting) => {
  const reporter = createReporter({ isOnline: false });
  for (const id of [1, 2]) reporter.enqueue(job(id), { outcome: 'completed' });
  await reporter.flush();
  reporter.state.isOnline = true;
  reporter.send.mockRejectedValue(refusal(status));
  await reporter.flush();
  expect(reporter.pending()).toBe(waiting);
  expect(reporter.send).toHaveBeenCalledTimes(waiting === 0 ? 2 : 1);
  vi.setSystemTime(Date.now() + 8 * 24 * 3_600_000);
  reporter.send.mockClear();
  await reporter.flush();
  expect([reporter.pending(), reporter.send.mock.calls.length]).toEqual([0, 0]);
});

it.each<[string, unknown, string, string | null]>([
  ['transfer', { code: 550 }, 'rejected', '550'],
  ['transfer', { code: '530' }, 'credentials', '530'],
  ['agency-connection', { code: '530' }, 'credentials', '530'],
  ['transfer', { code: 'ERR_NOT_CONNECTED' }, 'connection', 'ERR_NOT_CONNECTED'],
  ['transfer', {}, 'transfer', null],
  ['filename', {}, 'eligibility', null],
  ['unsupported', { code: 'a whole sentence' }, 'unknown', null],
])('names the failure "%s" with %j as %s', (code, fields, type, detail) => {
  const error = Object.assign(new Error('x'), fields);
  expect([failureTypeOf(code, error), failureDetailOf(error)]).toEqual([type, detail]);
});
