/** Nobody waits for what was stopped. */
export async function untilAborted<T>(work: Promise<T>, signal: AbortSignal): Promise<T> {
  work.catch(() => {});
  let stop = () => {};
  const aborted = new Promise<never>((_resolve, reject) => {
    stop = () => reject(signal.reason);
    signal.addEventListener('abort', stop, { once: true });
  });
  try {
    return await Promise.race([work, aborted]);
  } finally {
    // `once` removes the listener only after an abort. A signal that outlives many calls would
    // otherwise gather one for each.
    signal.removeEventListener('abort', stop);
  }
}
