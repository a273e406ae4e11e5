import { Worker } from 'node:worker_threads';

/** What a worker script receives and answers. */
export interface WorkerQuestion<Q> {
  id: number;
  question: Q;
}
/** A process says so before its first answer; questions to a thread wait by themselves. */
export const LOADED = 'loaded';
export type WorkerAnswer<A> = { id: number; answer: A } | { id: number; error: string };

/**
 * Asks a script on a thread of its own, which starts with the first question and never keeps the program
 * alive. When the thread dies, its open questions fail and the next one starts a new thread.
 */
export function createWorkerClient<Q, A>(script: string, workerData?: unknown): (question: Q) => Promise<A> {
  let current: ((question: Q) => Promise<A>) | null = null;
  return (question) => {
    current ??= start<Q, A>(script, workerData, () => {
      current = null;
    });
    return current(question);
  };
}

function start<Q, A>(script: string, workerData: unknown, onEnd: () => void): (question: Q) => Promise<A> {
  const waiting = new Map<number, { resolve(answer: A): void; reject(error: Error): void }>();
  let lastId = 0;
  let failure: Error | null = null;
  const worker = new Worker(script, { workerData });
  worker.on('message', (message: WorkerAnswer<A>) => {
    const asked = waiting.get(message.id);
    waiting.delete(message.id);
    if ('error' in message) asked?.reject(new Error(message.error));
    else asked?.resolve(message.answer);
  });
  worker.on('error', (error: Error) => {
    failure = error;
  });
  // It follows every error, and only then no answer can come any more.
  worker.on('exit', (code) => {
    onEnd();
    for (const { reject } of waiting.values()) reject(failure ?? new Error(`A worker ended with code ${code}.`));
  });
  // Last: a listener for messages keeps the program alive again.
  worker.unref();
  return (question) =>
    new Promise((resolve, reject) => {
      const id = ++lastId;
      waiting.set(id, { resolve, reject });
      worker.postMessage({ id, question } satisfies WorkerQuestion<Q>);
    });
}
