import { expect, test } from 'vitest';
import { runBoundedBatch } from './bounded-batch.ts';
import { summarizeGenerationStages } from './stage-summary.ts';

test('a batch runs in order, no more at a time than allowed, and past failures', async () => {
  let running = 0;
  let most = 0;
  const started: number[] = [];
  const results = await runBoundedBatch(
    [0, 1, 2, 3, 4],
    async (item, index) => {
      started.push(index);
      most = Math.max(most, ++running);
      await new Promise((resolve) => setTimeout(resolve, item === 0 ? 5 : 0));
      running--;
      if (item === 1) throw new Error('no');
      return item * 2;
    },
    2,
  );
  expect([started, most]).toEqual([[0, 1, 2, 3, 4], 2]);
  expect(results.map((result) => (result.status === 'fulfilled' ? result.value : 'failed'))).toEqual([
    0,
    'failed',
    4,
    6,
    8,
  ]);
  expect(await runBoundedBatch([], async () => 1)).toEqual([]);
  for (const wrong of [0, 1.5, '2' as never]) {
    await expect(runBoundedBatch([1], async () => 1, wrong)).rejects.toThrow('Invalid batch concurrency.');
  }
});

test('generations are counted by what is being done', () => {
  const stages = ['rate_wait', 'queued', 'completed', 'thinking', 'failed', 'generating_getty', ''];
  const states = [...stages.map((stage) => ({ status: 'generating' as const, stage })), { status: 'error' as const }];
  const { total, stages: counted } = summarizeGenerationStages(states);
  expect([total, counted.map(({ label, count }) => `${label}: ${count}`)]).toEqual([
    6,
    ['Queued: 3', 'Processing: 1', 'Getty keywords: 1', 'Saving: 1'],
  ]);
});
