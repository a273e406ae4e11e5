// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import { createRendererContext } from '../../runtime/create-context.ts';
import { assetIndex } from '../../runtime/keys.ts';
import { assetNamed } from '../gallery/gallery.fixture.ts';
import { createSelectionController } from './selection-controller.ts';

beforeEach(() => {
  document.body.innerHTML = `<main><div id="asset-grid"></div></main>
    <div id="metadata-panel">
      <input id="title-input"><div class="keyword-editor"><input class="add-keyword"></div>
    </div>`;
});

/**
 * Builds a context and a controller over one card for each name, with the first asset selected.
 * The names in `hidden` stay in the list but are missing from `getVisibleAssets`.
 */
function open(names: string[], inspectorPopout = false, hidden: string[] = []) {
  const context = createRendererContext({} as WorkspaceApi);
  const { state, actions } = context;
  const assetWorkspace = document.querySelector('main') as HTMLElement;
  const grid = document.querySelector('#asset-grid') as HTMLElement;
  const saveMetadataForAsset = vi.fn();
  const renderInspector = vi.fn();
  actions.define('renderInspector', renderInspector);
  const add = (...added: string[]) => {
    for (const name of added) {
      const card = document.createElement('div');
      card.className = 'asset-card';
      // `push` returns the new length, so one less is the place of the asset just added.
      card.dataset.assetIndex = String(state.assets.items.push(assetNamed(name)) - 1);
      grid.append(card);
    }
  };
  add(...names);
  state.selection.indexes = new Set([assetIndex(0)]);
  const drawing = {
    drawActive: vi.fn(),
    getVisibleAssets: vi.fn(() => state.assets.items.filter(({ name }) => !hidden.includes(name))),
    shownOrder: () => [],
    showInHero: vi.fn(),
  };
  const deps = { assetWorkspace, grid, inspectorPopout, saveMetadataForAsset, ...drawing };
  // Shows the second class of each card, the one after `asset-card`, or a dash where there is
  // none.
  const marks = () => [...grid.children].map(({ classList }) => classList.item(1) ?? '-').join(' ');
  const controller = createSelectionController(context, deps);
  return { ...controller, state, add, drawing, grid, marks, saveMetadataForAsset, renderInspector };
}

const path = (name: string) => `/Photos/${name}`;
const field = (selector: string) => document.querySelector(selector) as HTMLInputElement;

test('Many marks are set and taken away, and the count says how many there are', () => {
  const { state, marks, selectAllAssets, applyAssetSelection } = open([
    'a.jpg',
    'b.jpg',
    'c.jpg',
    'd.jpg',
    'e.jpg',
    'f.jpg',
  ]);
  const count = document.createElement('span');
  state.view.selectionCount = count;
  applyAssetSelection(assetIndex(1));
  expect(marks()).toBe('- selected - - - -');
  expect(count.hidden).toBe(true);
  // The second asset was active and stays so: it keeps `selected`, while the others get
  // `multi-selected`.
  selectAllAssets();
  expect(marks()).toBe('multi-selected selected multi-selected multi-selected multi-selected multi-selected');
  expect([count.hidden, count.textContent]).toEqual([false, '6 selected']);
  applyAssetSelection(assetIndex(2));
  expect(marks()).toBe('- - selected - - -');
});

test('Cards that scrolling draws are marked without filtering the folder again', () => {
  const { drawing, grid, marks, markDrawnItems, selectAllAssets } = open(['a.jpg', 'b.jpg', 'c.jpg']);
  selectAllAssets();
  // Forgets the calls made by selecting, so that only those of `markDrawnItems` count below.
  drawing.getVisibleAssets.mockClear();
  // Makes the cards look newly drawn. The selection in the state is untouched, and the marks must
  // come back from there.
  for (const card of grid.children) card.classList.remove('selected', 'multi-selected');
  markDrawnItems();
  expect(marks()).toBe('selected multi-selected multi-selected');
  expect(drawing.getVisibleAssets).not.toHaveBeenCalled();
});

test('The count tells of selected assets that nobody sees', () => {
  const { state, selectAllAssets } = open(['a.jpg', 'b.jpg', 'c.jpg'], false, ['b.jpg']);
  const count = document.createElement('span');
  state.view.selectionCount = count;
  // Takes the whole list, including the asset that `getVisibleAssets` leaves out, which is why the
  // count has a hidden one to tell of.
  selectAllAssets();
  expect(count.textContent).toBe('3 selected, 1 hidden');
});

test('Leaving for another asset saves an edited field once, and enters a typed keyword', () => {
  const { commitPendingInspectorEditBeforeAssetNavigation: commit, ...selection } = open(['a.jpg', 'b.jpg']);
  const { state, saveMetadataForAsset } = selection;
  const title = field('#title-input');
  title.focus();
  // The field has the focus but no `navDirty`, so there is nothing to save yet.
  commit();
  expect(saveMetadataForAsset).not.toHaveBeenCalled();
  title.dataset.navDirty = 'true';
  commit();
  // The first commit has removed `navDirty`, so this one must not save again.
  commit();
  expect(saveMetadataForAsset.mock.calls).toEqual([[state.assets.items[0]]]);

  // The editor of several assets takes the value by itself.
  const changed = vi.fn(() => {
    // Stands for an editor that marks the field as edited on every change. The commit has to
    // remove the flag after the event as well, or the next one would save again.
    title.dataset.navDirty = 'true';
  });
  title.addEventListener('change', changed);
  // With two assets selected the commit sends a `change` event instead of calling
  // `saveMetadataForAsset`, whose count is still one at the end of the test.
  state.selection.indexes.add(assetIndex(1));
  title.dataset.navDirty = 'true';
  commit();
  expect([changed.mock.calls.length, title.dataset.navDirty]).toEqual([1, undefined]);

  const keys: string[] = [];
  const keyword = field('.add-keyword');
  keyword.addEventListener('keydown', ({ key }) => keys.push(key));
  keyword.focus();
  keyword.value = '  ';
  // Blanks alone are no keyword, so no Enter is sent. The single one expected below belongs to the
  // word typed next.
  commit();
  keyword.value = 'harbour';
  commit();
  expect(keys).toEqual(['Enter']);
  expect(saveMetadataForAsset).toHaveBeenCalledTimes(1);
});

test('A detached selection waits for its active asset, and for all others while the scan runs', () => {
  const { state, add, marks, ...selection } = open(['a.jpg', 'b.jpg'], true);
  const { inspector, scan } = state;
  Object.assign(inspector, {
    detachedActiveInspectorPath: path('c.jpg'),
    pendingInspectorPath: path('c.jpg'),
    pendingInspectorPaths: [path('d.jpg'), path('c.jpg'), path('a.jpg'), path('c.jpg')],
  });
  scan.scanComplete = true;
  // The active asset is not in the list, and that holds the selection back even after the scan.
  expect(selection.applyPendingInspectorSelection()).toBe(false);
  scan.scanComplete = false;
  add('c.jpg');
  // Now c.jpg is there, but d.jpg is missing and may still come while the scan runs.
  expect(selection.applyPendingInspectorSelection()).toBe(false);
  expect(inspector.pendingInspectorPath).toBe(path('c.jpg'));

  scan.scanComplete = true;
  expect(selection.applyPendingInspectorSelection()).toBe(true);
  // The scan is over, so d.jpg is given up. The remaining paths c, a, c stand at 2, 0 and 2, and
  // the set keeps each place once.
  expect([state.selection.index, [...state.selection.indexes]]).toEqual([2, [2, 0]]);
  expect(marks()).toBe('multi-selected - selected');
  expect([inspector.pendingInspectorPath, inspector.pendingInspectorPaths]).toEqual([null, null]);
  // The selection already matches the remembered paths, so nothing changes.
  expect(selection.restoreDetachedInspectorSelection()).toBe(false);

  // The list was read again, in another order.
  state.assets.items.reverse();
  // In the reversed list c.jpg stands at 0 and a.jpg at 2. The set has the same members as before,
  // so the active place alone makes this a change.
  expect(selection.restoreDetachedInspectorSelection()).toBe(true);
  expect([state.selection.index, state.selection.anchor]).toEqual([0, 0]);
});

test('A held arrow key moves six times a second, single presses as fast as they come', () => {
  // Only `performance` is faked: the clock that the controller reads moves just when the test
  // advances it.
  vi.useFakeTimers({ toFake: ['performance'] });
  const { allowAssetArrowNavigation: allow } = open(['a.jpg']);
  const moves = Array.from({ length: 100 }, () => {
    const press = new KeyboardEvent('keydown', { cancelable: true, repeat: true });
    const isAllowed = allow(press);
    expect(press.defaultPrevented).toBe(!isAllowed);
    vi.advanceTimersByTime(20);
    return isAllowed;
  });
  // The presses come 20 ms apart, the last of them 1980 ms after the first. The interval is about
  // 166.7 ms, so the first press to pass comes 180 ms after the one before: 0, 180 and so on to
  // 1980 make twelve.
  expect(moves.filter(Boolean)).toHaveLength(12);
  // No time passes between these two, but neither is a repeat, so the interval does not apply.
  expect([1, 2].map(() => allow(new KeyboardEvent('keydown')))).toEqual([true, true]);
  vi.useRealTimers();
});
