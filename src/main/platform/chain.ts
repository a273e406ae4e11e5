/** Runs one step after the other, in the order asked for; a failed step doesn't stop those behind it. */
export function createChain(): <Result>(step: () => Promise<Result>) => Promise<Result> {
  let last: Promise<unknown> = Promise.resolve();
  return (step) => {
    const run = last.then(step);
    last = run.catch(() => {});
    return run;
  };
}
