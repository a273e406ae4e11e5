import { ui } from '../../../shared/ui.ts';
import type { Query, WorkspaceContext } from '../../runtime/context.ts';
import { element } from '../../runtime/elements.ts';
import { type AssetKey, assetKey } from '../../runtime/keys.ts';
import { activeAsset } from '../../state/selected-assets.ts';
import { toReviseKeys } from './to-revise-saves.ts';
import type { FolderLibrary } from './types.ts';

interface ToReviseDependencies
  extends Pick<
    FolderLibrary,
    'folderInView' | 'followToReviseList' | 'openToReviseQueue' | 'saveToRevisePaths' | 'toReviseSaved'
  > {
  $: Query;
}

/** The "To revise" row of the editing queue, the star that marks an asset, and what other windows mark. */
export function createToReviseQueue({ actions, api, state }: WorkspaceContext, deps: ToReviseDependencies): void {
  const { assets, workspace } = state;
  const row = createRow(() => void deps.openToReviseQueue());
  let newestUpdate = 0;

  actions.extend('renderFavorites', (drawQueue) => () => {
    showRow();
    // Afterwards, because it says so when nothing is left.
    drawQueue();
  });
  deps.$('.asset-heading .favorite')?.addEventListener('click', () => void toggleActiveAsset());
  api.onToReviseUpdated((paths) => void takeUpdate(paths));

  function showRow(): void {
    const { showingToRevise, toRevisePaths } = workspace;
    row.update(toRevisePaths.size, showingToRevise && deps.folderInView() === null);
    const queue = deps.$('#editing-queue');
    if (toRevisePaths.size === 0) {
      row.element.remove();
    } else if (queue && queue.firstElementChild !== row.element) {
      queue.querySelector('.sidebar-empty')?.remove();
      queue.prepend(row.element);
    }
  }

  async function toggleActiveAsset(): Promise<void> {
    const asset = activeAsset(state);
    if (!asset) return;
    const key = assetKey(asset);
    if (!workspace.toRevisePaths.delete(key)) workspace.toRevisePaths.add(key);
    actions.renderFavorites();
    actions.renderInspector();
    await deps.saveToRevisePaths();
    deps.followToReviseList();
  }

  /** This window's own saves come back too, and may be older than what has been marked since. */
  async function takeUpdate(paths: unknown): Promise<void> {
    const keys = toReviseKeys(paths);
    if (!keys) return;
    newestUpdate += 1;
    const update = newestUpdate;
    await deps.toReviseSaved();
    const known = workspace.toRevisePaths;
    if (update !== newestUpdate || (keys.length === known.size && keys.every((key) => known.has(key)))) return;

    workspace.toRevisePaths = new Set(keys);
    workspace.toReviseUnread = false;
    actions.renderFavorites();
    const shown = new Set(assets.items.map(assetKey));
    const hasOthers = keys.some((key) => !shown.has(key));
    if (workspace.showingToRevise && hasOthers) await deps.openToReviseQueue(newKeys([...known], keys));
    else if (workspace.showingToRevise) deps.followToReviseList();
    else actions.renderInspector();
  }
}

/** A file that was renamed in the other window has kept its place in the list. */
function newKeys(before: AssetKey[], now: AssetKey[]): (key: AssetKey) => AssetKey {
  const present = new Set(now);
  return (key) => (present.has(key) ? key : (now[before.indexOf(key)] ?? key));
}

function createRow(open: () => void) {
  const count = element('span', { className: 'folder-count' });
  const button = element(
    'button',
    { type: 'button', className: 'queue-button', 'data-review-open': '' },
    element('span', { className: 'availability available', 'aria-hidden': 'true' }),
    element('span', { className: 'folder-name' }, ui('To revise')),
    count,
  );
  const row = element(
    'div',
    { className: 'queue-row revise-row', title: ui('Assets marked for revision'), onclick: open },
    button,
    element('span', { className: 'revise-mark', 'aria-hidden': 'true' }, '✦'),
  );
  return {
    element: row,
    update(assetCount: number, isShown: boolean): void {
      count.textContent = String(assetCount);
      for (const part of [row, button]) part.classList.toggle('selected', isShown);
    },
  };
}
