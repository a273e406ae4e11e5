import type { Worker } from 'node:worker_threads';
import { errorText } from '../../../shared/values.ts';
import { ServerError } from './server-connection.ts';
import {
  type Answer,
  type TransferCall,
  type TransferCommand,
  type TransferNews,
  unpackError,
} from './transfer-messages.ts';
import type { TransferOptions, TransferResult, Transfers } from './types.ts';

interface RunningUpload {
  options: TransferOptions;
  /** The last error with which `options` has answered. */
  answered?: unknown;
  resolve(result: TransferResult): void;
  reject(reason: unknown): void;
}

/**
 * The transfers on a thread of their own: reading and sending files would take half of the program's time. The thread
 * starts with the first file and ends with the program. When it dies, its transfers fail as by a lost connection, and
 * the next one starts a new thread.
 */
export function createTransferThread(startThread: () => Worker): Transfers {
  const uploads = new Map<number, RunningUpload>();
  let lastUpload = 0;
  let answers: Answer[] = [];
  let speedLimit: unknown = 0;
  let thread: Worker | null = null;

  const post = (command: TransferCommand) => thread?.postMessage(command);

  function start(): Worker {
    const started = startThread();
    started.on('message', receive);
    started.on('error', (error) => console.warn('The transfers have failed:', errorText(error)));
    // It follows every error.
    started.on('exit', () => {
      thread = null;
      for (const { reject } of uploads.values()) {
        reject(new ServerError('lost', 'The transfers have ended unexpectedly.', 'ECONNRESET'));
      }
      uploads.clear();
    });
    // Last: a listener for messages keeps the program alive again.
    started.unref();
    started.postMessage({ speedLimit } satisfies TransferCommand);
    return started;
  }

  function receive({ upload: id, calls, end }: TransferNews): void {
    const upload = uploads.get(id);
    if (!upload) return;
    for (const call of calls) void hear(upload, call);
    if (!end) return;
    uploads.delete(id);
    if ('result' in end) upload.resolve(end.result);
    else upload.reject(end.error.isAnswer ? upload.answered : unpackError(end.error));
  }

  /** Waking the thread takes its time: what is answered in one go arrives in one go. */
  function answer(given: Answer): void {
    answers.push(given);
    if (answers.length > 1) return;
    process.nextTick(() => {
      post({ answers });
      answers = [];
    });
  }

  async function hear(upload: RunningUpload, { name, values, question }: TransferCall): Promise<void> {
    const call = upload.options[name] as ((...values: unknown[]) => unknown) | undefined;
    let isRefused = false;
    try {
      await call?.(...values);
    } catch (error) {
      upload.answered = error;
      isRefused = true;
    }
    if (question !== undefined) answer({ question, isRefused });
  }

  return {
    getReady() {
      thread ??= start();
    },
    setUploadSpeedLimit(megabytesPerSecond) {
      if (megabytesPerSecond === speedLimit) return;
      speedLimit = megabytesPerSecond;
      post({ speedLimit });
    },
    async uploadToAgency(options) {
      const { job, credentials, remoteName, remoteFolder = null, known = {}, isHeld = false, ending, signal } = options;
      const id = ++lastUpload;
      const pause = () => post({ upload: id, stop: 'pause' });
      thread ??= start();
      const result = new Promise<TransferResult>((resolve, reject) => {
        uploads.set(id, { options, resolve, reject });
      });
      post({
        upload: id,
        order: { job, credentials, remoteName, remoteFolder, known, isHeld, ...(ending && { ending }) },
      });
      options.onClient({ close: () => post({ upload: id, stop: 'close' }) });
      signal?.addEventListener('abort', pause, { once: true });
      if (signal?.aborted) pause();
      try {
        return await result;
      } finally {
        signal?.removeEventListener('abort', pause);
      }
    },
  };
}
