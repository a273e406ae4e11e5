import type { WorkspaceApi } from '../../shared/bridge/workspace.ts';
import type { AssetRecord, MetadataUpdate } from '../../shared/records/asset.ts';

type Listener = (update: MetadataUpdate) => void;

interface PathState {
  /** Saves of this path that have not answered yet. */
  pending: number;
  /** Number of the latest save started here. */
  request: number;
  /** The highest revision this window knows. */
  revision: number;
  /** The last revision handed to the listeners. */
  delivered: number;
  update: MetadataUpdate | null;
  delivery: MetadataUpdate | null;
}

interface MetadataSync {
  subscribe(listener: Listener): () => void;
  /** Runs the bridge's save at once; a result overtaken by a later save here comes back as superseded. */
  save<Result>(asset: Pick<AssetRecord, 'path'> | null | undefined, invoke: () => Promise<Result>): Promise<Result>;
}

/** Holds incoming updates of a file while this window saves it, and drops those that are older than the save. */
export function createMetadataSync(api: Pick<WorkspaceApi, 'onMetadataUpdated'>): MetadataSync {
  const states = new Map<string, PathState>();
  const listeners = new Set<Listener>();
  let unsubscribe: (() => void) | null = null;

  function stateOf(path: string): PathState {
    let state = states.get(path);
    if (!state) {
      state = { pending: 0, request: 0, revision: 0, delivered: 0, update: null, delivery: null };
      states.set(path, state);
    }
    return state;
  }

  function receive(update: MetadataUpdate): void {
    const state = stateOf(update.path);
    if (state.pending === 0) deliver(state, update);
    else hold(state, update);
  }

  function deliver(state: PathState, update: MetadataUpdate): void {
    const revision = revisionOf(update);
    if (revision !== null) {
      if (revision < state.revision || revision <= state.delivered) return;
      state.revision = revision;
      state.delivered = revision;
    }
    for (const listener of [...listeners]) notify(listener, update);
  }

  function settle(state: PathState): void {
    state.pending -= 1;
    if (state.pending > 0) return;
    const held = [state.update, state.delivery];
    state.update = null;
    state.delivery = null;
    for (const update of held) if (update) deliver(state, update);
  }

  return {
    subscribe(listener) {
      listeners.add(listener);
      unsubscribe ??= api.onMetadataUpdated(receive);
      return () => {
        if (!listeners.delete(listener) || listeners.size > 0) return;
        unsubscribe?.();
        unsubscribe = null;
      };
    },

    async save(asset, invoke) {
      if (!asset?.path) return invoke();
      const state = stateOf(asset.path);
      state.pending += 1;
      state.request += 1;
      const request = state.request;
      try {
        const result = await invoke();
        const revision = revisionOf(result);
        if (revision !== null) state.revision = Math.max(state.revision, revision);
        const overtaken = request !== state.request && typeof result === 'object' && result !== null;
        return overtaken ? { ...result, superseded: true } : result;
      } finally {
        settle(state);
      }
    },
  };
}

/** A listener's fault must not become the fault of the save that released the update. */
function notify(listener: Listener, update: MetadataUpdate): void {
  try {
    listener(update);
  } catch (error) {
    console.error('Unable to apply a metadata update:', error);
  }
}

function hold(state: PathState, update: MetadataUpdate): void {
  const revision = revisionOf(update);
  if (revision !== null) {
    if (revision > (revisionOf(state.update) ?? Number.NEGATIVE_INFINITY)) state.update = update;
  } else if (update.delivery) {
    state.delivery = { path: update.path, delivery: update.delivery };
  }
}

function revisionOf(value: unknown): number | null {
  const revision = typeof value === 'object' && value !== null && 'revision' in value ? value.revision : null;
  return Number.isSafeInteger(revision) ? (revision as number) : null;
}
