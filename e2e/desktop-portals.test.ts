import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { until } from './support/attach.ts';
import { type DesktopStage, openDesktop } from './support/desktop.ts';

let stage: DesktopStage;
const folder = mkdtempSync(join(tmpdir(), 'ferlane-portal-'));
/** Every request that reached the site, with its cookies. */
const requests: string[] = [];
const portalPage = `<title>Portal</title><input type="file" multiple>
  <a id="allowed" target="_blank" href="/allowed">x</a><a id="refused" target="_blank" href="/refused">x</a>`;
const site = createServer((request, response) => {
  requests.push(`${request.url} ${request.headers.cookie ?? ''}`.trim());
  response.setHeader('content-type', 'text/html');
  if (request.url === '/sign-in') response.setHeader('set-cookie', 'session=ann; Max-Age=100000');
  response.end(portalPage);
});
const url = (path: string) => `http://127.0.0.1:${(site.address() as AddressInfo).port}${path}`;
const size = { width: 900, height: 700 };

beforeAll(async () => {
  site.listen(0, '127.0.0.1');
  stage = await openDesktop();
});
afterAll(async () => {
  site.closeAllConnections();
  site.close();
  await stage.close();
  rmSync(folder, { recursive: true, force: true });
});

test('a portal stays signed in over a restart, apart from other portals, until its storage is cleared', async () => {
  const { portals } = stage.desktop;
  const first = await portals.open('persist:one');
  await first.createPage({ url: url('/sign-in'), ...size });
  await first.close();

  const again = await portals.open('persist:one');
  await again.createPage({ url: url('/one'), ...size });
  await (await portals.open('persist:two')).createPage({ url: url('/two'), ...size });
  await again.clearStorage();
  await again.createPage({ url: url('/cleared'), ...size });
  const pages = requests.filter((request) => /^\/(one|two|cleared)/.test(request));
  expect(pages).toEqual(['/one session=ann', '/two', '/cleared']);
  await again.close();
});

test('a hidden page works at full speed, takes files and is shown with its state', async () => {
  const portal = await stage.desktop.portals.open('persist:uploads');
  const page = await portal.createPage({ url: url('/'), ...size });
  expect([page.window.isVisible(), page.window.isFerlaneWorker]).toEqual([false, true]);
  expect(stage.desktop.windows.all()).toContain(page.window);
  const frames = await page.evaluate<number>(`new Promise((resolve) => {
    let count = 0;
    const step = () => ++count < 30 ? requestAnimationFrame(step) : resolve(count);
    step();
  })`);
  expect([frames, await page.evaluate('navigator.webdriver')]).toEqual([30, false]);

  const photo = join(folder, 'boats.jpg');
  writeFileSync(photo, 'photo');
  await page.answerFileChooser(() => [photo]);
  await page.evaluate('document.querySelector("input").click()');
  const chosen = () => page.evaluate<string>('document.querySelector("input").files[0]?.name');
  expect(await until('the file', chosen)).toBe('boats.jpg');

  page.window.show();
  expect([page.window.isVisible(), page.window.isFerlaneWorker, await chosen()]).toEqual([true, false, 'boats.jpg']);
  const closed = new Promise<void>((resolve) => page.window.on('closed', resolve));
  await portal.close();
  await closed;
});

test('a pop-up opens only where the program allows it; a refused one never reaches the site', async () => {
  const portal = await stage.desktop.portals.open('persist:pop-ups');
  const page = await portal.createPage({ url: url('/'), ...size });
  const refused: string[] = [];
  page.window.setNavigationRules({
    mayNavigate: () => true,
    mayOpen: (address) => address.endsWith('/allowed'),
    onOpenRequest: (address) => refused.push(address),
  });
  await page.evaluate('document.querySelector("#refused").click()');
  await page.evaluate('document.querySelector("#allowed").click()');
  await until('the allowed pop-up', async () => requests.includes('/allowed'));
  await until('the refusal', async () => refused.length);
  expect(refused).toEqual([url('/refused')]);
  expect(requests).not.toContain('/refused');
  await portal.close();
});

test('a page that cannot be loaded is an error, and its window is gone', async () => {
  const portal = await stage.desktop.portals.open('persist:offline');
  const before = stage.desktop.windows.all();
  await expect(portal.createPage({ url: 'http://127.0.0.1:1/', ...size })).rejects.toThrow('ERR_');
  expect(stage.desktop.windows.all()).toEqual(before);
  await portal.close();
});
