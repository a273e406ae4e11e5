import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';

/** Opens and closes the area with the picture; the picture is loaded only while it is open. */
export function connectPreviewToggle({ actions }: Pick<WorkspaceContext, 'actions'>): void {
  const toggle = document.querySelector<HTMLElement>('.asset-heading .preview-toggle');
  const inspector = toggle?.closest('.inspector');
  if (!toggle || !inspector) return;
  toggle.addEventListener('click', () => {
    const isExpanded = inspector.classList.toggle('preview-expanded');
    toggle.setAttribute('aria-expanded', String(isExpanded));
    toggle.textContent = isExpanded ? ui('Hide preview') : ui('Show preview');
    actions.renderInspector();
  });
}
