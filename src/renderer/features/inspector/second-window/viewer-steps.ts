import type { WorkspaceContext } from '../../../runtime/context.ts';
import { assetKey } from '../../../runtime/keys.ts';
import { activeAsset } from '../../../state/selected-assets.ts';
import { focusItem } from '../../selection/drawn-items.ts';
import type { SelectionController } from '../../selection/types.ts';
import { isSelectAll } from './held-keys.ts';

const KEYS = { assetLeft: 'ArrowLeft', assetRight: 'ArrowRight' } as const;
const ACTIONS = ['assetLeft', 'assetRight'] as const;

/** The viewer always shows the active asset, and the arrow keys step to the next one as they do in the gallery. */
export function connectViewerSteps(
  { actions, extensions, state }: Pick<WorkspaceContext, 'actions' | 'extensions' | 'state'>,
  deps: Pick<SelectionController, 'allowAssetArrowNavigation'>,
  dialog: HTMLDialogElement,
  openActiveAsset: () => void,
): void {
  dialog.addEventListener('keydown', (event) => {
    // It would mark the file's name and the texts of the buttons.
    if (isSelectAll(event)) event.preventDefault();
    const action = event.target === dialog && extensions.ferlaneShortcuts?.actionForEvent(event, ACTIONS);
    if (!action || !deps.allowAssetArrowNavigation(event)) return;
    event.preventDefault();
    // The keys with which the user steps on from the inspector: they work in both windows.
    const step = { key: KEYS[action], metaKey: true, bubbles: true, cancelable: true };
    dialog.dispatchEvent(new KeyboardEvent('keydown', step));
  });

  actions.extend('renderInspector', (previous) => () => {
    previous();
    const asset = activeAsset(state);
    if (dialog.open && asset && dialog.dataset.asset !== assetKey(asset)) openActiveAsset();
  });

  // The browser gives the focus back to the card from which the viewer was opened, or to its play button.
  dialog.addEventListener('close', () => {
    const card = document.activeElement?.closest('.asset-card:not(.selected), .showcase-thumb:not(.selected)');
    const active = card && document.querySelector<HTMLElement>(':is(.asset-card, .showcase-thumb).selected');
    if (active) focusItem(active);
  });
}
