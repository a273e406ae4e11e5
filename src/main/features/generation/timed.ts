/** Adds to a step what it has taken, also when it fails. */
export async function timed<Step extends string, Result>(
  spent: Record<Step, number>,
  step: Step,
  work: () => Promise<Result>,
): Promise<Result> {
  const started = performance.now();
  try {
    return await work();
  } finally {
    spent[step] += performance.now() - started;
  }
}
