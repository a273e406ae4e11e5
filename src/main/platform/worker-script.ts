import { parentPort } from 'node:worker_threads';
import { errorText } from '../../shared/values.ts';
import type { WorkerAnswer, WorkerQuestion } from './worker-client.ts';

/** The worker's side of `createWorkerClient`: answers each question, one after another. */
export function answerQuestions<Q, A>(answerTo: (question: Q) => A | Promise<A>): void {
  let previous: Promise<unknown> = Promise.resolve();
  parentPort?.on('message', ({ id, question }: WorkerQuestion<Q>) => {
    previous = previous.then(async () => {
      const reply = (message: WorkerAnswer<A>) => parentPort?.postMessage(message);
      try {
        reply({ id, answer: await answerTo(question) });
      } catch (error) {
        reply({ id, error: errorText(error) });
      }
    });
  });
}

/** The thread ends once it has answered. */
export function endThread(): void {
  setImmediate(() => parentPort?.close());
}
