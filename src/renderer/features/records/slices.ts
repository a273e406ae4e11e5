const SLICE_MS = 8;

/** Runs a step for each item without keeping the page from drawing and answering. */
export async function inSlices<Item>(items: Iterable<Item>, step: (item: Item) => void): Promise<void> {
  let end = performance.now() + SLICE_MS;
  for (const item of items) {
    if (performance.now() > end) {
      await nextTask();
      end = performance.now() + SLICE_MS;
    }
    step(item);
  }
}

/** Runs an asynchronous step for each item, a few at a time. */
export async function withWorkers<Item>(
  items: readonly Item[],
  workers: number,
  step: (item: Item) => Promise<void>,
): Promise<void> {
  const rest = items.values();
  const work = async () => {
    for (const item of rest) await step(item);
  };
  await Promise.all(Array.from({ length: workers }, work));
}

function nextTask(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve));
}
