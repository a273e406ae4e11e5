// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import { assetIndex } from '../../runtime/keys.ts';
import { assetNamed, openGallery } from './gallery.fixture.ts';
import * as metadataMenu from './metadata-menu.ts';

function open() {
  const metadata = { category2: 'Nature', price: 0, keywords: [], gettyKeywords: ['sea'] };
  const assets = [assetNamed('a.jpg', { metadata }), assetNamed('b.jpg'), assetNamed('c.jpg')];
  const page = openGallery(assets);
  const clipboard = {
    get: vi.fn(() => ({ label: 'Price' })),
    copy: vi.fn(async () => {}),
    copyWords: vi.fn(async () => {}),
    paste: vi.fn(async () => {}),
  };
  page.gallery.renderGrid();
  metadataMenu.initialize(page.context);
  const items = () => [...document.querySelectorAll<HTMLButtonElement>('[role=menuitem]')];
  return {
    ...page,
    assets,
    clipboard,
    items,
    rightClick: (index: number) =>
      page.cards()[index]?.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true })),
  };
}

test('what an asset has can be copied, a price of 0 too', () => {
  const { assets, clipboard, context, items, rightClick } = open();
  rightClick(0);
  const offered = items().filter(({ disabled }) => !disabled);
  expect(offered.map(({ textContent }) => textContent)).toEqual(['Copy all words', 'Copy Categories', 'Copy Price']);
  expect(items()[4]?.title).toBe('No keywords to copy');
  context.extensions.ferlaneMetadataClipboard = clipboard;
  offered[1]?.click();
  expect(clipboard.copy).toHaveBeenCalledWith(assets[0], ['category', 'category2'], 'Categories');
});

test.each([
  [[0, 1], 1, [0, 1]],
  [[0, 1], 2, [2]],
  [[0], 1, [1]],
])('with %j selected, pasting on asset %i reaches %j', (selected, clicked, reached) => {
  const { assets, clipboard, context, items, rightClick, state } = open();
  context.extensions.ferlaneMetadataClipboard = clipboard;
  state.selection.indexes = new Set(selected.map(assetIndex));
  rightClick(clicked);
  expect(items()[0]?.textContent).toBe('Paste Price');
  items()[0]?.click();
  expect(clipboard.paste).toHaveBeenCalledWith(reached.map((index) => assets[index]));
  expect(items()).toEqual([]);
});
