// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../shared/bridge/workspace.ts';
import { createRendererContext } from '../runtime/create-context.ts';
import { createReadinessReport } from './inspector-readiness.ts';

/**
 * Leaves `pendingInspectorPath` out, so content counts as there although the startup scan is not
 * complete. The rows below override single fields of this base.
 */
const ready = { inspectorLayoutReady: true, inspectorContentReady: true, inspectorStartupScanComplete: false };

test.each([
  ['layout and content are there', true, ready, true],
  ['the layout is missing', true, { ...ready, inspectorLayoutReady: false }, false],
  ['an asset is still awaited', true, { ...ready, pendingInspectorPath: '/a.jpg' }, false],
  ['the wait is over', true, { ...ready, pendingInspectorPath: '/a.jpg', inspectorStartupScanComplete: true }, true],
  ['it is the workspace window', false, ready, false],
])('when %s', (_, inspectorPopout, state, isReported) => {
  // The one bridge call that the report makes, so the rest of the interface can stay away.
  const markInspectorReady = vi.fn();
  const context = createRendererContext({ markInspectorReady } as unknown as WorkspaceApi);
  Object.assign(context.state.inspector, state);
  const report = createReadinessReport(context, inspectorPopout);
  report();
  // The second call finds the conditions still met; the closure's flag holds it back, so a
  // reported row counts 1 and not 2.
  report();
  expect(markInspectorReady).toHaveBeenCalledTimes(isReported ? 1 : 0);
});
