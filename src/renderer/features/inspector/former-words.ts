import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element } from '../../runtime/elements.ts';
import { assetKey } from '../../runtime/keys.ts';
import { changedNotice } from '../../runtime/toasts.ts';
import { selectedAssets } from '../../state/selected-assets.ts';

/** Another picture may have taken a photo's name: as long as the folder is open, it can have the former one's words. */
export function initialize({ actions, bindings, state }: WorkspaceContext): void {
  const line = document.getElementById('technical-line');
  if (!line) return;
  const title = ui(
    'Another picture had this name before. This one gets its title, description, keywords and other details.',
  );
  const onclick = () => void takeWords();
  const button = element(
    'button',
    { type: 'button', className: 'button former-words', title, onclick },
    ui('Use the former picture’s words'),
  );
  line.after(button);

  const replaced = () => selectedAssets(state).filter(({ former }) => former);

  async function takeWords(): Promise<void> {
    const assets = replaced();
    const former = new Map(assets.map((asset) => [assetKey(asset), asset.former]));
    const changing = bindings.changeAssets([...former.keys()], (_, key) => former.get(key) ?? null);
    for (const asset of assets) delete asset.former;
    actions.renderInspector();
    const changed = await changing;
    bindings.showUndoToast(changedNotice(changed.keys.length), async () => {
      for (const asset of assets) asset.former = former.get(assetKey(asset)) ?? {};
      const undoing = changed.undo();
      actions.renderInspector();
      await undoing;
    });
  }

  actions.extend('renderInspector', (previous) => () => {
    previous();
    button.hidden = replaced().length === 0;
  });
}
