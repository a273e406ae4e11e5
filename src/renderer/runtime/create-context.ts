import type { WorkspaceApi } from '../../shared/bridge/workspace.ts';
import { createRendererState } from '../state/create-state.ts';
import { createActions } from './actions.ts';
import type { WorkspaceBindings, WorkspaceContext } from './context.ts';
import { createTrackedApi } from './tracked-api.ts';

/** One window's runtime. Its subscriptions end when the page unloads. */
export function createRendererContext(bridge: WorkspaceApi, host: Window = window): WorkspaceContext {
  const state = createRendererState();
  const tracked = createTrackedApi(bridge);
  const dispose = () => {
    host.removeEventListener('beforeunload', dispose);
    tracked.dispose();
  };
  host.addEventListener('beforeunload', dispose);
  return {
    api: tracked.api,
    state,
    actions: createActions(),
    // Empty until the shell has put the page together.
    bindings: {} as WorkspaceBindings,
    extensions: {},
    startup: Promise.resolve(),
    dispose,
  };
}
