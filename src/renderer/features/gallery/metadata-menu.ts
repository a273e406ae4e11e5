import type { AssetRecord } from '../../../shared/records/asset.ts';
import { itemsOf, trimmedText } from '../../../shared/rules/text.ts';
import { ui } from '../../../shared/ui.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element, ownWords } from '../../runtime/elements.ts';
import { selectedAssets } from '../../state/selected-assets.ts';
import { createFloatingMenu } from './floating-menu.ts';

const COPIES: readonly { label: string; fields: readonly string[] }[] = [
  { label: ui('Title'), fields: ['title'] },
  { label: ui('Description'), fields: ['description'] },
  { label: ui('Location'), fields: ['location'] },
  { label: ui('Keywords'), fields: ['keywords'] },
  { label: ui('Categories'), fields: ['category', 'category2'] },
  { label: ui('Price'), fields: ['price'] },
  { label: ui('Release'), fields: ['releases'] },
];

/** A right click on an asset offers to copy its metadata, and to paste what was copied. */
export function initialize({ extensions, state }: WorkspaceContext): void {
  const grid = document.getElementById('asset-grid');
  if (!grid) return;
  const menu = createFloatingMenu({ className: 'thumbnail-metadata-menu', onScroll: ({ close }) => close() });

  function pasteItem(asset: AssetRecord): HTMLElement[] {
    const copied = extensions.ferlaneMetadataClipboard?.get();
    if (!copied) return [];
    const paste = () => {
      const selected = selectedAssets(state);
      menu.close();
      void extensions.ferlaneMetadataClipboard?.paste(
        selected.length > 1 && selected.includes(asset) ? selected : [asset],
      );
    };
    return [menuItem(ui`Paste ${copied.label}`, paste, 'menu-item strong'), element('hr')];
  }

  function copyWordsItem(asset: AssetRecord): HTMLElement {
    return menuItem(ui('Copy all words'), () => {
      menu.close();
      void extensions.ferlaneMetadataClipboard?.copyWords(asset);
    });
  }

  function copyItem(asset: AssetRecord, { label, fields }: (typeof COPIES)[number]): HTMLElement {
    const item = menuItem(ui`Copy ${label}`, () => {
      menu.close();
      void extensions.ferlaneMetadataClipboard?.copy(asset, fields, label);
    });
    item.disabled = fields.every((field) => textOf(asset.metadata?.[field]) === '');
    if (item.disabled) item.title = ui`No ${label.toLowerCase()} to copy`;
    return item;
  }

  grid.addEventListener('contextmenu', (event) => {
    const asset = assetAt(event.target, state.assets.items);
    if (!asset) return;
    event.preventDefault();
    menu.close();
    menu.open([
      ownWords(asset.name, 'thumbnail-metadata-menu-title'),
      ...pasteItem(asset),
      copyWordsItem(asset),
      element('hr'),
      ...COPIES.map((copy) => copyItem(asset, copy)),
    ]);
    menu.moveTo({ left: event.clientX, top: event.clientY });
    menu.node.querySelector<HTMLElement>('button:enabled')?.focus({ preventScroll: true });
  });
}

function assetAt(target: EventTarget | null, assets: readonly AssetRecord[]): AssetRecord | undefined {
  const item = target instanceof Element ? target.closest<HTMLElement>('.asset-card, .showcase-thumb') : null;
  const index = item?.dataset.assetIndex ?? item?.dataset.showcaseIndex;
  return index ? assets[Number(index)] : undefined;
}

function menuItem(text: string, choose: () => void, className = 'menu-item'): HTMLButtonElement {
  const item = element('button', { type: 'button', className, role: 'menuitem' }, text);
  item.addEventListener('click', choose);
  return item;
}

/** What copying the value would bring; a price of 0 is something. */
function textOf(value: unknown): string {
  if (Array.isArray(value)) return itemsOf(value).filter(Boolean).join(', ');
  if (typeof value === 'boolean') return value ? ui('Yes') : '';
  return trimmedText(value);
}
