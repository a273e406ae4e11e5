import { parentPort } from 'node:worker_threads';
import { errorText } from '../../shared/values.ts';
import { LOADED, type WorkerAnswer, type WorkerQuestion } from './worker-client.ts';

/**
 * The other side of `createWorkerClient` and `createProcessClient`: answers each question, one after another, or all
 * `atOnce`.
 */
export function answerQuestions<Q, A>(answerTo: (question: Q) => A | Promise<A>, { atOnce = false } = {}): void {
  let previous: Promise<unknown> = Promise.resolve();
  const reply = (message: WorkerAnswer<A>) => {
    if (parentPort) parentPort.postMessage(message);
    else process.send?.(message);
  };
  (parentPort ?? process).on('message', ({ id, question }: WorkerQuestion<Q>) => {
    previous = (atOnce ? Promise.resolve() : previous).then(async () => {
      try {
        reply({ id, answer: await answerTo(question) });
      } catch (error) {
        reply({ id, error: errorText(error) });
      }
    });
  });
  if (!parentPort) process.send?.(LOADED);
}

/** The thread ends once it has answered. */
export function endThread(): void {
  setImmediate(() => parentPort?.close());
}
