import type { AssetRecord } from '../../../shared/records/asset.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element, icon, ownWords } from '../../runtime/elements.ts';
import { assetKey } from '../../runtime/keys.ts';
import { activeAsset, selectedAssets } from '../../state/selected-assets.ts';
import { createFloatingMenu } from '../gallery/floating-menu.ts';
import { createColorGroupAssignment, groupIdOf } from './color-group-assignment.ts';
import type { ColorGroupList } from './color-group-list.ts';
import { colorSwatch } from './color-swatch.ts';

const GAP = 6;

interface ColorGroupMenu {
  /** Brings the button up to date with the selected assets; a menu opened for others closes. */
  sync(): void;
  close(): void;
}

/** The inspector's button with its menu, which puts the selected assets into a colour group. */
export function createColorGroupMenu(context: WorkspaceContext, list: ColorGroupList, star: Element): ColorGroupMenu {
  const { bindings, state } = context;
  const assign = createColorGroupAssignment(context, sync);
  const trigger = element(
    'button',
    {
      type: 'button',
      className: 'icon-btn asset-color-group',
      'aria-label': ui('Assign color group'),
      'aria-haspopup': 'menu',
      'aria-expanded': 'false',
    },
    icon('color-group'),
  );
  star.before(trigger);
  let openedFor: string | null = null;

  const menu = createFloatingMenu({
    className: 'color-group-menu',
    trigger,
    onScroll: place,
    onClose() {
      openedFor = null;
      trigger.setAttribute('aria-expanded', 'false');
    },
  });
  menu.node.setAttribute('aria-label', ui('Assign color group'));

  function place(): void {
    const { right, bottom } = trigger.getBoundingClientRect();
    menu.moveTo({ left: right - menu.node.offsetWidth, top: bottom + GAP });
  }

  function targets(): AssetRecord[] {
    if (state.selection.indexes.size > 1) return selectedAssets(state);
    const shownName = document.getElementById('asset-name')?.textContent;
    const asset = activeAsset(state) ?? state.assets.items.find(({ name }) => name === shownName);
    return asset ? [asset] : [];
  }

  function sync(): void {
    const assets = targets();
    if (menu.isOpen() && keyOf(assets) !== openedFor) menu.close();
    const [first = ''] = assets.map(groupIdOf);
    const isMixed = assets.some((asset) => groupIdOf(asset) !== first);
    const group = isMixed ? undefined : list.find(first);
    trigger.disabled = assets.length === 0;
    trigger.classList.toggle('has-color-group', group !== undefined);
    trigger.style.setProperty('--asset-color-group', group?.color ?? '');
    const label = triggerLabel(isMixed, group?.name);
    trigger.title = label;
    trigger.setAttribute('aria-label', label);
  }

  function open(): void {
    const assets = targets();
    const choice = (id: string, name: string | HTMLElement, color?: string) => {
      const isChecked = assets.every((asset) => groupIdOf(asset) === id);
      const item = element(
        'button',
        { type: 'button', className: 'menu-item', role: 'menuitemradio', 'aria-checked': String(isChecked) },
        colorSwatch(color),
        name,
      );
      item.addEventListener('click', () => choose(id));
      return item;
    };
    const groups = list.groups();
    const hint = element('p', { className: 'menu-hint' }, ui('Create color groups in Settings → Metadata.'));
    menu.open([
      choice('', ui('No color group')),
      ...groups.map(({ id, name, color }) => choice(id, ownWords(name, 'color-group-name'), color)),
      ...(groups.length === 0 ? [hint] : []),
    ]);
    openedFor = keyOf(assets);
    place();
    trigger.setAttribute('aria-expanded', 'true');
  }

  function choose(id: string): void {
    const assets = targets();
    menu.close();
    // Whoever sorts with colours goes on to the next asset with the arrow keys.
    bindings.grid.querySelector<HTMLElement>('.selected')?.focus({ preventScroll: true });
    void assign(assets, id);
  }

  trigger.addEventListener('click', () => (menu.isOpen() ? menu.close() : open()));
  window.addEventListener('resize', menu.close);
  return { sync, close: menu.close };
}

const keyOf = (assets: readonly AssetRecord[]) => JSON.stringify(assets.map(assetKey));

function triggerLabel(isMixed: boolean, groupName: string | undefined): string {
  if (isMixed) return ui('Multiple color groups');
  return groupName ? ui`Color group: ${groupName}` : ui('Assign color group');
}
