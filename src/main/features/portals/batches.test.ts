/*
 * Drives createBatches and takeSameKind with fake timers. Five files of two kinds are added at
 * once, one is paused while it waits, and the rest must run in batches of at most two without it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createBatches, takeSameKind } from './batches.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('files of one kind go together, and one that is paused while it waits takes no other with it', async () => {
  const ran: string[][] = [];
  // Each run stays open until the test calls this, so a pause can fall in the middle of a batch.
  let hold = () => {};
  const batches = createBatches<{ name: string; signal: AbortSignal }, string>({
    collectMs: 900,
    pauseMs: 1200,
    paused: 'Paused.',
    take: (waiting) =>
      takeSameKind(
        waiting,
        ({ name }) => name.slice(-3),
        () => 2,
      ),
    run: async (entries) => {
      ran.push(entries.map(({ item }) => item.name));
      await new Promise<void>((resolve) => {
        hold = resolve;
      });
      for (const entry of entries) entry.succeed(entry.item.name);
    },
  });
  const pause = new AbortController();
  const add = (name: string, signal = new AbortController().signal) => batches.add({ name, signal });
  const uploads = [add('1.jpg'), add('1.mp4', pause.signal), add('2.jpg'), add('3.jpg'), add('2.mp4')];
  const outcomes = Promise.allSettled(uploads);
  await vi.advanceTimersByTimeAsync(900);
  pause.abort();
  await expect(uploads[1]).rejects.toMatchObject({ failureCode: 'paused' });
  for (let batch = 0; batch < 3; batch++) {
    hold();
    // 2100 ms cover the pause of 1200 and the gathering of 900, just enough for the next batch to
    // start.
    await vi.advanceTimersByTimeAsync(2100);
  }
  // 3.jpg goes alone: it is the first one waiting, and 2.mp4 is of another kind.
  expect(ran).toEqual([['1.jpg', '2.jpg'], ['3.jpg'], ['2.mp4']]);
  expect((await outcomes).map(({ status }) => status)).toEqual(
    uploads.map((_upload, index) => (index === 1 ? 'rejected' : 'fulfilled')),
  );
  expect(batches.isIdle()).toBe(true);
});
