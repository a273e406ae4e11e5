// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../shared/bridge/workspace.ts';
import { assetAt } from '../../shared/records/asset.fixture.ts';
import { createRendererContext } from '../runtime/create-context.ts';
import { element } from '../runtime/elements.ts';
import { assetIndex } from '../runtime/keys.ts';
import { connectInspectorNavigation } from './inspector-navigation.ts';
import { createShortcuts } from './key-shortcuts.ts';

/** Two rows of cards: 0 to 2, each 100 wide, above 3 and 4, each 150 wide. */
const PLACES = [
  [0, 0, 100],
  [110, 1, 100],
  [220, 0, 100],
  [0, 90, 150],
  [160, 90, 150],
] as const;

const title = element('textarea');
const steps: string[] = [];

interface Scene {
  selected?: number;
  inspectorPopout?: boolean;
  isShowcase?: boolean;
  /** Those whose words are being generated. */
  locked?: number[];
}

function open({ selected = 0, inspectorPopout = false, isShowcase = false, locked = [] }: Scene) {
  const grid = element('div', { className: isShowcase ? 'showcase-view' : '' });
  for (const [index, [left, top, width]] of PLACES.entries()) {
    const name = isShowcase ? 'showcaseIndex' : 'assetIndex';
    const card = element('div', {
      className: isShowcase ? 'showcase-thumb' : 'asset-card',
      dataset: { [name]: String(index) },
    });
    card.getBoundingClientRect = () => ({ left, top, width }) as DOMRect;
    grid.append(card);
  }
  title.dataset.navDirty = 'true';
  document.body.replaceChildren(grid, element('div', { id: 'metadata-panel' }, title));
  const requestGalleryNavigation = vi.fn();
  const context = createRendererContext({ requestGalleryNavigation } as unknown as WorkspaceApi);
  context.extensions.ferlaneShortcuts = createShortcuts(false);
  context.state.assets.items = PLACES.map((_, place) => assetAt(String(place)));
  context.extensions.isGenerating = (asset) => locked.includes(Number(asset?.path));
  context.state.selection.index = assetIndex(selected);
  connectInspectorNavigation(context, {
    grid,
    inspectorPopout,
    commitPendingInspectorEditBeforeAssetNavigation: () => void steps.push('commit'),
    applyAssetSelection: (index) => void steps.push(`select ${index}`),
  });
  return requestGalleryNavigation;
}

function press(key: string, options: KeyboardEventInit = { ctrlKey: true }): void {
  title.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...options }));
}

// Each page has its own handler; those of earlier tests find their cards no more.
const listen = document.addEventListener.bind(document);
let handlers: AbortController;
beforeEach(() => {
  handlers?.abort();
  handlers = new AbortController();
  steps.length = 0;
  vi.spyOn(document, 'addEventListener').mockImplementation((type, handler) =>
    listen(type, handler, { capture: true, signal: handlers.signal }),
  );
});

test.each([
  ['right', { selected: 0 }, 'ArrowRight', ['commit', 'select 1']],
  ['right at the end', { selected: 4 }, 'ArrowRight', ['commit']],
  ['right at the end of the filmstrip', { selected: 4, isShowcase: true }, 'ArrowRight', ['commit', 'select 0']],
  ['past what is being generated', { selected: 0, locked: [1, 2] }, 'ArrowRight', ['commit', 'select 3']],
  [
    'where all are being generated',
    { isShowcase: true, locked: [0, 1, 2, 3, 4] },
    'ArrowRight',
    ['commit', 'select 1'],
  ],
  ['down to the nearest', { selected: 2 }, 'ArrowDown', ['commit', 'select 4']],
  ['up, the left of two equally near', { selected: 3 }, 'ArrowUp', ['commit', 'select 0']],
])('%s', (_, page, key, expected) => {
  open(page);
  press(key);
  expect(steps).toEqual(expected);
});

test('the edit is committed before the selection moves, and its mark is gone afterwards', () => {
  open({ selected: 1 });
  press('ArrowLeft');
  expect(steps).toEqual(['commit', 'select 0']);
  expect(title.dataset.navDirty).toBeUndefined();
});

test('plain arrows stay with the text; forwarded ones count whatever the bindings are', () => {
  open({ selected: 0 });
  press('ArrowRight', {});
  expect(steps).toEqual([]);
  press('ArrowRight', { metaKey: true });
  expect(steps).toEqual(['commit', 'select 1']);
});

test('in the search the keys step from word to word', () => {
  open({ selected: 0 });
  const search = element('input', { type: 'search' });
  document.body.append(search);
  search.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowRight', ctrlKey: true, bubbles: true }));
  expect(steps).toEqual([]);
});

test('the detached inspector commits its edit, then asks the gallery’s window to move', () => {
  const request = open({ inspectorPopout: true });
  request.mockImplementation((key) => void steps.push(`ask ${key}`));
  press('ArrowDown');
  expect(steps).toEqual(['commit', 'ask ArrowDown']);
});
