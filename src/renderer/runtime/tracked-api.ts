import type { WorkspaceApi } from '../../shared/bridge/workspace.ts';

type Operation = (...args: unknown[]) => unknown;

/** The bridge with its subscriptions counted: they end with the page. */
export function createTrackedApi(bridge: WorkspaceApi): { api: WorkspaceApi; dispose(): void } {
  const cleanups = new Set<() => void>();
  let disposed = false;

  function track(unsubscribe: () => void): () => void {
    const cleanup = () => {
      if (cleanups.delete(cleanup)) unsubscribe();
    };
    cleanups.add(cleanup);
    if (disposed) cleanup();
    return cleanup;
  }

  const operations = new Map<PropertyKey, Operation>();

  function operation(name: PropertyKey, call: Operation): Operation {
    const isSubscription = String(name).startsWith('on');
    return (...args) => {
      const result = call(...args);
      return isSubscription && typeof result === 'function' ? track(result as () => void) : result;
    };
  }

  const api = new Proxy({} as WorkspaceApi, {
    get(_, name) {
      const member: unknown = Reflect.get(bridge, name);
      if (typeof member !== 'function') return member;
      const known = operations.get(name) ?? operation(name, member.bind(bridge));
      operations.set(name, known);
      return known;
    },
    has: (_, name) => name in bridge,
  });

  return {
    api,
    dispose() {
      if (disposed) return;
      disposed = true;
      runAll([...cleanups]);
    },
  };
}

function runAll(cleanups: (() => void)[]): void {
  const errors: unknown[] = [];
  for (const cleanup of cleanups) {
    try {
      cleanup();
    } catch (error) {
      errors.push(error);
    }
  }
  if (errors.length > 0) console.error(new AggregateError(errors, 'Renderer subscription cleanup failed:'));
}
