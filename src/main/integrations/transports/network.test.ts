/*
 * Checks which errors count as network failures, when the internet counts as absent, how file
 * names are made fit to send, and how transfers wait for a shared speed limit.
 */
import { createServer } from 'node:net';
import { afterEach, expect, test, vi } from 'vitest';
import { internetAvailable, isNetworkError } from './network.ts';
import { safeRemoteName } from './remote-name.ts';
import { createSpeedLimit } from './speed-limit.ts';

afterEach(() => void vi.useRealTimers());

test.each([
  [Object.assign(new Error('read'), { code: 'ECONNRESET' }), true],
  [new Error('Operation Timed Out'), true],
  [new Error('530 Login incorrect.'), false],
  [undefined, false],
])('%s is a failure of the network: %s', (error, expected) => {
  expect(isNetworkError(error)).toBe(expected);
});

test('an internet that does not answer in time is none', async () => {
  // It accepts connections but never speaks TLS, so only the timeout of 50 ms can end each of the
  // two probes.
  const silent = createServer().listen(0, '127.0.0.1');
  await new Promise((resolve) => silent.once('listening', resolve));
  const address = silent.address();
  const url = `https://127.0.0.1:${typeof address === 'object' ? address?.port : ''}/`;
  expect(await internetAvailable(50, [url, url])).toBe(false);
  silent.close();
});

test.each([
  ['', 'asset'],
  ['a/b/photo 1.jpg', 'photo 1.jpg'],
  ['a\\b\0.jpg', 'a_b_.jpg'],
])('%j is sent as %j', (name, expected) => {
  expect(safeRemoteName(name)).toBe(expected);
});

test('all transfers share one limit, which can be taken back', async () => {
  vi.useFakeTimers();
  const limit = createSpeedLimit();
  expect(limit.turn(1_000_000)).toBeUndefined();
  limit.set(0.5);
  expect(limit.turn(250_000)).toBeUndefined();
  let passed = 0;
  // At 0.5, 250,000 bytes take 500 ms. The turn before these passed at once but used up that time,
  // so these two pass at 500 and 1000 ms.
  for (const bytes of [250_000, 250_000]) void limit.turn(bytes)?.then(() => passed++);
  await vi.advanceTimersByTimeAsync(499);
  expect(passed).toBe(0);
  await vi.advanceTimersByTimeAsync(2);
  expect(passed).toBe(1);
  await vi.advanceTimersByTimeAsync(500);
  expect(passed).toBe(2);
  for (const none of [0, -1, 'fast', null]) {
    // Whatever is not a positive number lifts the limit: even 9,000,000 bytes need not wait.
    limit.set(none);
    expect(limit.turn(9_000_000)).toBeUndefined();
  }
});
