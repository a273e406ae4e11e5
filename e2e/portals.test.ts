import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { portalHosts } from '../src/main/configuration.ts';
import { createPortals } from '../src/main/features/portals/portals.ts';
import { gettyLogin } from '../tools/test-portals/getty-images.ts';
import { startTestPortals, type TestPortals } from '../tools/test-portals/test-portals.ts';
import { until } from './support/attach.ts';
import { type DesktopStage, openDesktop } from './support/desktop.ts';
import { portalUser } from './support/portal-user.ts';
import { copySamplePhotos } from './support/sample-photos.ts';
import { openComputer, showFolder } from './support/signed-in.ts';

let portals: TestPortals;
let stage: DesktopStage;
const folder = mkdtempSync(join(tmpdir(), 'ferlane-portals-'));

beforeAll(async () => {
  portals = await startTestPortals();
  Object.assign(process.env, portals.environment);
  stage = await openDesktop();
});
afterAll(async () => {
  await stage?.close();
  await portals?.close();
  rmSync(folder, { recursive: true, force: true });
});

/** One user's program with portals of its own, so that the tests can run side by side. */
function openPortals(name: string) {
  const sites = portals.copy(name);
  for (const { state } of Object.values(sites)) state.uploadSeconds = FAST;
  const hosts = JSON.stringify(portalHosts(false)).replaceAll('.example', `.${name}.example`);
  const settings = { language: 'en' };
  /** What the pages are told of the connection to Getty Images. */
  const gettyStates: string[] = [];
  const program = createPortals({
    portals: { open: (profile, options) => stage.desktop.portals.open(`${profile}-${name}`, options) },
    hosts: JSON.parse(hosts),
    appRoot: stage.desktop.app.appRoot(),
    getLanguage: () => settings.language,
    onGettyClosed: () => gettyStates.push('deferred'),
  });
  return {
    ...sites,
    program: program.portals,
    settings,
    gettyStates,
    user: (profile: string) => portalUser(stage, `persist:${profile}-${name}`),
    arrived: (site: { name: string }) =>
      portals.received.filter(({ portal }) => portal === site.name).map((file) => file.name),
  };
}

/** What a portal needs to know of a file, and the pause that the user may want. */
const fileNamed = (name: string, mediaKind: 'photo' | 'video' = 'photo') => {
  const filePath = join(folder, name);
  const content = `The file ${name}. `.repeat(40_000);
  // A page cannot go on sending a file that was written again.
  if (!existsSync(filePath)) writeFileSync(filePath, content);
  const pause = new AbortController();
  return { filePath, filename: name, mediaKind, size: content.length, signal: pause.signal, pause };
};
/** Seconds, for an upload that nothing happens to, and for one that something is to happen to on its way. */
const FAST = 0.5;
const SLOW = 900;
const delivered = expect.objectContaining({ bytesSent: expect.any(Number) });
const failure = (failureCode: string) => expect.objectContaining({ failureCode });
const settled = async (uploads: Promise<unknown>[]) =>
  (await Promise.allSettled(uploads)).map((one) => (one.status === 'fulfilled' ? one.value : one.reason));

/** A user who is signed in to Adobe Stock. */
async function openAdobeStock(name: string) {
  const { program, adobe, settings, arrived, ...rest } = openPortals(name);
  const user = rest.user('adobe-stock-contributor');
  const signIn = async () => {
    const signedIn = program.loginAdobeBrowser();
    await expect(program.loginAdobeBrowser()).rejects.toThrow('The Adobe sign-in window is already open.');
    await (await user.page('portfolio')).click('#sign-in');
    await signedIn;
  };
  await signIn();
  return {
    program,
    adobe,
    settings,
    user,
    signIn,
    send: (...names: string[]) => names.map((file) => program.uploadAdobeInBrowser(fileNamed(file))),
    arrived: () => arrived(adobe),
    /** The page shows that a file is on its way. */
    untilSending: async () => {
      const page = await user.page('Contributor portal');
      await page.waitForSelector('.upload-tile__placeholder', { state: 'attached' });
    },
  };
}

test.concurrent('Adobe Stock gets one file after the other, each confirmed by itself, and none twice', {
  timeout: 300_000,
}, async () => {
  const { program, adobe, signIn, send, arrived, untilSending } = await openAdobeStock('adobe');
  const { state } = adobe;
  expect(await program.checkAdobeBrowserSession()).toEqual({ configured: true });

  // Paused while the second file is on its way: it is cut off, and goes out whole the next time.
  const second = fileNamed('second.jpg');
  const [first, ...others] = [...send('first.jpg'), program.uploadAdobeInBrowser(second), ...send('third.jpg')];
  const paused = settled(others);
  await until('the first file', async () => arrived().length);
  state.uploadSeconds = SLOW;
  expect(await first).toEqual(delivered);
  await untilSending();
  second.pause.abort();
  expect(await paused).toEqual([failure('paused'), failure('paused')]);
  state.uploadSeconds = FAST;
  expect(await settled(send('second.jpg', 'third.jpg'))).toEqual([delivered, delivered]);
  expect(arrived()).toEqual(['first.jpg', 'second.jpg', 'third.jpg']);

  // The session ends half-way: the sign-in page confirms nothing.
  state.uploadSeconds = SLOW;
  const lost = settled(send('fourth.jpg', 'fifth.jpg'));
  await untilSending();
  adobe.signOutAll();
  expect(await lost).toEqual([failure('credentials'), failure('credentials')]);
  expect(await program.checkAdobeBrowserSession()).toEqual({ configured: false });
  await signIn();
  expect(arrived()).toHaveLength(3);
});

test.concurrent('Adobe Stock’s window is shown where only the user can help, with a strip that speaks their language', {
  timeout: 300_000,
}, async () => {
  const { adobe, settings, user, send, arrived } = await openAdobeStock('adobe-user');
  const { state } = adobe;
  state.case = 'no-button';
  expect(await settled(send('fourth.jpg'))).toEqual([failure('browser-user-action')]);
  Object.assign(state, { case: 'dutch', uploadSeconds: SLOW });
  settings.language = 'de';
  const canceled = settled(send('fourth.jpg', 'fifth.jpg'));
  await until('the upload', async () =>
    String(await user.inStrip('document.querySelector("[role=status]").textContent')).includes('lädt noch 2'),
  );
  await user.inStrip('document.querySelector("button").click()');
  expect(await canceled).toEqual([failure('browser-user-action'), failure('browser-user-action')]);

  Object.assign(state, { case: 'upload-failed', uploadSeconds: FAST });
  expect(await settled(send('fourth.jpg'))).toEqual([failure('transfer')]);
  state.case = 'never-busy';
  const [fourth, ...rest] = send('fourth.jpg', 'fifth.jpg');
  const closed = settled(rest);
  await until('the fourth file', async () => arrived().length);
  state.uploadSeconds = SLOW;
  expect(await fourth).toEqual(delivered);
  await (await user.page('Contributor portal')).close();
  expect(await closed).toEqual([failure('browser-user-action')]);
  expect(arrived()).toEqual(['fourth.jpg']);
});

test.concurrent('AmazingAerials gets the files of a folder together, and tells of each what became of it', {
  timeout: 300_000,
}, async () => {
  const { program, amazingAerials, arrived, ...rest } = openPortals('aerials');
  const user = rest.user('amazing-aerial-contributor');
  const { state } = amazingAerials;
  const upload = (name: string) => {
    const file = fileNamed(name, 'video');
    return program.uploadAmazingAerialInBrowser({ ...file, sourcePath: file.filePath });
  };
  expect(await program.checkAmazingAerialBrowserSession()).toEqual({ configured: false });
  const signedIn = program.loginAmazingAerialBrowser();
  await (await user.page('redirect_url')).click('button');
  await signedIn;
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
  state.uploadSeconds = FAST;
  expect(await settled([upload('coast.mp4')])).toEqual([delivered]);

  state.uploadSeconds = SLOW;
  const lost = settled(['hills.mp4', 'lake.mp4'].map(upload));
  await page.waitForSelector('li:has-text("Uploading")', { state: 'attached' });
  amazingAerials.signOutAll();
  expect(await lost).toEqual([failure('credentials'), failure('credentials')]);
  expect(arrived(amazingAerials).sort()).toEqual(['coast.mp4', 'coast.mp4', 'river.mp4']);
  await program.clearAmazingAerialBrowserSession();
  await until('the closed window', async () => {
    program.closeAmazingAerialBrowserIfIdle(false);
    return page.isClosed();
  });
});

/** A user of Getty Images whose login the program knows. */
function openGettyImages(name: string) {
  const { program, getty, gettyStates, arrived, user } = openPortals(name);
  const mappings = [{ keyword: 'Boat', source: '', origin: 'manual' }];
  return {
    program,
    getty,
    gettyStates,
    user: user('getty-images-contributor'),
    signInUser: user('getty-images-contributor-test'),
    arrived: () => arrived(getty).sort(),
    upload: (file: string | ReturnType<typeof fileNamed>, fingerprint?: string) => {
      const item = typeof file === 'string' ? fileNamed(file) : file;
      return program.uploadGettyInBrowser({
        ...item,
        fingerprint: fingerprint ?? item.filename,
        credentials: gettyLogin,
        metadata: { title: item.filename, location: 'Kenya', gettyKeywords: ['Boat'], gettyKeywordMappings: mappings },
        capturedAt: '',
        technical: {},
        onConnectionStatus: (state) => gettyStates.push(state),
      });
    },
  };
}

test.concurrent('Getty Images gets dated batches with their metadata, and knows a file that is there already by its content', {
  timeout: 300_000,
}, async () => {
  const { program, getty, gettyStates, signInUser, upload, arrived } = openGettyImages('getty');
  const { state } = getty;
  const importedNames = () => state.batches[0]?.imported.map((csv) => csv.match(/^[\w-]+\.jpg/gm));

  const names = ['beach-sunset.jpg', 'sunset.jpg'];
  expect(await settled(names.map((name) => upload(name)))).toEqual([delivered, delivered]);
  expect([gettyStates, importedNames()]).toEqual([['checking', 'connected'], [names]]);
  const isShown = (address: string) =>
    stage.desktop.windows.all().some((window) => window.isVisible() && window.url().includes(address));
  expect(isShown('esp.gettyimages.getty.example/contribute')).toBe(false);

  // Another file of that name would be taken for it; the file itself is not sent again. A refused import is made up for.
  state.csvStatus = 400;
  const mixed = settled([upload('sunset.jpg', 'another camera'), upload('sunset.jpg'), upload('dawn.jpg')]);
  // Only the user has the code that the portal asks for.
  state.case = 'one-time-code';
  const tested = program.testGettyBrowserCredentials(gettyLogin.username, gettyLogin.password);
  const signInPage = await signInUser.page('gettyimages');
  await signInPage.fill('[name=code]', '123456');
  await until('the shown window', async () => isShown('esp.gettyimages.getty.example/'));
  await signInPage.keyboard.press('Enter');
  expect(await tested).toEqual({ ok: true });
  // The cookies of the running upload do not make a wrong password right.
  expect(await program.testGettyBrowserCredentials(gettyLogin.username, 'wrong')).toEqual({
    ok: false,
    error: 'Getty Images rejected this login. Check the username and password.',
  });
  expect(await mixed).toEqual([failure('filename'), delivered, expect.any(Error)]);
  state.csvStatus = 200;
  expect(await upload('dawn.jpg')).toEqual(delivered);
  expect(importedNames()).toEqual([names, ['dawn.jpg']]);
  expect(arrived()).toEqual([...names, 'dawn.jpg'].sort());
  await until('the closed window', async () => {
    program.closeGettyBrowserIfIdle(false);
    return gettyStates.at(-1) === 'deferred';
  });
});

test.concurrent('Getty Images receives a paused photo to its end, and one that was cut off once more', {
  timeout: 300_000,
}, async () => {
  const { getty, user, upload, arrived } = openGettyImages('getty-pause');
  const { state } = getty;
  // The page goes on sending while uploads are paused, and is not cut off afterwards.
  state.uploadSeconds = SLOW;
  const noon = fileNamed('noon.jpg');
  const paused = settled([upload(noon)]);
  const page = await user.page('contribute/batches');
  await page.waitForSelector('[data-testid="ghost-loader"]', { state: 'attached' });
  noon.pause.abort();
  expect(await paused).toEqual([failure('paused')]);
  const resumed = upload('noon.jpg');
  state.uploadSeconds = FAST;
  expect(await resumed).toEqual(delivered);

  // The session ends half-way: the program signs in again, and knows that not all of the photo was sent.
  state.uploadSeconds = SLOW;
  const evening = upload('evening.jpg');
  await page.waitForSelector('[title="evening.jpg"]', { state: 'attached' });
  getty.signOutAll();
  state.uploadSeconds = FAST;
  expect(await evening).toEqual(delivered);
  expect(arrived()).toEqual(['evening.jpg', 'noon.jpg']);
  expect(state.batches[0]?.files.map((file) => file.file_name)).toEqual(['noon.jpg', 'evening.jpg']);

  // The mouse would bring the hidden window to the front, while the user types elsewhere.
  expect(await upload(fileNamed('surf.mp4', 'video'))).toEqual(delivered);
  expect(state.batches[0]).toMatchObject({ type: 'istock_creative_video', openedBy: 'keydown' });
});

test.concurrent('the whole program brings photos to Getty Images with a saved login, and with the words they were given', {
  timeout: 300_000,
}, async ({ expect }) => {
  const photos = join(folder, 'Photos');
  mkdirSync(photos);
  const drawn = copySamplePhotos(join(folder, 'drawn'));
  const names = ['lake_1.jpg', 'lake_2.jpg'];
  // As large as the agency wants them.
  const taken = { IFD2: { DateTimeOriginal: '2026:03:07 12:00:00' } };
  for (const [n, name] of names.entries())
    await sharp(drawn[n]).resize(3000).withExif(taken).toFile(join(photos, name));
  const computer = await openComputer();
  try {
    const { page } = await computer.openWorkspace({ env: portals.environment });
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
    await expect.poll(() => page.locator('#agency-list select').inputValue(), { timeout: 200_000 }).toBe('Uploaded');

    const received = portals.received.filter(({ portal }) => portal === portals.getty.name);
    expect(received.map(({ name }) => name).sort()).toEqual(names);
    const words = '2026-03-07,"A lake, ""still"" at dawn",Switzerland,,Zürichsee,"Lake,Water"';
    const rows = portals.getty.state.batches[0]?.imported[0]?.trim().split('\r\n');
    expect(rows?.slice(1).sort()).toEqual(names.map((name) => `${name},${words}`));
  } finally {
    await computer.close();
  }
});
