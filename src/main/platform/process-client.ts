import { fork } from 'node:child_process';
import { createSlots } from './slots.ts';
import type { WorkerAnswer, WorkerQuestion } from './worker-client.ts';

interface ProcessLimits {
  /** For one question: then its process is killed, and the question fails. */
  limitMs: number;
  /** How many questions are worked on at a time. */
  processes: number;
}

interface Helper<Q, A> {
  isRunning(): boolean;
  ask(question: Q): Promise<A>;
}

/**
 * Asks a script in processes of its own: unlike a thread, a process can be ended in the middle of a system library's
 * work. They start with the first questions, and end with this program.
 */
export function createProcessClient<Q, A>(script: string, limits: ProcessLimits): (question: Q) => Promise<A> {
  const inSlot = createSlots(limits.processes);
  const idle: Helper<Q, A>[] = [];
  return (question) =>
    inSlot(async () => {
      let helper = idle.pop();
      while (helper && !helper.isRunning()) helper = idle.pop();
      helper ??= startHelper<Q, A>(script, limits.limitMs);
      try {
        return await helper.ask(question);
      } finally {
        if (helper.isRunning()) idle.push(helper);
      }
    });
}

function startHelper<Q, A>(script: string, limitMs: number): Helper<Q, A> {
  // Flags of this process, such as a debugger's port, are not for others.
  const child = fork(script, [], { serialization: 'advanced', execArgv: [] });
  child.unref();
  child.channel?.unref();
  let isRunning = true;
  let stopWaiting = () => {};
  let open: { resolve(answer: A): void; reject(error: Error): void } | null = null;
  const end = (reason: string) => {
    isRunning = false;
    open?.reject(new Error(reason));
  };
  child.on('message', (message: WorkerAnswer<A>) => {
    if ('error' in message) open?.reject(new Error(message.error));
    else open?.resolve(message.answer);
  });
  child.on('error', ({ message }) => end(message));
  child.on('exit', (code, signal) => end(`A helper process has ended (${signal ?? code}).`));
  return {
    isRunning: () => isRunning,
    ask: (question) =>
      new Promise<A>((resolve, reject) => {
        open = { resolve, reject };
        const timer = setTimeout(() => {
          end(`It took longer than ${limitMs / 1000} seconds.`);
          child.kill('SIGKILL');
        }, limitMs);
        child.send({ id: 0, question } satisfies WorkerQuestion<Q>, (error) => error && end(error.message));
        stopWaiting = () => clearTimeout(timer);
      }).finally(() => stopWaiting()),
  };
}
