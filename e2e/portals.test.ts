import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { portalHosts } from '../src/main/configuration.ts';
import type { BatchCache } from '../src/main/features/portals/getty-images/batch-cache.ts';
import { createPortals } from '../src/main/features/portals/portals.ts';
import type { Portals } from '../src/main/features/portals/types.ts';
import { gettyLogin } from '../tools/test-portals/getty-images.ts';
import { startTestPortals, type TestPortals } from '../tools/test-portals/test-portals.ts';
import { until } from './support/attach.ts';
import { type DesktopStage, openDesktop } from './support/desktop.ts';
import { portalUser } from './support/portal-user.ts';
import { drawSamplePhotos } from './support/sample-photos.ts';
import { openComputer, showFolder } from './support/signed-in.ts';

let portals: TestPortals;
/** For the whole program alone: what it sends is not held up by the other tests. */
let site: TestPortals;
let stage: DesktopStage;
let program: Portals;
let gettyBatches: BatchCache;
let language = 'en';
/** What the pages are told of the connection to Getty Images. */
const gettyStates: string[] = [];
const folder = mkdtempSync(join(tmpdir(), 'ferlane-portals-'));

beforeAll(async () => {
  [portals, site] = await Promise.all([startTestPortals(), startTestPortals()]);
  Object.assign(process.env, portals.environment);
  stage = await openDesktop();
  ({ portals: program, gettyBatches } = createPortals({
    portals: stage.desktop.portals,
    hosts: portalHosts(false),
    appRoot: stage.desktop.app.appRoot(),
    getLanguage: () => language,
    onGettyClosed: () => gettyStates.push('deferred'),
  }));
});
afterAll(async () => {
  await stage?.close();
  await Promise.all([portals?.close(), site?.close()]);
  rmSync(folder, { recursive: true, force: true });
});

/** What a portal needs to know of a file, and the pause that the user may want. */
const fileNamed = (name: string, mediaKind: 'photo' | 'video' = 'photo') => {
  const filePath = join(folder, name);
  const content = `The file ${name}. `.repeat(50);
  // A page cannot go on sending a file that was written again.
  if (!existsSync(filePath)) writeFileSync(filePath, content);
  const pause = new AbortController();
  return { filePath, filename: name, mediaKind, size: content.length, signal: pause.signal, pause };
};
/** Seconds, for an upload that something is to happen to on its way. */
const SLOW = 90;
const arrived = (portal: string) => portals.received.filter((file) => file.portal === portal).map(({ name }) => name);
const failure = (failureCode: string) => expect.objectContaining({ failureCode });
const settled = async (uploads: Promise<unknown>[]) =>
  (await Promise.allSettled(uploads)).map((one) => (one.status === 'fulfilled' ? one.value : one.reason));

test.concurrent('Adobe Stock gets one file after the other, each confirmed by itself, and none twice', {
  timeout: 400_000,
}, async () => {
  const user = portalUser(stage, 'persist:adobe-stock-contributor');
  const { state } = portals.adobe;
  const signIn = async () => {
    const signedIn = program.loginAdobeBrowser();
    await expect(program.loginAdobeBrowser()).rejects.toThrow('The Adobe sign-in window is already open.');
    await (await user.page('portfolio')).click('#sign-in');
    await signedIn;
  };
  const send = (...names: string[]) => names.map((name) => program.uploadAdobeInBrowser(fileNamed(name)));
  expect(await program.checkAdobeBrowserSession()).toEqual({ configured: false });
  await signIn();
  expect(await program.checkAdobeBrowserSession()).toEqual({ configured: true });

  // Paused while the second file is on its way: it is cut off, and goes out whole the next time.
  const second = fileNamed('second.jpg');
  const delivered = { bytesSent: expect.any(Number) };
  const [first, ...others] = [...send('first.jpg'), program.uploadAdobeInBrowser(second), ...send('third.jpg')];
  const paused = settled(others);
  await until('the first file', async () => arrived('adobe').length);
  state.uploadSeconds = SLOW;
  expect(await first).toEqual(delivered);
  const page = await user.page('Contributor portal');
  await page.waitForSelector('.upload-tile__placeholder', { state: 'attached' });
  second.pause.abort();
  expect(await paused).toEqual([failure('paused'), failure('paused')]);
  state.uploadSeconds = 0;
  await settled(send('second.jpg', 'third.jpg'));
  expect(arrived('adobe')).toEqual(['first.jpg', 'second.jpg', 'third.jpg']);

  // The session ends half-way: the sign-in page confirms nothing.
  state.uploadSeconds = SLOW;
  const lost = settled(send('fourth.jpg', 'fifth.jpg'));
  await page.waitForSelector('.upload-tile__placeholder', { state: 'attached' });
  portals.adobe.signOutAll();
  expect(await lost).toEqual([failure('credentials'), failure('credentials')]);
  await signIn();

  // Only the user can help where the page is not as expected: the window is shown, with the strip.
  state.case = 'no-button';
  expect(await settled(send('fourth.jpg'))).toEqual([failure('browser-user-action')]);
  state.case = 'dutch';
  language = 'de';
  const canceled = settled(send('fourth.jpg', 'fifth.jpg'));
  await until('the upload', async () =>
    String(await user.inStrip('document.querySelector("[role=status]").textContent')).includes('lädt noch 2'),
  );
  await user.inStrip('document.querySelector("button").click()');
  expect(await canceled).toEqual([failure('browser-user-action'), failure('browser-user-action')]);

  state.uploadSeconds = 0;
  state.case = 'upload-failed';
  expect(await settled(send('fourth.jpg'))).toEqual([failure('transfer')]);
  state.case = 'never-busy';
  const [fourth, ...rest] = send('fourth.jpg', 'fifth.jpg');
  const closed = settled(rest);
  await until('the fourth file', async () => arrived('adobe').length === 4);
  state.uploadSeconds = SLOW;
  expect(await fourth).toEqual(delivered);
  await page.close();
  expect(await closed).toEqual([failure('browser-user-action')]);
  expect(arrived('adobe')).toEqual(['first.jpg', 'second.jpg', 'third.jpg', 'fourth.jpg']);
});

test.concurrent('AmazingAerials gets the files of a folder together, and tells of each what became of it', {
  timeout: 300_000,
}, async () => {
  const user = portalUser(stage, 'persist:amazing-aerial-contributor');
  const { state } = portals.amazingAerials;
  const signIn = async () => {
    const signedIn = program.loginAmazingAerialBrowser();
    await (await user.page('redirect_url')).click('button');
    await signedIn;
  };
  const upload = (name: string) => {
    const file = fileNamed(name, 'video');
    return program.uploadAmazingAerialInBrowser({ ...file, sourcePath: file.filePath });
  };
  const delivered = { bytesSent: expect.any(Number) };
  expect(await program.checkAmazingAerialBrowserSession()).toEqual({ configured: false });
  await signIn();
  expect(await program.checkAmazingAerialBrowserSession()).toEqual({ configured: true });

  state.case = 'duplicates';
  expect(await settled(['coast.mp4', 'duplicate.mp4', 'river.mp4'].map(upload))).toEqual([
    delivered,
    failure('eligibility'),
    delivered,
  ]);

  // The rows of the last time are still there: "Uploaded" in them says nothing of a file of the same name.
  Object.assign(state, { case: 'old-rows', uploadSeconds: SLOW });
  const again = fileNamed('coast.mp4', 'video');
  const paused = settled([program.uploadAmazingAerialInBrowser({ ...again, sourcePath: '/other/coast.mp4' })]);
  const page = await user.page('AmazingAerials');
  await page.waitForSelector('li:has-text("Uploading")', { state: 'attached' });
  again.pause.abort();
  expect(await paused).toEqual([failure('paused')]);
  state.uploadSeconds = 0;
  expect(await settled([upload('coast.mp4')])).toEqual([delivered]);

  state.uploadSeconds = SLOW;
  const lost = settled(['hills.mp4', 'lake.mp4'].map(upload));
  await page.waitForSelector('li:has-text("Uploading")', { state: 'attached' });
  portals.amazingAerials.signOutAll();
  expect(await lost).toEqual([failure('credentials'), failure('credentials')]);
  expect(arrived('amazing-aerials').sort()).toEqual(['coast.mp4', 'coast.mp4', 'river.mp4']);
  await program.clearAmazingAerialBrowserSession();
  await until('the closed window', async () => {
    program.closeAmazingAerialBrowserIfIdle(false);
    return page.isClosed();
  });
});

test.concurrent('Getty Images gets dated batches with their metadata, and knows a file that is there already by its content', {
  timeout: 400_000,
}, async () => {
  const user = portalUser(stage, 'persist:getty-images-contributor');
  const mappings = [{ keyword: 'Boat', source: '', origin: 'manual' }];
  const upload = (name: string, fingerprint = name, file = fileNamed(name)) =>
    program.uploadGettyInBrowser({
      ...file,
      fingerprint,
      credentials: gettyLogin,
      metadata: { title: name, location: 'Kenya', gettyKeywords: ['Boat'], gettyKeywordMappings: mappings },
      capturedAt: '',
      technical: {},
      onConnectionStatus: (state) => gettyStates.push(state),
    });
  const { state } = portals.getty;
  const delivered = { bytesSent: expect.any(Number), batchId: expect.any(String) };
  const importedNames = () => state.batches[0]?.imported.map((csv) => csv.match(/^[\w-]+\.jpg/gm));

  const names = ['beach-sunset.jpg', 'sunset.jpg'];
  expect(await settled(names.map((name) => upload(name)))).toEqual([delivered, delivered]);
  expect([gettyStates, importedNames()]).toEqual([['checking', 'connected'], [names]]);
  const windows = stage.desktop.windows.all().filter((window) => window.url().includes('contribute/batches'));
  expect(windows.map((window) => window.isVisible())).toEqual([false]);

  // The cookies of the running upload do not make a wrong password right.
  expect(await program.testGettyBrowserCredentials(gettyLogin.username, 'wrong')).toEqual({
    ok: false,
    error: 'Getty Images rejected this login. Check the username and password.',
  });
  expect(await program.testGettyBrowserCredentials(gettyLogin.username, gettyLogin.password)).toEqual({ ok: true });

  // Another file of that name would be taken for it; the file itself is not sent again. A refused import is made up for.
  state.csvStatus = 400;
  const mixed = [upload('sunset.jpg', 'another camera'), upload('sunset.jpg'), upload('dawn.jpg')];
  expect(await settled(mixed)).toEqual([failure('filename'), delivered, expect.any(Error)]);
  state.csvStatus = 200;
  expect(await upload('dawn.jpg')).toEqual(delivered);
  expect(importedNames()).toEqual([names, ['dawn.jpg']]);

  // The page goes on sending while uploads are paused, and is not cut off afterwards.
  state.uploadSeconds = 25;
  const noon = fileNamed('noon.jpg');
  const paused = settled([upload('noon.jpg', 'noon', noon)]);
  const page = await user.page('contribute/batches');
  await page.waitForSelector('[data-testid="ghost-loader"]', { state: 'attached' });
  noon.pause.abort();
  expect(await paused).toEqual([failure('paused')]);
  expect(await upload('noon.jpg', 'noon')).toEqual(delivered);

  // Half received when the program was killed, one of them long ago. The portal may still be at work on the other.
  state.uploadSeconds = 0;
  const [batch] = state.batches;
  const leaveHalf = (name: string, unfinishedSince = Date.now()) => {
    const file = { id: name, file_name: name, status: 'transferring' as 'transferring' | 'received' };
    batch?.files.push(file);
    gettyBatches.recordFiles([{ batchId: batch?.id ?? '', name, fingerprint: name, unfinishedSince }]);
    return file;
  };
  leaveHalf('cut-off.jpg', 1);
  const inWork = leaveHalf('in-work.jpg');
  const slow = upload('in-work.jpg');
  const others = [upload('cut-off.jpg'), upload('dusk.jpg')];
  expect(await settled(others)).toEqual([delivered, delivered]);
  inWork.status = 'received';
  expect(await slow).toEqual({ ...delivered, batchId: batch?.id });
  expect(state.batches[0]?.files.map(({ file_name }) => file_name)).toEqual(['cut-off.jpg', 'dusk.jpg']);

  // The session ends half-way: the program signs in again, and finds out what has arrived.
  state.uploadSeconds = 12;
  const evening = upload('evening.jpg');
  await page.waitForSelector('[title="evening.jpg"]', { state: 'attached' });
  portals.getty.signOutAll();
  await until('the file put aside', async () => gettyBatches.findFile('evening.jpg', 'evening.jpg')?.unfinishedSince);
  const [file] = state.batches.flatMap(({ files }) => files.filter(({ file_name }) => file_name === 'evening.jpg'));
  if (file) file.status = 'received';
  expect(await evening).toEqual(delivered);

  const once = [...names, 'dawn.jpg', 'noon.jpg', 'cut-off.jpg', 'dusk.jpg'];
  expect(arrived('getty').sort()).toEqual(once.sort());
  await until('the closed window', async () => {
    program.closeGettyBrowserIfIdle(false);
    return gettyStates.at(-1) === 'deferred';
  });
});

test.concurrent('the whole program brings photos to Getty Images with a saved login, and with the words they were given', async () => {
  const photos = join(folder, 'Photos');
  mkdirSync(photos);
  const drawn = await drawSamplePhotos(join(folder, 'drawn'));
  const names = ['lake_1.jpg', 'lake_2.jpg'];
  // As large as the agency wants them.
  const taken = { IFD2: { DateTimeOriginal: '2026:03:07 12:00:00' } };
  for (const [n, name] of names.entries())
    await sharp(drawn[n]).resize(3000).withExif(taken).toFile(join(photos, name));
  const computer = await openComputer();
  try {
    const { page } = await computer.openWorkspace({ env: site.environment });
    await page.evaluate(async (login) => {
      const tested = await window.ferlane.testGettyCredentials(login);
      if (!tested.ok) throw new Error(tested.error);
      await window.ferlane.saveGettyCredentials(login);
      const choice = { enabled: true, photos: true, videos: true, exclusive: false };
      await window.ferlane.saveAgencyInclusion({ 'Getty Images / iStock': choice });
    }, gettyLogin);
    await page.evaluate(
      async (paths) => {
        for (const path of paths) {
          const asset = await window.ferlane.inspectAsset(path);
          const metadata = {
            title: 'A lake, "still" at dawn',
            description: 'Zürichsee',
            keywords: ['lake'],
            location: 'Zürich, Switzerland',
            gettyKeywords: ['Lake', 'Water'],
            gettyKeywordMappings: ['Lake', 'Water'].map((keyword) => ({ keyword, source: '', origin: 'manual' })),
          };
          if (asset) await window.ferlane.saveAssetMetadata({ ...asset, metadata });
        }
      },
      names.map((name) => join(photos, name)),
    );
    await showFolder(page, photos);
    await page.locator('.asset-card').nth(1).waitFor();
    await page.locator('.asset-card').first().click();
    await page.keyboard.press('Control+a');
    await page.getByRole('tab', { name: 'Agency delivery' }).click();
    await page.locator('#upload-now:not([disabled])').click();
    await expect.poll(() => page.locator('#agency-list select').inputValue(), { timeout: 60_000 }).toBe('Uploaded');

    expect(site.received.map(({ name }) => name).sort()).toEqual(names);
    const words = '2026-03-07,"A lake, ""still"" at dawn",Switzerland,,Zürichsee,"Lake,Water"';
    const rows = site.getty.state.batches[0]?.imported[0]?.trim().split('\r\n');
    expect(rows?.slice(1).sort()).toEqual(names.map((name) => `${name},${words}`));
  } finally {
    await computer.close();
  }
});
