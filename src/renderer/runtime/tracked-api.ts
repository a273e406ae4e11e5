import type { WorkspaceApi } from '../../shared/bridge/workspace.ts';
import { createMetadataSync } from './metadata-sync.ts';

type Operation = (...args: unknown[]) => unknown;

/** The bridge with its subscriptions counted and its metadata saves put in order; each save is noted as it begins. */
export function createTrackedApi(
  bridge: WorkspaceApi,
  noteSave: (path: string) => void = () => {},
): { api: WorkspaceApi; dispose(): void } {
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

  const ordered = orderedOperations(bridge, noteSave);
  const operations = new Map<PropertyKey, Operation>();

  function operation(name: PropertyKey, call: Operation): Operation {
    const run = ordered[String(name)] ?? call;
    const isSubscription = String(name).startsWith('on');
    return (...args) => {
      const result = run(...args);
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

/** The calls that do not go straight to the bridge. */
function orderedOperations(bridge: WorkspaceApi, noteSave: (path: string) => void): Record<string, Operation> {
  const sync = createMetadataSync(bridge);
  const saveMetadata = (...args: Parameters<WorkspaceApi['saveAssetMetadata']>) => {
    if (args[0]?.path) noteSave(args[0].path);
    return sync.save(args[0], () => bridge.saveAssetMetadata(...args));
  };
  const saveState = (...args: Parameters<WorkspaceApi['saveAssetState']>) => {
    if (args[0]?.path) noteSave(args[0].path);
    const save = () => bridge.saveAssetState(...args);
    return args[1]?.preserveMetadataKeys?.length ? sync.save(args[0], save) : save();
  };
  return {
    saveAssetMetadata: saveMetadata,
    saveAssetState: saveState,
    onMetadataUpdated: sync.subscribe,
  } as Record<string, Operation>;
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
