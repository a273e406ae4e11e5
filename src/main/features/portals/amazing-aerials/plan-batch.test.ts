/*
 * Checks how planBatch fills a batch by folder, with queues that name files only by their paths.
 */
import { expect, test } from 'vitest';
import { planBatch } from './plan-batch.ts';

const files = (folder: string, count: number) =>
  Array.from({ length: count }, (_, index) => ({ sourcePath: `/${folder}/${index}.mp4` }));

// Under a limit of 200, 150 files leave no room for the folder of 100, but the later 50 still fit
// exactly. A first folder of 250 is cut to 200.
test.each([
  { queue: { a: 150, b: 100, c: 50 }, batch: { a: 150, c: 50 } },
  { queue: { a: 250, b: 1 }, batch: { a: 200 } },
])('folders go together: $queue becomes $batch', ({ queue, batch }) => {
  const all = Object.entries(queue).flatMap(([folder, count]) => files(folder, count));
  expect(planBatch(all)).toEqual(Object.entries(batch).flatMap(([folder, count]) => files(folder, count)));
});

test('a folder is put together from wherever its files stand in the queue', () => {
  // The second entry has both paths: `sourcePath` wins, so it belongs to /b and comes last.
  const queue = [
    { filePath: '/a/1.mp4' },
    { sourcePath: '/b/1.mp4', filePath: '/a/x.mp4' },
    { sourcePath: '/a/2.mp4' },
  ];
  expect(planBatch(queue)).toEqual([queue[0], queue[2], queue[1]]);
});
