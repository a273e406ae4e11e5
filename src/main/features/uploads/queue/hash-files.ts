import { createWorkerClient } from '../../../platform/worker-client.ts';

export type HashFile = (path: string, signal?: AbortSignal) => Promise<string>;

const WORKERS = 2;

/** `hashFile` on threads of their own: a long video would slow the program down for seconds. */
export function createHashWorkers(script: string): HashFile {
  const workers = Array.from({ length: WORKERS }, () => ({
    ask: createWorkerClient<string, string>(script),
    waiting: 0,
  }));
  return async (path, signal) => {
    signal?.throwIfAborted();
    const worker = workers.reduce((one, other) => (other.waiting < one.waiting ? other : one));
    worker.waiting++;
    const answer = worker.ask(path).finally(() => {
      worker.waiting--;
    });
    return signal ? untilAborted(answer, signal) : answer;
  };
}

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
    signal.removeEventListener('abort', stop);
  }
}
