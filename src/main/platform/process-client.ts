import { fork } from 'node:child_process';
import { createSlots } from './slots.ts';
import { LOADED, type WorkerAnswer, type WorkerQuestion } from './worker-client.ts';

interface Helper<Q, A> {
  isRunning(): boolean;
  ask(question: Q, limitMs: number): Promise<A>;
}

/** The answer to a question whose process was killed at its limit. */
export class TookTooLong extends Error {}

/**
 * Asks a script in processes of its own: unlike a thread, a process can be ended in the middle of a system library's
 * work. They start with the first questions, and end with this program. A question that is not answered within its time
 * fails with `TookTooLong`; until the script is loaded, no time counts.
 */
export function createProcessClient<Q, A>(script: string, processes: number) {
  const inSlot = createSlots(processes);
  const idle: Helper<Q, A>[] = [];
  return (question: Q, limitMs: number): Promise<A> =>
    inSlot(async () => {
      let helper = idle.pop();
      while (helper && !helper.isRunning()) helper = idle.pop();
      helper ??= startHelper<Q, A>(script);
      try {
        return await helper.ask(question, limitMs);
      } finally {
        if (helper.isRunning()) idle.push(helper);
      }
    });
}

function startHelper<Q, A>(script: string): Helper<Q, A> {
  // Flags of this process, such as a debugger's port, are not for others.
  const child = fork(script, [], { serialization: 'advanced', execArgv: [] });
  child.unref();
  child.channel?.unref();
  let isRunning = true;
  let stopWaiting = () => {};
  let open: { resolve(answer: A): void; reject(error: Error): void } | null = null;
  const end = (reason: Error) => {
    isRunning = false;
    open?.reject(reason);
  };
  const loaded = new Promise((resolve) => child.once('message', resolve));
  child.on('message', (message: WorkerAnswer<A> | typeof LOADED) => {
    if (message === LOADED) return;
    if ('error' in message) open?.reject(new Error(message.error));
    else open?.resolve(message.answer);
  });
  child.on('error', end);
  child.on('exit', (code, signal) => end(new Error(`A helper process has ended (${signal ?? code}).`)));
  return {
    isRunning: () => isRunning,
    ask: (question, limitMs) =>
      new Promise<A>((resolve, reject) => {
        open = { resolve, reject };
        void loaded.then(() => {
          if (!isRunning) return;
          const timer = setTimeout(() => {
            end(new TookTooLong(`It took longer than ${limitMs / 1000} seconds.`));
            child.kill('SIGKILL');
          }, limitMs);
          stopWaiting = () => clearTimeout(timer);
          child.send({ id: 0, question } satisfies WorkerQuestion<Q>, (error) => error && end(error));
        });
      }).finally(() => stopWaiting()),
  };
}
