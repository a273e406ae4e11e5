import { activeAsset } from '../../state/selected-assets.ts';
import type { WorkspaceState } from '../../state/workspace-state.ts';
import { isErasedAgain } from '../inspector/selection/mixed-marks.ts';
import type { MetadataController } from '../metadata/types.ts';

/** Saves what is being typed into the inspector before another asset takes its place there. */
export function commitPendingEdit(
  state: Pick<WorkspaceState, 'assets' | 'selection'>,
  metadata: Pick<MetadataController, 'saveMetadataForAsset'>,
): void {
  const field = document.querySelector<HTMLInputElement>('#metadata-panel :is(input, textarea, select):focus');
  if (!field) return;
  if (field.matches('.keyword-editor .add-keyword')) {
    if (field.value.trim()) pressEnter(field);
    return;
  }
  if (!field.dataset.navDirty) return;
  delete field.dataset.navDirty;
  if (isErasedAgain(field)) return;
  if (state.selection.indexes.size > 1) field.dispatchEvent(new Event('change', { bubbles: true }));
  else metadata.saveMetadataForAsset(activeAsset(state));
  // The event counts as an edit of its own.
  delete field.dataset.navDirty;
}

function pressEnter(field: HTMLElement): void {
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
}
