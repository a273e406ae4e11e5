import { ui } from '../../../../shared/ui.ts';
import { element } from '../../../runtime/elements.ts';
import type { WorkspaceState } from '../../../state/workspace-state.ts';

/** Stands in place of the cards. A folder shows its own files only: whose photos lie deeper is told where. */
export function emptyNote({ assets, workspace }: Pick<WorkspaceState, 'assets' | 'workspace'>): HTMLElement {
  const isOnlyParent = assets.items.length === 0 && !workspace.showingToRevise && workspace.currentFolders.length > 0;
  return element(
    'p',
    { className: 'asset-grid-empty' },
    ui('No assets to display'),
    isOnlyParent && element('br'),
    isOnlyParent && ui('Choose a subfolder on the left to see its files.'),
  );
}
