import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element, icon } from '../../../runtime/elements.ts';
import { activeAsset } from '../../../state/selected-assets.ts';

/** Adds the button that reads the technical details from the file again. */
export function initialize(context: WorkspaceContext): void {
  const titleLine = document.querySelector('.technical-title');
  if (!titleLine) return;
  const { actions, api, bindings, state } = context;
  let isPending = false;

  async function refresh(path: string): Promise<void> {
    const details = await api.refreshTechnicalMetadata(path);
    if (!details) throw new Error(ui('Technical details could not be refreshed.'));
    const asset = state.assets.items.find((item) => item.path === path);
    if (!asset) return;
    const { technical, size, modified } = details;
    // The stored metadata of an incomplete record stays missing: it may not count as loaded.
    Object.assign(asset, { technical, size, modified });
    actions.renderInspector();
  }

  async function refreshActive(): Promise<void> {
    const path = activeAsset(state)?.path;
    if (isPending || !path) return;
    isPending = true;
    button.disabled = true;
    try {
      await refresh(path);
    } catch (error) {
      const reason = errorText(error);
      bindings.showMoveToast(ui`Technical details refresh failed: ${reason}`);
    } finally {
      isPending = false;
      actions.renderInspector();
    }
  }

  const title = ui('Refresh technical details');
  const className = 'icon-btn technical-refresh-button';
  const onclick = () => void refreshActive();
  const button = element('button', { type: 'button', className, title, 'aria-label': title, onclick }, icon('refresh'));
  titleLine.append(button);
  actions.extend('renderInspector', (previous) => () => {
    previous();
    button.disabled = isPending || !activeAsset(state)?.path;
  });
}
