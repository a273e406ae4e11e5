import { once } from 'node:events';
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { findBrowser } from '../src/desktop/browser/find-browser.ts';
import { startBrowser } from '../src/desktop/browser/start-browser.ts';
import type { PortalProfile } from '../src/desktop/types.ts';
import { until } from './support/attach.ts';
import { type DesktopStage, openDesktop } from './support/desktop.ts';

let stage: DesktopStage;
const folder = mkdtempSync(join(tmpdir(), 'ferlane-portal-'));
/** Every request that reached the site, with its cookies. */
const requests: string[] = [];
/** The site sends everybody on to another page. */
let hasSessionEnded = false;
const portalPage = `<title>Portal</title><input type="file" multiple>
  <a id="allowed" target="_blank" href="/allowed">x</a><a id="refused" target="_blank" href="/refused">x</a>`;
const site = createServer((request, response) => {
  requests.push(`${request.url} ${request.headers.cookie ?? ''}`.trim());
  response.setHeader('content-type', 'text/html');
  // Without an end date: such a cookie ends with an ordinary browser.
  if (request.url === '/sign-in') response.setHeader('set-cookie', 'session=ann');
  if (request.url === '/download') response.setHeader('content-disposition', 'attachment; filename="photo.jpg.sh"');
  if (request.url === '/' && hasSessionEnded) response.writeHead(302, { location: '/ended' });
  response.end(portalPage);
});
const url = (path: string) => `http://127.0.0.1:${(site.address() as AddressInfo).port}${path}`;
const size = { width: 900, height: 700 };
const openPage = async (portal: PortalProfile, address = url('/')) => {
  const page = await portal.createPage(size);
  await page.navigate(address);
  return page;
};

beforeAll(async () => {
  // Browsers put downloads below it.
  process.env.HOME = folder;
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
  const { portals, app } = stage.desktop;
  // A profile from before, which drops such cookies.
  const earlier = join(app.folder('sessionData'), 'portals', 'persist%3Aone', 'Default');
  mkdirSync(earlier, { recursive: true });
  writeFileSync(join(earlier, 'Preferences'), JSON.stringify({ session: { restore_on_startup: 5 } }));
  const one = portals.open('persist:one');
  const two = portals.open('persist:two');
  const signedIn = await openPage(one, url('/sign-in'));
  signedIn.window.destroy();
  // The next page is asked for while the browser is still ending.
  void one.close();
  await openPage(one, url('/one'));
  await openPage(two, url('/two'));
  await one.clearStorage();
  await openPage(one, url('/cleared'));
  const pages = requests.filter((request) => /^\/(one|two|cleared)/.test(request));
  expect(pages).toEqual(['/one session=ann', '/two', '/cleared']);
  await Promise.all([one.close(), two.close()]);
});

test('the windows of a browser that keeps sign-ins do not come back with them', async () => {
  const options = { program: findBrowser(), profile: join(folder, 'profile'), flags: [], keepsSignIns: true };
  const showAlone = async (address: string) => {
    const { protocol, close } = await startBrowser(options);
    await protocol.send('Target.createTarget', { url: address, newWindow: true });
    const open = async () => {
      const { targetInfos } = await protocol.send('Target.getTargets', {});
      return targetInfos.filter(({ type }) => type === 'page').map((page) => page.url);
    };
    await until('the page', async () => (await open()).includes(address));
    // Chromium writes down what is open, and opens what was, after a moment.
    await setTimeout(3000);
    const pages = await open();
    await close();
    return pages;
  };
  expect(await showAlone(url('/first'))).toEqual([url('/first')]);
  expect(await showAlone(url('/second'))).toEqual([url('/second')]);
});

test('a hidden page works at full speed, takes files and is shown with its state', async () => {
  const portal = stage.desktop.portals.open('persist:uploads');
  const page = await openPage(portal);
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
  const { result } = (await page.send('Runtime.evaluate', { expression: 'document.querySelector("input")' })) as {
    result: { objectId: string };
  };
  await page.send('DOM.setFileInputFiles', { files: [photo], objectId: result.objectId });
  const chosen = () => page.evaluate<string>('document.querySelector("input").files[0]?.name');
  expect(await until('the file', chosen)).toBe('boats.jpg');

  page.window.show();
  expect([page.window.isVisible(), page.window.isFerlaneWorker, await chosen()]).toEqual([true, true, 'boats.jpg']);
  const closed = new Promise<void>((resolve) => page.window.on('closed', resolve));
  await portal.close();
  await closed;
});

test('a pop-up opens only where the program allows it; a refused one never reaches the site', async () => {
  const portal = stage.desktop.portals.open('persist:pop-ups');
  const page = await openPage(portal);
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

test('no page of a portal puts a file onto this computer', async () => {
  const portal = stage.desktop.portals.open('persist:downloads');
  const page = await openPage(portal);
  await page.evaluate(`for (const href of ['/download', 'data:text/plain,x'])
    Object.assign(document.createElement('a'), { href, download: 'b.sh' }).click()`);
  await page.navigate(url('/download')).catch(() => {});
  await until('the request', async () => requests.includes('/download'));
  await setTimeout(1000);
  expect(readdirSync(folder, { recursive: true }).filter((name) => /\.sh|crdownload/.test(String(name)))).toEqual([]);
  await portal.close();
});

test('a portal’s browser asks for new lists of revoked certificates', async () => {
  const asked: string[] = [];
  const updates = createServer(async (request, response) => {
    asked.push(String(Buffer.concat(await request.toArray())));
    response.end('{}');
  }).listen(0, '127.0.0.1');
  await once(updates, 'listening');
  const source = `http://127.0.0.1:${(updates.address() as AddressInfo).port}/`;
  const browser = join(folder, 'browser');
  writeFileSync(
    browser,
    `#!/bin/sh\nexec '${findBrowser()}' --component-updater=fast-update,url-source=${source} "$@"`,
  );
  chmodSync(browser, 0o755);
  vi.stubEnv('FERLANE_BROWSER_PATH', browser);
  const portal = stage.desktop.portals.open('persist:certificates');
  await openPage(portal);
  const certificateLists = 'hfnkpimlhhgieaddgfemjhofmfblmnib';
  await until('the question', async () => asked.some((question) => question.includes(certificateLists)));
  vi.unstubAllEnvs();
  await portal.close();
  updates.close();
});

test('a page that cannot be loaded is an error; one that guards against leaving lets the program go on', async () => {
  const portal = stage.desktop.portals.open('persist:leaving');
  const hidden = await openPage(portal);
  await expect(hidden.navigate('http://127.0.0.1:1/')).rejects.toThrow('ERR_');
  await hidden.navigate(url('/'));
  // Two uploads of the site find at once that the session has ended. Chromium's page sometimes crashes over that; it is
  // loaded again then, and the site sends it on.
  hasSessionEnded = true;
  await hidden.evaluate(`addEventListener("beforeunload", (event) => event.preventDefault());
    for (const _upload of [1, 2]) setTimeout(() => location.assign("/ended"))`);
  await until('the other page', async () => hidden.window.url() === url('/ended'));
  hasSessionEnded = false;

  const page = await portal.createPage({ ...size, isFerlaneWorker: false });
  await page.navigate(url('/'));
  page.window.show();
  await page.evaluate('addEventListener("beforeunload", (event) => event.preventDefault())');
  await page.navigate(url('/next'));
  await page.evaluate('addEventListener("beforeunload", (event) => event.preventDefault())');
  const asked = page.evaluate('new Promise(() => {})');
  const closed = new Promise<void>((resolve) => page.window.on('closed', resolve));
  page.window.close();
  await closed;
  await expect(asked).rejects.toThrow('closed');
});
