/**
 * Waits for all of it, whatever comes of it, but no longer than this. Threads do not keep the program alive: the timer
 * does, or it would end while it waits for them.
 */
export async function settledWithin(work: Promise<unknown>[], limitMs: number): Promise<void> {
  if (work.length === 0) return;
  let timer: NodeJS.Timeout | undefined;
  const limit = new Promise((resolve) => {
    timer = setTimeout(resolve, limitMs);
  });
  await Promise.race([Promise.allSettled(work), limit]);
  clearTimeout(timer);
}
