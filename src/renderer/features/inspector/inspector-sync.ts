// Temporary: only the viewer's dialog, until the exchange with the detached inspector is written.
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element } from '../../runtime/elements.ts';

export function createInspectorSync(_context: WorkspaceContext, _deps: object) {
  const originalViewer = element('dialog', { className: 'original-viewer' });
  document.body.append(originalViewer);
  return { originalViewer };
}
