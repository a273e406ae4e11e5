/*
 * Runs uploads inside a worker thread and speaks for them to the thread that started it. Commands
 * come in as messages: a speed limit, answers, a new order or a stop. Each order becomes one
 * upload whose callbacks go back as batched calls under its number, with the result or error
 * closing the last batch. Stage changes alone wait for an answer, matched by question number.
 */
import { parentPort, threadId } from 'node:worker_threads';
import type { ServerClients } from './connect.ts';
import {
  type Answer,
  AnsweredWithError,
  packError,
  type TransferCall,
  type TransferCommand,
  type TransferNews,
  type TransferOrder,
} from './transfer-messages.ts';
import { createTransfers } from './transfers.ts';
import type { TransferClient } from './types.ts';

/** Progress that nobody waits for: servers confirm hundreds of blocks a second. */
const PROGRESS_PAUSE_MS = 100;

/** The other side of `createTransferThread`. */
export function serveTransfers(clients: Partial<ServerClients> = {}): void {
  const transfers = createTransfers(clients);
  const running = new Map<number, { client?: TransferClient; pausing: AbortController }>();
  const questions = new Map<number, { resolve(): void; reject(reason: Error): void }>();
  // No thread uses a number of another one: answers to one that has died may still come.
  let lastQuestion = threadId * 1_000_000_000;

  // The FTP client asks for one with each command, and none ever leaves this thread.
  Error.stackTraceLimit = 0;
  const post = (news: TransferNews) => parentPort?.postMessage(news);

  parentPort?.on('message', (command: TransferCommand) => {
    if ('speedLimit' in command) return transfers.setUploadSpeedLimit(command.speedLimit);
    if ('answers' in command) return command.answers.forEach(settle);
    if ('order' in command) return void run(command.upload, command.order);
    // An upload that has ended is no longer in the map, so a late stop does nothing.
    const upload = running.get(command.upload);
    if (command.stop === 'pause') upload?.pausing.abort();
    else upload?.client?.close();
  });

  function settle({ question, isRefused }: Answer): void {
    // Taken out before it is settled; an answer to an unknown question is ignored.
    const asked = questions.get(question);
    questions.delete(question);
    if (isRefused) asked?.reject(new AnsweredWithError());
    else asked?.resolve();
  }

  async function run(upload: number, order: TransferOrder): Promise<void> {
    const { tell, ask, flush } = createCalls((calls, end) => post({ upload, calls, ...(end && { end }) }));
    const pausing = new AbortController();
    let toldAt = 0;
    running.set(upload, { pausing });
    try {
      const result = await transfers.uploadToAgency({
        ...order,
        signal: pausing.signal,
        // The entry is replaced with the same controller, so a pause still reaches the signal
        // given to this upload.
        onClient: (client) => void running.set(upload, { client, pausing }),
        onLog: (...values) => tell({ name: 'onLog', values }),
        onResume: (...values) => tell({ name: 'onResume', values }),
        onStage: (...values) => ask({ name: 'onStage', values }),
        onProgress(bytes) {
          const now = Date.now();
          // With news at 0, 40 and 120 ms, the second is dropped. The final size is always told,
          // however soon it comes.
          if (bytes < order.job.fileSizeBytes && now - toldAt < PROGRESS_PAUSE_MS) return;
          toldAt = now;
          tell({ name: 'onProgress', values: [bytes] });
        },
      });
      flush({ result });
    } catch (error) {
      flush({ error: packError(error) });
    } finally {
      running.delete(upload);
    }
  }

  /** What is told in one go arrives in one go. */
  function createCalls(send: (calls: TransferCall[], end?: TransferNews['end']) => void) {
    let calls: TransferCall[] = [];
    // Calls still waiting go out together with the end, so none arrives after it. The microtask
    // queued for them then finds the list empty and sends nothing.
    const flush = (end?: TransferNews['end']) => {
      if (calls.length > 0 || end) send(calls, end);
      calls = [];
    };
    const tell = (call: TransferCall) => {
      // Only the first call of a batch queues a flush; those made before it runs join the same
      // message.
      if (calls.length === 0) queueMicrotask(flush);
      calls.push(call);
    };
    const ask = (call: TransferCall) => {
      // In thread 3 the first question is 3,000,000,001.
      const question = ++lastQuestion;
      const answer = new Promise<void>((resolve, reject) => {
        questions.set(question, { resolve, reject });
      });
      // A transfer that has failed waits for none.
      answer.catch(() => {});
      tell({ ...call, question });
      return answer;
    };
    return { tell, ask, flush };
  }
}
