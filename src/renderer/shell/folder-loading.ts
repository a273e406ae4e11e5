import { ui } from '../../shared/ui.ts';
import { element } from '../runtime/elements.ts';

/** Lies over the gallery while a folder is read; its paragraph tells the progress. */
export function createFolderLoading(): HTMLElement {
  return element(
    'div',
    { className: 'folder-loading-state', role: 'status', 'aria-live': 'polite', hidden: true },
    element('span', { className: 'spinner', 'aria-hidden': 'true' }),
    element('h2', {}, ui('Loading folder')),
    element('p', {}, ui('Finding assets…')),
  );
}
