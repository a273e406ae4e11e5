interface Consumer {
  interactive: boolean;
}

interface PreviewConsumers {
  /** Counts a caller in until it is released or its signal aborts. */
  join(key: string, options: { signal?: AbortSignal | undefined; interactive?: boolean | undefined }): () => void;
  has(key: string): boolean;
  interactive(key: string): boolean;
}

/** Who is waiting for which picture: work that nobody waits for any more is never started. */
export function createPreviewConsumers(): PreviewConsumers {
  const groups = new Map<string, Set<Consumer>>();
  return {
    join: (key, { signal, interactive = false }) => {
      const consumer = { interactive };
      const group = groups.get(key) ?? new Set();
      groups.set(key, group.add(consumer));
      const release = () => {
        signal?.removeEventListener('abort', release);
        group.delete(consumer);
        if (group.size === 0 && groups.get(key) === group) groups.delete(key);
      };
      if (signal?.aborted) release();
      else signal?.addEventListener('abort', release, { once: true });
      return release;
    },
    has: (key) => groups.has(key),
    interactive: (key) => isInteractive(groups.get(key)),
  };
}

const isInteractive = (group: ReadonlySet<Consumer> | undefined): boolean =>
  [...(group ?? [])].some(({ interactive }) => interactive);

/** The result, or null as soon as the caller gives up. */
export function resultOrAbort<T>(result: Promise<T>, signal: AbortSignal | undefined): Promise<T | null> {
  if (!signal) return result;
  if (signal.aborted) return Promise.resolve(null);
  return new Promise((resolve, reject) => {
    const giveUp = () => resolve(null);
    signal.addEventListener('abort', giveUp, { once: true });
    result.then(resolve, reject).finally(() => signal.removeEventListener('abort', giveUp));
  });
}
