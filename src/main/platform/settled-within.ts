/** Waits for all of it, whatever comes of it, but no longer than this. */
export async function settledWithin(work: Promise<unknown>[], limitMs: number): Promise<void> {
  if (work.length === 0) return;
  await Promise.race([Promise.allSettled(work), new Promise((resolve) => setTimeout(resolve, limitMs).unref())]);
}
