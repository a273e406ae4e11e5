import type { PortalError } from './types.ts';

/** The end of one batch: the first cause counts, and after it nothing more is done at the portal. */
export interface Ending {
  end(cause: PortalError): void;
  cause(): PortalError | null;
  /** Fails with the cause, if there is one. */
  check(): void;
  /** Does one step of the batch. Fails with the cause as soon as there is one, and then starts nothing. */
  step<T>(work: () => Promise<T>): Promise<T>;
  pause(ms: number): Promise<void>;
}

export function createEnding(): Ending {
  let cause: PortalError | null = null;
  let reject = (_cause: PortalError) => {};
  const ended = new Promise<never>((_resolve, onEnd) => {
    reject = onEnd;
  });
  ended.catch(() => {});

  const check = () => {
    if (cause) throw cause;
  };
  const step: Ending['step'] = async (work) => {
    check();
    const value = await Promise.race([work(), ended]);
    check();
    return value;
  };
  return {
    end: (next) => {
      if (cause) return;
      cause = next;
      reject(next);
    },
    cause: () => cause,
    check,
    step,
    pause: async (ms) => {
      let timer: NodeJS.Timeout | undefined;
      const time = () =>
        new Promise<void>((resolve) => {
          timer = setTimeout(resolve, ms);
        });
      await step(time).finally(() => clearTimeout(timer));
    },
  };
}

/** Answers a function that stops listening. */
export function onAbort(signal: AbortSignal, listener: () => void): () => void {
  if (signal.aborted) listener();
  else signal.addEventListener('abort', listener, { once: true });
  return () => signal.removeEventListener('abort', listener);
}
