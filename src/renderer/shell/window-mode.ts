import type { WorkspaceContext } from '../runtime/context.ts';
import { createReadinessReport } from './inspector-readiness.ts';

/** The page serves two windows: the workspace, and the detached inspector, which shows only once it is ready. */
export function startWindowMode(context: WorkspaceContext) {
  const { inspector, view } = context.state;
  const inspectorPopout = new URLSearchParams(location.search).get('inspector') === '1';
  document.body.classList.toggle('inspector-popout', inspectorPopout);
  inspector.inspectorLayoutReady = !inspectorPopout;
  inspector.inspectorContentReady = !inspectorPopout;
  inspector.inspectorStartupScanComplete = !inspectorPopout;
  return {
    inspectorPopout,
    markInspectorReadyWhenInitialized: createReadinessReport(context, inspectorPopout),
    get inspectorLayoutReady() {
      return inspector.inspectorLayoutReady;
    },
    set inspectorLayoutReady(isReady) {
      inspector.inspectorLayoutReady = isReady;
    },
    get filterMenu() {
      return view.filterMenu;
    },
    get filterButton() {
      return view.filterButton;
    },
  };
}
