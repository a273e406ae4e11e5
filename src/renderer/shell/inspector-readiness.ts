import type { WorkspaceContext } from '../runtime/context.ts';

/**
 * Answers the report that the detached inspector has something to show: it is sent once, as soon as layout
 * and content are there. Call it whenever one of the conditions may have changed.
 */
export function createReadinessReport({ api, state }: WorkspaceContext, inspectorPopout: boolean): () => void {
  let isReported = false;
  return () => {
    const { inspectorLayoutReady, inspectorContentReady, inspectorStartupScanComplete, pendingInspectorPath } =
      state.inspector;
    const hasContent = inspectorContentReady && (!pendingInspectorPath || inspectorStartupScanComplete);
    if (!inspectorPopout || isReported || !inspectorLayoutReady || !hasContent) return;
    isReported = true;
    api.markInspectorReady();
  };
}
