import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { DesktopWindow } from '../src/desktop/types.ts';
import { until } from './support/attach.ts';
import { type DesktopStage, openDesktop } from './support/desktop.ts';

let stage: DesktopStage;
const site = createServer((_request, response) => {
  response.setHeader('content-type', 'text/html');
  response.end('<title>Remote</title>');
});
const siteUrl = () => `http://127.0.0.1:${(site.address() as AddressInfo).port}/`;

beforeAll(async () => {
  site.listen(0, '127.0.0.1');
  stage = await openDesktop();
  const { messages } = stage.desktop;
  messages.handle('getAccountStatus', ({ url, isMainFrame }) => ({ url, isMainFrame }));
  messages.handle('saveAppPreference', (_sender, key, value) => ({ key, value }));
  messages.handle('quitApp', () => {
    throw Object.assign(new Error('Disk full'), { code: 'ENOSPC', status: 507 });
  });
});
afterAll(async () => {
  site.close();
  await stage.close();
});

/** Every trace of the bridge that a page could find. */
const traces = 'Object.getOwnPropertyNames(globalThis).filter((name) => /ferlane/i.test(name))';

test('answers, errors and large data cross unchanged in both directions', async () => {
  const window = await stage.openPage('large page/index.html', '');
  expect(await window.evaluate('ferlane.getAccountStatus()')).toEqual({ url: window.url(), isMainFrame: true });
  const error = await window.evaluate(
    'ferlane.quitApp().catch(({ message, code, status }) => [message, code, status])',
  );
  expect(error).toEqual(['Disk full', 'ENOSPC', 507]);
  // Cut anywhere, some slice would end inside one of these characters.
  const isSame = await window.evaluate(`(async () => {
    const text = 'a' + '😀“'.repeat(400_000);
    const { key, value } = await ferlane.saveAppPreference('text', { text });
    return key === 'text' && value.text === text;
  })()`);
  expect(isSame).toBe(true);

  await window.evaluate('ferlane.onOpenRequested((...args) => { globalThis.heard = args })');
  window.send('onOpenRequested', { list: [1, null] }, undefined, 'ä');
  await until('the broadcast', () => window.evaluate('globalThis.heard'));
  expect(await window.evaluate('[heard.length, heard[0], heard[1] === undefined, heard[2]]')).toEqual([
    3,
    { list: [1, null] },
    true,
    'ä',
  ]);
  window.destroy();
});

test('a page does not keep what it was sent', async () => {
  const window = await stage.openPage('busy/index.html', '');
  await window.evaluate(`(async () => {
    const text = 'x'.repeat(1_000_000);
    for (let n = 0; n < 60; n++) await ferlane.saveAppPreference('text', n + text);
  })()`);
  const page = await stage.page('busy/index.html');
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  await session.send('HeapProfiler.collectGarbage');
  const { metrics } = await session.send('Performance.getMetrics');
  expect(metrics.find(({ name }) => name === 'JSHeapUsedSize')?.value).toBeLessThan(40_000_000);
  window.destroy();
});

test('a frame, a remote page and a page at another address have no bridge', async () => {
  const frames = `<iframe src="index.html?inner"></iframe><iframe src="${siteUrl()}"></iframe>`;
  const window = await stage.openPage(
    'framed/index.html',
    `<script>top === window && document.write(\`${frames}\`)</script>`,
  );
  const page = await stage.page('framed/index.html');
  await until('the frames', async () => page.frames().length === 3 && page.frames().every((frame) => frame.url()));
  const inFrames = await Promise.all(page.frames().map((frame) => frame.evaluate(traces)));
  expect(inFrames.map((found) => (found as string[]).includes('ferlane'))).toEqual([true, false, false]);
  expect(inFrames.slice(1)).toEqual([[], []]);

  const other = stage.writePage('framed/other.html', '');
  window.setNavigationRules({ mayNavigate: () => true, onOpenRequest: () => {} });
  for (const address of [`file://${other}`, siteUrl()]) {
    await page.goto(address);
    expect([await page.evaluate(traces), window.url()]).toEqual([[], address]);
  }
  window.destroy();
});

test('a page stays where it is and opens no windows; the program hears of its wishes', async () => {
  const window = await stage.openPage(
    'links/index.html',
    `<a id="leave" href="${siteUrl()}leave">x</a><a id="new" target="_blank" href="${siteUrl()}new">x</a>`,
  );
  const [asked, wished]: string[][] = [[], []];
  window.setNavigationRules({
    mayNavigate: (url) => asked?.push(url) === 0,
    onOpenRequest: (url) => wished?.push(url),
  });
  const page = await stage.page('links/index.html');
  await page.locator('#new').click();
  await page.locator('#leave').click({ modifiers: ['Control'] });
  await page.evaluate('open("https://example.test/")');
  await page.locator('#leave').click({ noWaitAfter: true });
  await until('the refusal', async () => asked?.length);
  expect(wished).toEqual([`${siteUrl()}new`, `${siteUrl()}leave`, 'https://example.test/']);
  expect(asked).toEqual([`${siteUrl()}leave`]);
  expect(await page.evaluate('location.pathname')).toContain('links/index.html');
  expect(stage.desktop.windows.all()).toEqual([window]);
  window.destroy();
});

test('the menu works by keyboard and leaves the text field its caret', async () => {
  const chosen: string[] = [];
  stage.desktop.menu.set([
    {
      label: 'File',
      entries: [
        { label: 'Open', accelerator: 'CmdOrCtrl+O', click: () => chosen.push('open') },
        { label: 'Close', accelerator: 'CmdOrCtrl+Shift+W', click: () => chosen.push('close') },
      ],
    },
    { label: 'Edit', entries: [{ label: 'Undo', role: 'undo' }, { type: 'separator' }, { label: 'Cut', role: 'cut' }] },
  ]);
  const window = await stage.openPage(
    'menu/index.html',
    '<input><script>keys = []; addEventListener("keydown", (event) => keys.push(event.key + event.defaultPrevented))</script>',
  );
  const page = await stage.page('menu/index.html');
  const value = () => page.locator('input').inputValue();
  await page.locator('input').fill('harbour');
  await page.keyboard.press('Shift+Home');
  for (const key of ['F10', 'ArrowRight', 'ArrowUp', 'Enter']) await page.keyboard.press(key);
  await until('the cut', async () => (await value()) === '');
  for (const key of ['Alt', 'ArrowRight', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
  await until('the undo', async () => (await value()) === 'harbour');

  // What the page has another use for is the page's.
  await page.evaluate('void (onkeydown = (event) => event.key === "W" && event.preventDefault())');
  for (const key of ['Control+Shift+W', 'Control+o']) await page.keyboard.press(key);
  await until('the shortcut', async () => chosen.length);
  expect(chosen).toEqual(['open']);
  await page.evaluate('keys.length = 0');
  for (const key of ['Control+p', 'Control+w', 'x']) await page.keyboard.press(key);
  expect(await page.evaluate('keys')).toEqual(['Controlfalse', 'ptrue', 'Controlfalse', 'wtrue', 'xfalse']);
  window.destroy();
});

test('the browser’s own menu opens for text only', async () => {
  const window = await stage.openPage(
    'pointing/index.html',
    '<input value="x"><p>Words</p><button>Go</button>' +
      '<script>menus = []; addEventListener("contextmenu", (event) => {' +
      'menus.push(event.defaultPrevented); event.preventDefault(); })</script>',
  );
  const page = await stage.page('pointing/index.html');
  const rightClick = (selector: string) => page.locator(selector).click({ button: 'right' });
  for (const selector of ['input', 'button', 'p']) await rightClick(selector);
  await page.locator('p').selectText();
  await rightClick('p');
  expect(await page.evaluate('menus')).toEqual([false, true, true, false]);
  window.destroy();
});

test('a message box answers by keyboard, by its close button, and holds its window meanwhile', async () => {
  const { dialogs } = stage.desktop;
  const window = await stage.openPage('asking/index.html', '<button onclick="clicked = true">x</button>');
  const parent = await stage.page('asking/index.html');
  const options = { message: 'Quit?', buttons: ['Cancel', 'Quit anyway'], defaultId: 0, cancelId: 0 };
  const answer = dialogs.messageBox({ ...options, checkboxLabel: 'Always' }, window);
  const box = await stage.page('box.html');
  await box.getByLabel('Always').check();
  await until('a window as high as its text', () =>
    box.evaluate(() => innerHeight === document.querySelector('main')?.offsetHeight),
  );
  await parent.locator('button').click({ force: true });
  expect(await parent.evaluate('typeof clicked')).toBe('undefined');
  expect(stage.desktop.windows.all()).toEqual([window]);
  await box.getByText('Quit anyway').focus();
  // The box closes while the key is still on its way.
  await box.keyboard.press('Enter').catch(() => {});
  expect(await answer).toEqual({ response: 1, checkboxChecked: true });

  const closed = dialogs.messageBox({ ...options, title: 'Second' }, window);
  await (await stage.page('Second')).close();
  expect(await closed).toEqual({ response: 0, checkboxChecked: false });
  await parent.locator('button').click();
  expect(await parent.evaluate('clicked')).toBe(true);
  window.destroy();
});

test('what comes up by itself waits until nobody writes, and gives the focus back to the window that had it', async () => {
  const { dialogs, windows } = stage.desktop;
  const gallery = await stage.openPage('gallery/index.html', '');
  const writing = await stage.openPage('writing/index.html', '<input autofocus>');
  const page = await stage.page('writing/index.html');
  await until('the focus', async () => windows.focused() === writing);
  await page.keyboard.press('a');
  const onRest = vi.fn();
  const rest = windows.whenKeysRest().then(onRest);
  for (const key of ['b', 'c']) {
    await page.waitForTimeout(3000);
    await page.keyboard.press(key);
  }
  expect(onRest).not.toHaveBeenCalled();
  await rest;
  const focus = vi.spyOn(writing, 'focus');
  const answer = dialogs.messageBox({ message: 'Which one?', buttons: ['This', 'That'] }, gallery);
  await (await stage.page('box.html')).getByText('That').click();
  expect(await answer).toMatchObject({ response: 1 });
  expect(focus).toHaveBeenCalledOnce();
  for (const window of [writing, gallery]) window.destroy();
}, 60_000);

test('a hidden window shows nothing before `show`, and a small one grows back to its least size', async () => {
  const { windows } = stage.desktop;
  const window = windows.create({
    width: 500,
    height: 400,
    minWidth: 420,
    minHeight: 300,
    title: 'Least',
    show: false,
  });
  await window.loadPage(stage.writePage('hidden/index.html', '<p>Half built</p>'));
  const opacity = () => window.evaluate('getComputedStyle(document.documentElement).opacity');
  expect([window.isVisible(), await opacity(), await window.evaluate('document.title')]).toEqual([false, '0', 'Least']);
  window.show();
  await until('the page', async () => (await opacity()) === '1');
  const page = await stage.page('hidden/index.html');
  const session = await page.context().newCDPSession(page);
  const { windowId } = await session.send('Browser.getWindowForTarget');
  await session.send('Browser.setWindowBounds', { windowId, bounds: { width: 350, height: 350 } });
  await until('the least width', async () => (await window.bounds()).width === 420);
  window.destroy();
});

test('the last window counts as closed only when no other follows at once', async () => {
  let closings = 0;
  const stop = stage.desktop.app.on('window-all-closed', () => closings++);
  const first = await stage.openPage('first.html', '');
  first.destroy();
  const next: DesktopWindow = await stage.openPage('next.html', '');
  expect(closings).toBe(0);
  const closed = new Promise<void>((resolve) => next.on('closed', resolve));
  next.close();
  await closed;
  await until('the event', async () => closings);
  stop();
});
