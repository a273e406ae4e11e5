import { inSlices } from '../records/slices.ts';

/**
 * Runs the task over the items in order, with at most so many at a time, and answers how each one ended. A failed
 * one stops no other.
 */
export async function runBoundedBatch<Item, Result>(
  items: readonly Item[],
  task: (item: Item, index: number) => Promise<Result>,
  concurrency = Math.max(1, items.length),
): Promise<PromiseSettledResult<Result>[]> {
  if (!Number.isInteger(concurrency) || concurrency < 1) throw new Error('Invalid batch concurrency.');
  const results: PromiseSettledResult<Result>[] = [];
  const entries = items.entries();
  const work = async () => {
    // All workers take from the same list.
    for (const [index, item] of entries) {
      results[index] = await task(item, index).then(
        (value) => ({ status: 'fulfilled', value }),
        (reason: unknown) => ({ status: 'rejected', reason }),
      );
    }
  };
  const workers: Promise<void>[] = [];
  // Each sends a request: hundreds in one go would keep the page from drawing.
  await inSlices(items.slice(0, concurrency), () => void workers.push(work()));
  await Promise.all(workers);
  return results;
}
