/*
 * Checks which jobs the queue starts, and when, using jobs that end only on command. Each test
 * therefore decides itself when a place becomes free.
 */
import { expect, test } from 'vitest';
import type { Workload } from './image-dimensions.ts';
import { createThumbnailQueue } from './thumbnail-queue.ts';

function setUp() {
  const started: string[] = [];
  const ends = new Map<string, () => void>();
  const state = { quitting: false };
  const queue = createThumbnailQueue(() => state.quitting);
  const add = (path: string, { workload = 'light' as Workload, interactive = true } = {}) =>
    queue.add({
      path,
      workload,
      isInteractive: () => interactive,
      run: () => {
        started.push(path);
        return new Promise((resolve) => ends.set(path, () => resolve(path)));
      },
    });
  const end = async (path: string) => {
    // Lets the job finish, then waits a turn so that the queue can start the next.
    ends.get(path)?.();
    await settle();
  };
  return { queue, add, end, started, state };
}

const settle = () => new Promise((resolve) => setImmediate(resolve));

test('two large jobs at once, the last place is for what the user looks at', async () => {
  const { add, end, started } = setUp();
  for (const name of ['L1', 'L2', 'L3']) add(name, { workload: 'heavy' });
  for (const name of ['b1', 'b2', 'b3']) add(name, { interactive: false });
  await settle();
  // L3 waits because two heavy jobs fill the room for photos. With four running, b3 may not take
  // the fifth place, as it is background work.
  expect(started).toEqual(['L1', 'L2', 'b1', 'b2']);
  add('seen');
  await settle();
  expect(started.at(-1)).toBe('seen');
  await end('L1');
  expect(started.at(-1)).toBe('L3');
});

test('slow drawings leave room for other drawings, and both for photos', async () => {
  const { add, started } = setUp();
  for (const workload of ['slow drawing', 'drawing', 'heavy'] as const) {
    for (const number of [1, 2, 3]) add(`${workload} ${number}`, { workload });
  }
  await settle();
  // One slow drawing, two drawings and two heavy photos make five, the limit for all kinds
  // together.
  expect(started).toEqual(['slow drawing 1', 'drawing 1', 'drawing 2', 'heavy 1', 'heavy 2']);
});

test("the page's order decides among equals, and quitting answers everything that waits", async () => {
  const { queue, add, end, started, state } = setUp();
  for (const name of ['1', '2', '3', '4', '5']) add(name);
  const waiting = ['a', 'b', 'c'].map((name) => add(name));
  queue.setPriorityOrder(['c', 'a']);
  await settle();
  await end('1');
  expect(started.at(-1)).toBe('c');
  state.quitting = true;
  await end('2');
  // c already runs and is left out; a and b never started and get null.
  expect(await Promise.all(waiting.slice(0, 2))).toEqual([null, null]);
});
