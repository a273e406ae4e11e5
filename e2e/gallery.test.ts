/*
 * Tests the gallery with a folder of more than three thousand assets, among them odd names, a TIFF
 * and a film whose conversion does not end. Building it takes a while, so one stage is opened
 * before the tests and shared by them all. The tests therefore run in order, and each finds the
 * search, the view, the scroll position and the selection as the one before left them. `card`,
 * `view` and `search` are the short ways to an asset, a view and the search field.
 */
import { rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import sharp from 'sharp';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { AssetRecord } from '../src/shared/records/asset.ts';
import { sampleLibrary } from './support/sample-library.ts';
import { openStage, pagePause, type Stage } from './support/stage.ts';

/**
 * Quotes, an entity, a tag, a percent sign, a hash and an emoji each break a selector, markup or
 * address that is put together without escaping.
 */
const ODD_NAMES = [
  '"quoted" & \'single\' &copy.jpg',
  '<img src=x onerror=alert(1)>.jpg',
  '100% #1 🌄.jpg',
  'scan.tiff',
];
/** Its conversion takes longer than any test. */
const CONVERTED = 'converted.mov';
/** The requests for it, until they are taken back. */
const conversions = new Set<string>();
let stage: Stage;
/**
 * The process id keeps test runs at the same time from sharing the file.
 */
const scan = join(tmpdir(), `ferlane-scan-${process.pid}.tiff`);

beforeAll(async () => {
  const { assets, folder } = await sampleLibrary();
  await sharp({ create: { width: 300, height: 200, channels: 3, background: '#a46' } }).toFile(scan);
  const photos = assets.filter(({ isVideo }) => !isVideo);
  // Repeats the sample photos in turn. The dates go back one day per index: index 0 is day 90 of
  // 2024, 30 March, and photo_0 at index 4 is 26 March. Days below 1 roll over into earlier years.
  // Sorted by newest, the numbered photos thus stand in the order of their numbers, which the last
  // test relies on.
  const copy = (name: string, index: number): AssetRecord => {
    const photo = photos[index % photos.length] as AssetRecord;
    const path = `${folder.path}/${name}`;
    const url = name.endsWith('tiff') ? pathToFileURL(scan).href : photo.url;
    return {
      ...photo,
      id: path,
      path,
      name,
      url,
      type: 'JPG',
      modified: new Date(Date.UTC(2024, 0, 90 - index)).toISOString(),
    };
  };
  const more = [...ODD_NAMES, ...Array.from({ length: 3000 }, (_, index) => `photo_${index}.jpg`)].map(copy);
  const film = assets.find(({ isVideo }) => isVideo) as AssetRecord;
  const path = `${folder.path}/${CONVERTED}`;
  const converted = { ...film, id: path, path, name: CONVERTED, type: 'MOV', technical: { codec: 'prores' } };
  const all = [...assets, converted, ...more];
  // The copies are not among the sample photos, so their paths fall back to the first photo's
  // picture. That includes the TIFF.
  const picture = (path: string) => photos.find((photo) => photo.path === path)?.url ?? photos[0]?.url ?? null;
  stage = await openStage({
    answers: {
      loadDirectory: (directory) => ({ directory, folders: [], assets: all }),
      getThumbnail: picture,
      getDisplayPreview: picture,
      // The request stays open and is remembered, until cancelThumbnail takes it out of the set
      // again.
      getVideoPlayback(_, request) {
        conversions.add(request);
        return new Promise(() => {});
      },
      cancelThumbnail: (request) => conversions.delete(request),
    },
  });
});
afterAll(async () => {
  await stage.close();
  rmSync(scan, { force: true });
});

/**
 * JSON.stringify adds the quotes and escapes those within the name, so that names such as the
 * first odd one fit into the selector.
 */
const card = (name: string) => stage.page.locator(`.asset-card[data-asset-name=${JSON.stringify(name)}]`);
const view = (label: string) => stage.page.getByRole('button', { name: label }).click();
const search = (text: string) => stage.page.fill('#search', text);

test('a film goes on playing while the gallery around it is searched and shown as a list', async () => {
  const film = stage.library.assets.find(({ isVideo }) => isVideo)?.name ?? '';
  await search('mp4');
  await card(film).getByRole('button').click();
  // The handle holds on to this very element. A locator would also find a new video put in its
  // place, and the test would miss that the film had been replaced.
  const player = await card(film).locator('video').elementHandle();
  await player?.evaluate((video: HTMLVideoElement) => {
    // A short film could reach its end during the test and would then count as paused.
    video.loop = true;
  });
  await search('');
  await view('List view');
  await view('Straight-row grid view');
  expect(await player?.evaluate((video: HTMLVideoElement) => [video.isConnected, video.paused])).toEqual([true, false]);
});

test('a film that must be converted first says so in the middle of its card', async () => {
  await search('mov');
  await card(CONVERTED).getByRole('button').click();
  // The middle in whole pixels: a box at 100 that is 301 wide gives 250.5, rounded to 251.
  const middleOf = async (selector: string) => {
    const { x = 0, y = 0, width = 0, height = 0 } = (await card(CONVERTED).locator(selector).boundingBox()) ?? {};
    return [x + width / 2, y + height / 2].map(Math.round);
  };
  expect(await card(CONVERTED).textContent()).toContain('Preparing compatible playback…');
  expect(await middleOf('.video-playback-status')).toEqual(await middleOf('.asset-media'));
  await search('');
});

test('a film that is closed before it could be played is converted no further', async () => {
  await search('mov');
  await card(CONVERTED).press('Enter');
  // The test before may have left a request open, so the set is compared with its size at this
  // point and not with zero.
  const before = conversions.size;
  await stage.page.keyboard.press('Space');
  await expect.poll(() => conversions.size).toBe(before + 1);
  await stage.page.keyboard.press('Space');
  await expect.poll(() => conversions.size).toBe(before);
  await search('');
});

test('assets with any name can be chosen and looked at, also when the page cannot decode them itself', async () => {
  const { page } = stage;
  for (const name of ODD_NAMES) {
    await card(name).locator('.asset-media').click();
    await card(name).press(' ');
    const picture = page.locator('.original-viewer img');
    // The scan is 300 pixels wide, so a width above 900 shows that the viewer has drawn the
    // prepared picture and not the file itself.
    await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(900);
    expect(await page.locator('.original-name').textContent()).toBe(name);
    // Tab moves the focus within the viewer first; Escape has to close it from there too.
    await page.keyboard.press('Tab');
    await page.keyboard.press('Escape');
    expect(await page.locator('.original-viewer').evaluate((dialog: HTMLDialogElement) => dialog.open)).toBe(false);
  }
  await card(ODD_NAMES[0] ?? '')
    .locator('.asset-media')
    .click();
  // Agencies refuse such a name: the warning leads to another one.
  await page.getByRole('button', { name: 'Filename needs attention' }).click();
  await page.getByLabel('Filename without extension').press('Escape');
  expect(stage.complaints).toEqual([]);
});

test('a rendering leaves the gallery where the user has scrolled it', async () => {
  const gallery = stage.page.locator('.workspace');
  const offset = () => gallery.evaluate((region) => Math.round(region.scrollTop));
  await gallery.evaluate((region) => region.scrollTo(0, 900));
  const before = await offset();
  // An input event without a new text makes the page render again though nothing has changed.
  await stage.page.locator('#search').evaluate((field) => field.dispatchEvent(new Event('input')));
  await pagePause(stage.page, 300);
  // Makes sure that the gallery was scrolled at all. Otherwise 0 would equal 0 and the test would
  // prove nothing.
  expect(before).toBeGreaterThan(500);
  expect(await offset()).toBe(before);
});

test('Enter goes from the search to the first match', async () => {
  const { page } = stage;
  await page.locator('#search').focus();
  await page.keyboard.type('photo_25');
  await page.keyboard.press('Enter');
  const focused = await page.evaluate(() => (document.activeElement as HTMLElement).dataset.assetName);
  expect(focused).toBe(await page.locator('.asset-card').first().getAttribute('data-asset-name'));
});

test('a click beside the lines of the sign in the search clears it', async () => {
  await search('photo_25');
  const field = stage.page.locator('#search');
  const { width, height } = (await field.boundingBox()) ?? { width: 0, height: 0 };
  // In a field 300 wide and 36 high this is the point 280, 22: on the sign, but four pixels below
  // its middle and so beside its lines.
  await field.click({ position: { x: width - 20, y: height / 2 + 4 } });
  expect(await field.inputValue()).toBe('');
});

test('the gallery stays where it is while the Tab key goes through the bars above it', async () => {
  const { page } = stage;
  const gallery = page.locator('.workspace');
  await gallery.evaluate((region) => region.scrollTo(0, 900));
  // Without preventScroll the focusing itself could move the gallery.
  await page.locator('#search').evaluate((field) => (field as HTMLElement).focus({ preventScroll: true }));
  // Seven steps lead to the Sort button. Enter opens its menu, and Escape closes it and gives the
  // focus back.
  for (const key of [...Array(7).fill('Tab'), 'Enter', 'Escape']) await page.keyboard.press(key);
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Sort: Date modified (newest)⌄');
  // Rows above may still change their heights by a few pixels, as their photos arrive.
  expect(await gallery.evaluate((region) => region.scrollTop)).toBeGreaterThan(850);
});

test('far down in a large folder photos are where they belong, though only those near the screen are drawn', async () => {
  const { page } = stage;
  const items = page.locator('.asset-card, .showcase-thumb');
  const active = () => page.locator('#asset-name').textContent();
  // A photo this far down is not drawn, so it has to be searched for before it can be clicked.
  await search('photo_2500');
  await card('photo_2500.jpg').locator('.asset-media').click();
  await search('');
  await page.locator('.workspace').evaluate((region) => region.scrollTo(0, 0));
  await card('photo_0.jpg').scrollIntoViewIfNeeded();
  expect(await items.count()).toBeLessThan(200);

  await card('photo_0.jpg')
    .locator('.asset-media')
    .click({ modifiers: ['Shift'] });
  // From photo_0 to photo_2500, both included, are 2501. The range has to cover the photos between
  // them that are not drawn.
  expect(await page.locator('.selection-count').textContent()).toBe('2501 selected');
  await search('photo_2500');
  await card('photo_2500.jpg').locator('.asset-media').click();
  await search('');
  // The search is empty again, so the neighbour is that of the whole folder, although the photo
  // was chosen among the matches.
  await card('photo_2500.jpg').press('ArrowLeft');
  expect(await active()).toBe('photo_2499.jpg');

  await view('Viewer with filmstrip');
  await page.getByRole('button', { name: 'Previous asset' }).click();
  expect(await active()).toBe('photo_2498.jpg');
  await items.first().click();
  await pagePause(page, 200);
  await items.first().press('ArrowLeft');
  // From the first item the way to the left goes round to the last, the oldest photo.
  expect(await active()).toBe('photo_2999.jpg');
  expect(await items.count()).toBeLessThan(200);
  await view('Straight-row grid view');
});
