/*
 * Runs the window, menu and quit handlers against an in-memory desktop and checks what each page
 * is told and which windows remain. All tests but the one for the inspector's bounds start from
 * openWorkspace, which wires the real message sender and window handlers to a fresh desktop, so no
 * test sees another's windows. A test then acts as a page by calling a handler with a caller made
 * by `from`, and reads the result from the messages, the window state or what the desktop
 * recorded.
 */
import { expect, test } from 'vitest';
import { createMemoryDesktop, type MemoryWindow } from '../../desktop/memory.fixture.ts';
import type { Display } from '../../desktop/types.ts';
import { createPageMessages } from '../ipc/page-messages.ts';
import { inspectorBounds } from './inspector-bounds.ts';
import { installMenus } from './menus.ts';
import { createQuitHandlers } from './quit.ts';
import { createWindows } from './workspace-windows.ts';

function openWorkspace() {
  const desktop = createMemoryDesktop();
  const messages = createPageMessages(desktop.windows);
  /** The windows that were open when the uploads were told to end. */
  const openAtInterruption: MemoryWindow[] = [];
  const { createWindow, handlers } = createWindows({
    ...desktop,
    messages,
    appRoot: '/app',
    // Copies the list at the moment of the call, so a test can tell whether the interruption came
    // before or after a window was destroyed.
    interruptUploads: () => openAtInterruption.push(...(desktop.windows.all() as MemoryWindow[])),
    // Plays the part of a file that has moved: '/old/to-inspector' becomes '/new/to-inspector',
    // and a path without '/old' comes back as it is.
    now: (_, path) => path.replace('/old', '/new'),
  });
  createWindow();
  const [workspace] = desktop.control.windows as [MemoryWindow];
  const from = (window: MemoryWindow) => ({ window, isMainFrame: true, url: window.url() });
  // The 7 is no asset record. The handler drops it because it has no `path` text, so only `{ path
  // }` may reach the inspector.
  const openInspector = (path: string) =>
    handlers.openDetachedInspector(from(workspace), path, '/photos', [path], [{ path }, 7] as never);
  return { desktop, messages, handlers, workspace, from, openInspector, openAtInterruption };
}
const told = (window: MemoryWindow | undefined) => window?.sent.map(({ name, args }) => [name, ...args]);
const selection = (sourcePath: string) => ({ sourcePath, directory: '/photos', selectedPaths: [sourcePath] });

test('one inspector opens, hidden until its page is ready, and takes later selections', async () => {
  const { desktop, handlers, workspace, from, openInspector } = openWorkspace();
  // Both calls start before either has its displays. The first to resume opens the window; the
  // second finds it there, focuses it and sends its own selection.
  await Promise.all([openInspector('/photos/a.jpg'), openInspector('/photos/b.jpg')]);
  const [, inspector, ...others] = desktop.control.windows;
  if (!inspector) throw new Error('No inspector.');
  expect(others).toEqual([]);
  const query = new URL(inspector.url()).searchParams;
  // The address carries the selection of the call that opened the window, although b.jpg was
  // already the latest one by then.
  expect([query.get('inspector'), query.get('selection')]).toEqual(['1', '["/photos/a.jpg"]']);
  const path = '/photos/b.jpg';
  expect(told(inspector)?.at(-1)).toEqual(['onInspectorSelection', { ...selection(path), selectedAssets: [{ path }] }]);
  // Only the inspector itself can report that it is ready; the same call from the workspace must
  // leave it hidden.
  handlers.markInspectorReady(from(workspace));
  expect(inspector.isVisible()).toBe(false);
  handlers.markInspectorReady(from(inspector));
  expect(inspector.isVisible()).toBe(true);
});

test('a reloaded inspector is told the selection again, and a reloaded workspace closes it', async () => {
  const { desktop, workspace, openInspector } = openWorkspace();
  await openInspector('/photos/a.jpg');
  const [, inspector] = desktop.control.windows;
  // Setting the same address again counts as a reload. The two messages come from the first load
  // and from this one.
  inspector?.setUrl(inspector.url());
  expect(inspector?.sent.map(({ name }) => name)).toEqual(['onInspectorSelection', 'onInspectorSelection']);
  // The listener that closes the inspector is added once the workspace's first load has ended, so
  // only a later load, such as this, sets it off.
  workspace.setUrl(workspace.url());
  expect(inspector?.isDestroyed()).toBe(true);
});

test('selections go to the other window, keys to the workspace, and it learns of the closing', async () => {
  const { desktop, handlers, workspace, from, openInspector } = openWorkspace();
  // There is no inspector yet, so this has no receiver and must simply pass.
  handlers.notifyAssetSelection(from(workspace), selection('/lost'));
  await openInspector('');
  const [, inspector] = desktop.control.windows;
  if (!inspector) throw new Error('No inspector.');
  // The handler looks up where the file is now before passing the selection on, hence
  // '/new/to-inspector' in the expectation below.
  handlers.notifyAssetSelection(from(workspace), selection('/old/to-inspector'));
  handlers.notifyAssetSelection(from(inspector), selection('/to-workspace'));
  handlers.requestGalleryNavigation(from(inspector), 'ArrowRight');
  // The handler closes the inspector only for the inspector's own page, so this request changes
  // nothing.
  handlers.requestInspectorClose(from(workspace));
  expect(inspector.isDestroyed()).toBe(false);
  handlers.requestInspectorClose(from(inspector));
  expect(told(inspector)?.at(-1)).toEqual(['onInspectorSelection', selection('/new/to-inspector')]);
  // The whole list is compared: the workspace must not hear its own selections back, and the
  // closing comes last.
  expect(told(workspace)).toEqual([
    ['onInspectorSelection', selection('/to-workspace')],
    ['onGalleryNavigation', 'ArrowRight'],
    ['onInspectorClosed'],
  ]);
});

test('the inspector and hidden portal windows do not outlive the workspace, and pages stay on their own page', async () => {
  const { desktop, workspace, openInspector, openAtInterruption } = openWorkspace();
  await openInspector('/photos/a.jpg');
  const [, inspector] = desktop.control.windows;
  const portal = { width: 1, height: 1, title: '', isFerlaneWorker: true };
  // The two portal windows differ in nothing but visibility, which decides whether a worker is
  // destroyed along with the workspace.
  const [hidden, shown] = [false, true].map((show) => desktop.windows.create({ ...portal, show }));
  // Anything from the first '?' or '#' is cut off before the comparison, so a jump within the page
  // is allowed.
  expect(workspace.rules?.mayNavigate(`${workspace.url()}#top`)).toBe(true);
  expect(workspace.rules?.mayNavigate('file:///etc/passwd')).toBe(false);
  // Only the https link is handed to the opener; the file link is dropped without a word.
  for (const link of ['https://ferlane.example/help', 'file:///etc/passwd']) workspace.rules?.onOpenRequest(link);
  expect(desktop.control.opened.links).toEqual(['https://ferlane.example/help']);
  expect(desktop.control.permissionRule?.('camera', '')).toBe(false);
  workspace.close();
  expect([inspector, hidden, shown].map((window) => window?.isDestroyed())).toEqual([true, true, false]);
  // The inspector is missing because it closes before the interruption. The hidden worker is still
  // listed because uploads must end before it is destroyed.
  expect(openAtInterruption).toEqual([hidden, shown]);
});

/**
 * The work area fills the whole display, and `x` doubles as the id, so displays side by side get
 * different ids.
 */
const display = (primary: boolean, width: number, height: number, x = 0): Display => {
  const workArea = { x, y: 0, width, height };
  return { id: x, primary, bounds: workArea, workArea };
};

// On the second display the right edge is 1920 + 2560 = 4480, and 4480 - 20 - 620 gives x = 3840;
// 30 above and below leave 1400 - 60 = 1340 in height. On the narrow one 420 by 600 is larger than
// the display, so x turns negative: 400 - 20 - 420 = -40.
test.each([
  ['the second display', [display(true, 1920, 1080), display(false, 2560, 1400, 1920)], [3840, 30, 620, 1340]],
  ['a narrow one', [display(true, 400, 500)], [-40, 30, 420, 600]],
])('the inspector stands on %s', (_, displays, [x, y, width, height]) => {
  expect(inspectorBounds(displays)).toEqual({ x, y, width, height });
});

test('the menu speaks the language, and its command reaches the window in front', () => {
  const { desktop, messages, workspace } = openWorkspace();
  installMenus({ ...desktop, messages, language: 'de' });
  const { menu } = desktop.control;
  expect(menu.map(({ label }) => label)).toEqual(['Ferlane', 'Datei', 'Bearbeiten', 'Ansicht']);
  const open = menu[1]?.entries[0];
  // The `in` check is for the types: not every menu entry has a `click`.
  if (open && 'click' in open) open.click?.();
  expect(told(workspace)).toEqual([['onOpenRequested']]);
});

test('quitting asks once while work would be lost', async () => {
  const { desktop, workspace, from } = openWorkspace();
  const work = { isBusy: true };
  const { control } = desktop;
  const { quitApp } = createQuitHandlers({ ...desktop, isBusy: () => work.isBusy, translate: (text) => text });
  // The answers are used up in order: 0 keeps the program running, 1 lets it quit.
  control.answers.messageBox.push({ response: 0 }, { response: 1 });
  // The second request arrives while the question is still open and shares its answer, so one box
  // serves both.
  expect(await Promise.all([quitApp(from(workspace)), quitApp(from(workspace))])).toEqual([false, false]);
  expect([control.messageBoxes.length, control.hasQuit]).toEqual([1, false]);
  expect([await quitApp(from(workspace)), control.hasQuit]).toEqual([true, true]);
  work.isBusy = false;
  // Without work to lose there is no question, so the count stays at the two boxes from before.
  expect([await quitApp(from(workspace)), control.messageBoxes.length]).toEqual([true, 2]);
});
