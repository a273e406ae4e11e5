import { type ChildProcess, fork } from 'node:child_process';
import type { AssetMetadata } from '../../../shared/records/asset.ts';
import type { GettyLibraryStatus, GettyValidation } from '../../../shared/records/keyword.ts';
import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import { createLineCollector, createRotatingLog } from '../../diagnostics/rotating-log.ts';

export interface GettyMethods {
  status: { payload: object; result: GettyLibraryStatus };
  complete: { payload: { prefix: string; limit?: number }; result: string[] };
  validate: { payload: { metadata: AssetMetadata }; result: GettyValidation };
}

export interface GettyWorkerRequest {
  id: number;
  method: keyof GettyMethods;
  payload?: unknown;
}
export type GettyWorkerAnswer = { id: number; result: unknown } | { id: number; error: string };

/** The environment variable that tells the worker its dictionary. */
export const GETTY_OPTIONS = 'FERLANE_GETTY_OPTIONS';

export interface GettyKeywordService {
  /** Fails with what the worker objects to, or when it does not answer in time. */
  request<Name extends keyof GettyMethods>(
    method: Name,
    payload?: GettyMethods[Name]['payload'],
    options?: { timeout?: number },
  ): Promise<GettyMethods[Name]['result']>;
  close(): Promise<void>;
}

interface Options {
  workerScript: string;
  libraryPath: string;
  logPath: string;
}

interface Pending {
  resolve(result: never): void;
  reject(error: Error): void;
}

interface Worker {
  process: ChildProcess;
  pending: Map<number, Pending>;
  /** Why the next request needs another worker. */
  failure: Error | null;
  fail(error: Error): void;
}

/** Getty's dictionary in a process of its own; one that hangs or dies is replaced with the next request. */
export function createGettyKeywordService(options: Options): GettyKeywordService {
  let worker = startWorker(options);
  let isClosed = false;
  let lastId = 0;
  return {
    request: (method, payload, { timeout = 5000 } = {}) => {
      if (isClosed) return Promise.reject(new Error('The Getty dictionary is closed.'));
      if (worker.failure) worker = startWorker(options);
      const asked = worker;
      const id = ++lastId;
      return new Promise((resolve, reject) => {
        const late = () => {
          const seconds = Math.round(timeout / 1000);
          asked.fail(new Error(ui`The Getty dictionary did not answer within ${seconds} seconds. Please try again.`));
          asked.process.kill('SIGKILL');
        };
        const timer = setTimeout(late, timeout);
        const settle =
          <T>(settled: (value: T) => void) =>
          (value: T) => {
            clearTimeout(timer);
            settled(value);
          };
        asked.pending.set(id, { resolve: settle(resolve), reject: settle(reject) });
        // A worker that has just died tells so itself.
        asked.process.send({ id, method, payload } satisfies GettyWorkerRequest, () => {});
      });
    },
    close: async () => {
      isClosed = true;
      const { process } = worker;
      if (process.exitCode !== null || process.signalCode !== null || process.pid === undefined) return;
      const ended = new Promise<void>((resolve) => process.once('exit', () => resolve()));
      process.kill();
      await ended;
    },
  };
}

function startWorker({ workerScript, libraryPath, logPath }: Options): Worker {
  const log = createRotatingLog(logPath);
  const child = fork(workerScript, [], {
    silent: true,
    env: { ...process.env, [GETTY_OPTIONS]: JSON.stringify({ libraryPath }) },
  });
  const pending: Worker['pending'] = new Map();
  const worker: Worker = {
    process: child,
    pending,
    failure: null,
    fail: (error) => {
      worker.failure ??= error;
      for (const { reject } of pending.values()) reject(error);
      pending.clear();
    },
  };
  // Nobody reads it, but a full pipe would stop the worker.
  child.stdout?.resume();
  const lines = createLineCollector((line) => log.write(line, '[stderr] '));
  child.stderr?.setEncoding('utf8').on('data', lines.write).on('end', lines.end);
  child.on('message', (answer: GettyWorkerAnswer) => {
    const asked = pending.get(answer.id);
    pending.delete(answer.id);
    if ('error' in answer) asked?.reject(new Error(answer.error));
    else asked?.resolve(answer.result as never);
  });
  child.on('error', (error) => {
    log.write(`Worker error: ${errorText(error)}`, '[worker] ');
    worker.fail(error);
  });
  child.on('exit', (code) => {
    log.write(`Worker exited (code ${code ?? 'unknown'}).`, '[worker] ');
    worker.fail(new Error(ui('The Getty dictionary stopped unexpectedly. Please try again.')));
  });
  return worker;
}
