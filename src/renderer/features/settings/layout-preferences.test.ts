// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import { createRendererContext } from '../../runtime/create-context.ts';
import { element } from '../../runtime/elements.ts';
import { createLayoutPreferences } from './layout-preferences.ts';

/**
 * Outlives the single test: `open` replaces only the content of the body, while theme and language
 * stay on this element until they are set again.
 */
const root = document.documentElement;
const byId = (id: string) => document.getElementById(id) as HTMLElement;

beforeEach(() => localStorage.clear());

/**
 * Sets up the shell with sidebar, settings page and folder, and creates the layout on it. `stored`
 * is what the database holds at the start; the returned `preferences` show what was saved to it
 * later.
 */
function open(stored: Record<string, unknown> = {}) {
  const preferences = new Map(Object.entries(stored));
  // Only 'settings' has a page in this document. The link to 'credits' still switches to page
  // mode, but shows no page.
  const link = (page: string) =>
    element('button', { className: 'sidebar-page-link', id: `to-${page}`, dataset: { page } });
  const workspace = element(
    'main',
    {},
    element('section', { id: 'settings-page', hidden: true }, element('header', { className: 'page-head' })),
  );
  // Becomes `data-folder-path`, the attribute by which a click is known to lead back to the
  // library.
  const folder = element('button', { id: 'folder', dataset: { folderPath: '/Photos' } });
  const toggle = element('button', { id: 'sidebar-toggle' });
  const shell = element(
    'div',
    { className: 'app-shell' },
    link('settings'),
    link('credits'),
    folder,
    toggle,
    workspace,
  );
  // Comes before the layout is created, because `connectAppPages` looks up its page and links in
  // the document at once and would miss what is added later.
  document.body.replaceChildren(shell);

  const getAppPreference = vi.fn(async (key: string) => preferences.get(key) ?? null);
  // `Map.set` returns the map, so `Boolean` turns each save into true.
  const saveAppPreference = vi.fn(async (key: string, value: unknown) => Boolean(preferences.set(key, value)));
  const context = createRendererContext({ getAppPreference, saveAppPreference } as unknown as WorkspaceApi);
  const setThumbnailSize = vi.fn();
  const setViewMode = vi.fn();
  context.actions.define('renderGrid', () => {});
  context.actions.define('setViewMode', setViewMode);
  Object.assign(context.state.view, {
    setThumbnailSize,
    allViewButtons: [element('button'), element('button'), element('button')],
    thumbnailControl: element('input', { type: 'range', min: '130', max: '400', value: '178' }),
  });
  const layout = createLayoutPreferences(context, shell, workspace);
  // Waits until five preferences have been asked for, not until the answers have been used; that
  // is why tests wait once more before they look at the results. A layout that reads more or fewer
  // preferences needs another number here.
  const restored = () => vi.waitFor(() => expect(getAppPreference).toHaveBeenCalledTimes(5));
  return { layout, preferences, restored, setThumbnailSize, setViewMode, shell };
}

test('a new database takes over what the page’s storage kept', async () => {
  // Stored before `open`, since the appearance cards read the storage as they are created. The
  // sidebar's state is the text 'true' here and has to arrive in the database as a boolean.
  localStorage.setItem('ferlane.theme', 'dracula');
  localStorage.setItem('ferlane.sidebarCollapsed', 'true');
  const { preferences, restored, shell } = open();
  await restored();
  await vi.waitFor(() => expect(preferences.get('ui.language')).toBe('en'));
  expect(preferences.get('ui.theme')).toBe('dracula');
  expect(preferences.get('ui.sidebarCollapsed')).toBe(true);
  expect(root.getAttribute('color-theme')).toBe('dracula');
  expect(shell.className).toBe('app-shell sidebar-collapsed');
});

// A size of 700 is passed on although the control ends at 400, while 900 and the text '200' are
// not. The three view buttons have the places 0 to 2, so mode 3 is dropped, as is 0.5.
test.each([
  [{ 'ui.thumbnailSize': 700, 'ui.viewMode': 1 }, [[700]], [[1, true]]],
  [{ 'ui.thumbnailSize': 900, 'ui.viewMode': 3 }, [], []],
  [{ 'ui.thumbnailSize': '200', 'ui.viewMode': 0.5 }, [], []],
])('%o is followed where it is valid', async (stored, sizes, modes) => {
  const { restored, setThumbnailSize, setViewMode } = open({ ...stored, 'ui.theme': 'pink' });
  await restored();
  // Lets the answers still on their way be handled first. Without it the rows that expect no calls
  // could pass before a call was made.
  await new Promise((resolve) => setTimeout(resolve));
  expect(setThumbnailSize.mock.calls).toEqual(sizes);
  expect(setViewMode.mock.calls).toEqual(modes);
  expect(root.getAttribute('color-theme')).toBe('light');
});

test('a choice made while the stored one is being read stands', async () => {
  const { layout, preferences, restored } = open({ 'ui.theme': 'coffee', 'ui.language': 'nl' });
  // Setting the value fires nothing, so the event is dispatched by hand. Both happen before the
  // first `await`, when no stored answer can have been applied yet.
  layout.themeSelect.value = 'neon';
  layout.themeSelect.dispatchEvent(new Event('change'));
  await restored();
  // The language still follows its stored value, so a choice holds back only its own preference.
  await vi.waitFor(() => expect(root.lang).toBe('nl'));
  expect(root.getAttribute('color-theme')).toBe('neon');
  expect(preferences.get('ui.theme')).toBe('neon');
});

test('a theme chosen in one window is shown in the other', () => {
  const { layout, preferences } = open();
  // Browsers fire this event only in the other windows, so the test dispatches it itself. There is
  // no `await` before the expectations: the restore would go on during one, and the first test
  // shows that it saves values which the database lacks.
  window.dispatchEvent(new StorageEvent('storage', { key: 'ferlane.theme', newValue: 'monokai' }));
  expect([root.getAttribute('color-theme'), layout.themeSelect.value]).toEqual(['monokai', 'monokai']);
  expect(preferences.has('ui.theme')).toBe(false);
});

test('a page of the sidebar replaces the library until a folder is clicked', () => {
  const { shell } = open();
  // Going from one page straight to another has to leave a single active link, that of the second
  // page.
  byId('to-credits').click();
  byId('to-settings').click();
  expect(byId('settings-page').hidden).toBe(false);
  expect(shell.classList.contains('page-mode')).toBe(true);
  expect(document.querySelectorAll('.sidebar-page-link.active')).toHaveLength(1);

  byId('folder').click();
  expect(byId('settings-page').hidden).toBe(true);
  // Page mode is set on the workspace and on the shell, so both have to lose it, and no link stays
  // active.
  expect(document.querySelectorAll('.page-mode, .active')).toHaveLength(0);
});
