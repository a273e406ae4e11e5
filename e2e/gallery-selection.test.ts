/*
 * Checks how photos are selected, walked through, dragged, resized and renamed, and where the
 * focus goes meanwhile. Tests open a stage through `open`, which waits for thirteen items, or
 * directly where the photos are held back. `marks` turns the selection into a string with one sign
 * per photo, and `press` sends keys with pauses and returns that string, so an expectation reads
 * like a picture of the gallery. Where the order of events matters, a test replaces the program's
 * answers with promises that it settles itself.
 */
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { sampleLibrary } from './support/sample-library.ts';
import { openStage, pagePause, type Stage, type StageOptions } from './support/stage.ts';

let stage: Stage;
/**
 * Waiting for the thirteenth item keeps a test from counting a half-filled gallery. It need only
 * be attached, since it may lie below the visible part.
 */
const open = async (options: StageOptions = {}) => {
  stage = await openStage(options);
  await stage.page.locator('.asset-card, .showcase-thumb').nth(12).waitFor({ state: 'attached' });
  return stage;
};
afterEach(() => stage.close());

/** One sign for each photo: A the active one, x another selected one. */
const marks = (page: Page) =>
  page.locator('.asset-card, .showcase-thumb').evaluateAll((items) => {
    // The active photo is looked for first, so it shows as A even if it also carries the class for
    // a multiple selection. With the second of four photos active and the third selected too, the
    // string is ·Ax·.
    const sign = ({ classList }: Element) => (classList.contains('multi-selected') ? 'x' : '·');
    return items.map((item) => (item.classList.contains('selected') ? 'A' : sign(item))).join('');
  });

/**
 * Gives window coordinates, as the mouse needs them, and throws when there is no box, so that a
 * missing element is reported by its selector instead of as a click in the wrong place.
 */
async function placeOf(page: Page, selector: string, index = 0) {
  const box = await page.locator(selector).nth(index).boundingBox();
  if (!box) throw new Error(`There is no ${selector}`);
  return { ...box, right: box.x + box.width, bottom: box.y + box.height };
}

/** A held arrow key is slowed down, and so are these presses. */
async function press(page: Page, ...keys: string[]): Promise<string> {
  for (const key of keys) {
    await pagePause(page, 170);
    await page.keyboard.press(key);
  }
  return marks(page);
}

test('a rubber band takes the photos that it touches, scrolls on at the edge, and saves what was being typed', async () => {
  const { page, library, calls, complaints } = await open({ width: 1500, height: 700 });
  // The field is left unsaved on purpose: the rubber band takes the selection away from the first
  // photo while its title is still being typed.
  await page.locator('#title-input').fill('Half a sentence');
  const header = await placeOf(page, '.content-header');
  const second = await placeOf(page, '.asset-card', 1);
  await page.mouse.move(header.right - 20, header.y + 20);
  await page.mouse.down();
  // Two pixels are too little to count as a rubber band, so the first photo is still the active
  // one.
  await page.mouse.move(header.right - 22, header.y + 20);
  expect(await marks(page)).toMatch(/^A·+$/);
  await page.mouse.move(second.x + 10, second.y + 10, { steps: 4 });
  expect(await marks(page)).toMatch(/^xxA·+$/);

  // The window is 700 high, so the pointer rests two pixels above its lower edge. It does not move
  // again: the gallery has to scroll by itself until the last photo is reached.
  await page.mouse.move(second.x + 10, 698, { steps: 4 });
  await page.waitForFunction(() => document.querySelector('.asset-card:last-child.selected') !== null);
  await page.mouse.up();
  expect(await page.locator('.asset-selection-box').count()).toBe(0);
  // The active photo counts as selected too, so xxA·· stands for 3.
  const selected = (await marks(page)).match(/[xA]/g)?.length;
  expect(await page.locator('.selection-count').textContent()).toBe(`${selected} selected`);
  // The first argument of each call is the asset that was saved. The typed title must turn up
  // exactly once and with the first photo; a save under the newly active one or a second save
  // would lengthen the list.
  const saved = calls('saveAssetMetadata').map(([asset]) => asset as (typeof library.assets)[number]);
  expect(saved.filter(({ metadata }) => metadata?.title === 'Half a sentence').map(({ name }) => name)).toEqual([
    library.assets[0]?.name,
  ]);
  expect(complaints).toEqual([]);
});

test('Tab leaves the gallery from any photo, comes back to the active one, and reaches what stands above its words', async () => {
  const { page } = await open();
  await page.locator('.asset-card').first().click();
  expect(await press(page, 'ArrowRight', 'Tab')).toMatch(/^·A·+$/);
  expect(await page.evaluate(() => document.activeElement?.closest('#asset-grid') ?? null)).toBeNull();
  // Shift+Tab must land on the second photo, the active one. Had it landed on the first,
  // ArrowRight would not end on the third.
  expect(await press(page, 'Shift+Tab', 'ArrowRight')).toMatch(/^··A·+$/);
  // The first Shift+Tab undoes the Tab, and the other four go further back from the active photo.
  await press(page, 'Tab', 'Shift+Tab', 'Shift+Tab', 'Shift+Tab', 'Shift+Tab', 'Shift+Tab');
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Generate metadata');
});

test('arrow keys walk through rows and the filmstrip, and leave every other control its keys', async () => {
  const { page } = await open();
  await page.locator('.asset-card').first().click();
  // In the grid the first photo is the end of the way to the left. The filmstrip further down goes
  // round to the last one instead.
  expect(await press(page, 'ArrowLeft')).toMatch(/^A·+$/);
  expect(await press(page, 'ArrowRight', 'Shift+ArrowRight')).toMatch(/^·xA·+$/);
  // Going back with Shift takes the second photo out of the selection again and leaves the third
  // active.
  expect(await press(page, 'Shift+ArrowLeft')).toMatch(/^··A·+$/);
  expect(await press(page, 'End', 'ArrowDown', 'ArrowUp')).toMatch(/^·A·+$/);

  await page.locator('#thumbnail-size').focus();
  const size = await page.locator('#thumbnail-size').inputValue();
  // On the slider the arrow key belongs to the slider: its value grows by one and the active photo
  // stays. Control+a, which means nothing to a slider, still selects the photos.
  expect(await press(page, 'ArrowRight')).toMatch(/^·A·+$/);
  expect(await page.locator('#thumbnail-size').inputValue()).toBe(String(Number(size) + 1));
  expect(await press(page, 'Control+a')).toMatch(/^xAx+$/);
  await page.locator('#search').focus();
  // In the search both keys belong to the text. If ArrowRight got through to the gallery, the
  // thirteen selected photos would shrink to one.
  await press(page, 'Control+a', 'ArrowRight');
  expect(await page.locator('.selection-count').textContent()).toBe('13 selected');

  await page.getByRole('button', { name: 'Viewer with filmstrip' }).click();
  await page.locator('.showcase-thumb').first().click();
  expect(await press(page, 'ArrowLeft')).toMatch(/^·+A$/);
  // The first press goes round from the last photo to the first, the second one on to the next.
  expect(await press(page, 'ArrowRight', 'ArrowRight')).toMatch(/^·A·+$/);

  // With nothing focused the arrow keys still walk through the filmstrip.
  await page.evaluate(() => (document.activeElement as HTMLElement).blur());
  expect(await press(page, 'ArrowRight')).toMatch(/^··A·+$/);
  await page.locator('[data-page="settings"]').click();
  await page.locator('.workspace').click({ position: { x: 5, y: 5 } });
  // On the settings page the arrow key must leave the selection alone. The items of the filmstrip
  // are still in the document, so `marks` can read them.
  expect(await press(page, 'ArrowRight')).toMatch(/^··A·+$/);
});

test('photos dragged to a folder wait for a confirmation, and files from elsewhere are not taken', async () => {
  const { page, complaints } = await open();
  await page.locator('.asset-card').first().click();
  await page
    .locator('.asset-card')
    .nth(2)
    .click({ modifiers: ['Shift'] });
  const photo = await placeOf(page, '.asset-card', 1);
  const folder = await placeOf(page, '.folder-row');
  await page.mouse.move(photo.x + 40, photo.y + 40);
  await page.mouse.down();
  // The short way starts the drag, the long one brings it to the folder, and the extra pixel after
  // it gives the row one more dragover before the drop.
  await page.mouse.move(photo.x, photo.y + 40, { steps: 3 });
  await page.mouse.move(folder.x + 60, folder.y + 10, { steps: 3 });
  await page.mouse.move(folder.x + 61, folder.y + 11);
  await page.locator('.folder-row.drop-target').waitFor();
  await page.mouse.up();
  // Three photos are selected and the middle one was grabbed, so the question has to speak of 3.
  // Until it is answered nothing may be moved, and Escape declines.
  await page.locator('dialog[open]', { hasText: '3' }).waitFor();
  expect(await page.locator('.drop-target').count()).toBe(0);
  expect(stage.calls('moveAssets')).toEqual([]);
  await page.keyboard.press('Escape');

  const isTaken = await page
    .locator('.folder-button')
    .first()
    .evaluate((button) => {
      // An empty DataTransfer stands for a drag that did not begin in the gallery. A target
      // accepts a drag by cancelling dragover, and dispatchEvent then returns false, hence the
      // negation.
      const over = new DragEvent('dragover', { bubbles: true, cancelable: true, dataTransfer: new DataTransfer() });
      return !button.dispatchEvent(over);
    });
  expect(isTaken).toBe(false);
  expect(complaints).toEqual([]);
});

test('folder shortcuts open and close branches and keep their place in the tree', async () => {
  const { page } = await open();
  const focused = () => page.evaluate(() => (document.activeElement as HTMLElement | null)?.dataset.folderPath);
  await page.locator('.folder-button').first().focus();
  await press(page, 'Control+Shift+D');
  // The first shortcut ends on a folder inside the branch, the second brings the focus back to its
  // parent.
  await expect.poll(focused).toBe('/Photos/2024/October submission');
  await press(page, 'Control+Shift+S');
  await expect.poll(focused).toBe('/Photos/2024');
});

test('whoever goes to the search while a folder opened by a shortcut is still read, stays there', async () => {
  const added = ['a', 'b'].map((name) => ({ name, path: `/${name}`, children: [] }));
  // The promise runs its function at once, so `finish` is the real resolver before the stage
  // opens.
  let finish = () => {};
  const reading = new Promise<void>((resolve) => (finish = resolve));
  // `open` cannot be used here: it would wait for photos that arrive only after `finish` is called
  // further down.
  stage = await openStage({
    answers: {
      getAddedFolders: () => added,
      getLastOpenedFolder: () => null,
      async loadDirectory(directory) {
        await reading;
        return { directory, folders: [], assets: (await sampleLibrary()).assets };
      },
    },
  });
  const { page } = stage;
  await page.locator('.folder-button').first().focus();
  await page.keyboard.press('Control+Shift+S');
  await page.locator('#search').focus();
  finish();
  await page.locator('.asset-card').nth(12).waitFor({ state: 'attached' });
  // Time for a late change of focus to happen. Without it the check could pass just before the
  // focus is taken away from the search.
  await pagePause(page, 100);
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('search');
});

test('views, size and ribbons come back, and one menu is open at most', async () => {
  const { page, complaints } = await open({ storage: { 'ferlane.viewMode': '1', 'ferlane.ribbonLayoutMode': '3' } });
  // The stored settings have to show in the very first class list: the list view, and no ribbon.
  // One click on the toggle then leads to a layout with a visible ribbon.
  expect(await page.locator('#asset-grid').getAttribute('class')).toBe('list-view ribbon-layout-hidden');
  const ribbons = page.locator('.ribbon-layout-toggle');
  expect(await ribbons.getAttribute('title')).toBe('No agency ribbon · click to change');
  await ribbons.click();
  expect(await page.locator('.asset-agency-ribbon').first().isVisible()).toBe(true);

  await page.getByRole('button', { name: 'Sort' }).click();
  await page.getByRole('button', { name: 'Filter' }).click();
  expect(await page.locator('.asset-popover:visible').count()).toBe(1);
  // A click near the menu's upper edge is still inside it and must not count as one beside it.
  await page.locator('.filter-popover').click({ position: { x: 20, y: 4 } });
  expect(await page.locator('.filter-popover').isVisible()).toBe(true);
  await page.keyboard.press('Escape');
  expect(await page.locator('.asset-popover:visible').count()).toBe(0);
  expect(complaints).toEqual([]);
});

test('what is looked at stays on the screen while the thumbnails change their size', async () => {
  const { page } = await open({ height: 600 });
  const seen = page.locator('.asset-card.selected');
  const resize = async (size: string) => {
    await page.locator('#thumbnail-size').fill(size);
    // The outer callback runs before the next frame is painted, the inner one a frame later, so
    // the new size is laid out when the box is measured.
    await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))));
    const box = await seen.boundingBox();
    // The vertical middle of the active card: 290 for a card at 200 that is 180 high. A card
    // without a box gives 0, which fails the lower bound below.
    return Math.round(box ? box.y + box.height / 2 : 0);
  };
  await page.locator('.asset-card').nth(5).click();
  const enlarged = await resize('260');
  expect(enlarged).toBeGreaterThan(92);
  expect(enlarged).toBeLessThan(600);
  // Both values are rounded, so the middle may shift by three pixels at most.
  expect(Math.abs((await resize('240')) - enlarged)).toBeLessThan(4);
});

test('the active photo stays on the screen while the window changes its width', async () => {
  const { assets, folder } = await sampleLibrary();
  // Twelve photos are repeated to make 200, each with its own path, id and name: copy_13 shows the
  // same photo as copy_1. The names tell the copies apart below.
  const copies = Array.from({ length: 200 }, (_, n) => {
    const path = `${folder.path}/copy_${n}.jpg`;
    return { ...assets[n % 12], path, id: path, name: `copy_${n}.jpg` } as (typeof assets)[number];
  });
  const { page } = await open({
    answers: { loadDirectory: (directory) => ({ directory, folders: [], assets: copies }) },
  });
  const active = page.locator('.asset-card.selected');
  await page.locator('.workspace').hover();
  // Twenty turns of 250 pixels scroll far away from the top, where a photo would stay on the
  // screen without any effort.
  for (let turn = 0; turn < 20; turn++) {
    await page.mouse.wheel(0, 250);
    await pagePause(page, 30);
  }
  // Whichever photo lies at this place becomes the active one, so its name is read only
  // afterwards.
  await page.mouse.click(600, 500);
  const name = await active.getAttribute('data-asset-name');
  for (const width of [1120, 1900, 1500]) {
    await page.setViewportSize({ width, height: 930 });
    // The rows are grouped anew once the width has settled.
    await pagePause(page, 400);
    const { y = 0, height = 0 } = (await active.boundingBox()) ?? {};
    // The card must lie wholly within the window: 700 + 200 is below 930. A missing box leaves
    // both at 0 and fails. The name shows that the same photo is still active.
    expect([await active.getAttribute('data-asset-name'), y > 0 && y + height < 930]).toEqual([name, true]);
  }
});

test('who hears the page instead of seeing it knows what is selected, renames, and removes the keyword meant', async () => {
  const { page } = await open();
  const first = page.locator('.asset-card').first();
  const isFocused = () => first.evaluate((card) => card === document.activeElement);
  await first.focus();
  await page.keyboard.press('F2');
  expect(await page.getByLabel('Filename without extension').inputValue()).not.toBe('');
  await page.keyboard.press('Escape');
  await expect.poll(isFocused).toBe(true);

  await page.getByLabel('Add keyword').fill('dusk');
  await page.keyboard.press('Enter');
  await page.keyboard.press('ArrowLeft');
  await page.getByRole('button', { name: 'dusk', exact: true }).press('Enter');
  await expect.poll(() => page.locator('.keyword', { hasText: 'dusk' }).count()).toBe(0);

  await first.focus();
  await press(page, 'Shift+ArrowRight');
  // The selection has to be told to assistive technology as well, so pressed buttons are counted
  // here and not classes.
  expect(await page.locator('#asset-grid').getByRole('button', { pressed: true }).count()).toBe(2);
  expect(await page.getByRole('textbox', { name: 'Location', exact: true }).count()).toBe(1);
});

test('photos renamed one after the other while their folder is read again are not shown twice', async () => {
  const { assets, folder } = await sampleLibrary();
  let readings = 0;
  const { page, tell, calls } = await open({
    answers: {
      // The first reading is answered, as the counter is still 0. Later ones stay open for ever,
      // so what they find reaches the page through `tell` alone.
      loadDirectory: (directory) => (readings++ ? new Promise(() => {}) : { directory, folders: [], assets }),
      renameAsset: async (from, stem) => {
        const renamed = [{ from, to: `${folder.path}/${stem}.jpg` }];
        // The page hears of the move before its own request to rename is answered.
        await tell('onFilesMoved', { moves: renamed, number: 1 });
        return { ok: true, renamed };
      },
    },
  });
  for (const name of ['one.jpg', 'two.jpg']) {
    // The photo renamed in the first round is left out, so the second round takes another one.
    const card = page.locator('.asset-card:not([data-asset-name="one.jpg"])').nth(3);
    const formerName = await card.getAttribute('data-asset-name');
    const renamed = assets.find((asset) => asset.name === formerName);
    await card.click();
    await page.keyboard.press('F2');
    await page.getByLabel('Filename without extension').fill(name.slice(0, 3));
    await page.keyboard.press('Enter');
    const path = `${folder.path}/${name}`;
    // The records are changed in place, so that the scan reported below has the new name and path,
    // as a fresh reading of the folder would.
    Object.assign(renamed ?? {}, { name, path, id: path });
    await expect.poll(() => readings).toBe(name === 'one.jpg' ? 2 : 3);
    // The second argument of the latest loadDirectory call is its request id. The assets are
    // reported under it so that they belong to the reading that is still open.
    const requestId = String(calls('loadDirectory').at(-1)?.[1]);
    await tell('onScanAssets', { directory: folder.path, requestId, assets });
  }
  await expect.poll(() => page.locator('.asset-card').count()).toBe(assets.length);
});

test('who goes on to the next photo while one is being renamed stays there', async () => {
  const { assets, folder } = await sampleLibrary();
  let readings = 0;
  let rename = () => {};
  const { page, tell } = await open({
    answers: {
      loadDirectory: (directory) => (readings++ ? new Promise(() => {}) : { directory, folders: [], assets }),
      renameAsset: async (from) => {
        // Keeps the renaming unfinished until the test calls `rename`, which leaves time to click
        // another photo in between.
        await new Promise<void>((resolve) => (rename = resolve));
        const renamed = [{ from, to: `${folder.path}/renamed.jpg` }];
        await tell('onFilesMoved', { moves: renamed, number: 1 });
        return { ok: true, renamed };
      },
    },
  });
  await page.locator('.asset-card').nth(2).click();
  await page.keyboard.press('F2');
  await page.getByLabel('Filename without extension').fill('renamed');
  await page.keyboard.press('Enter');
  await page.locator('.asset-card').nth(4).click();
  rename();
  await expect.poll(() => readings).toBe(2);
  await page.locator('.asset-card[data-asset-name="renamed.jpg"]').waitFor();
  // The renamed card is there by now, and the fifth photo, clicked in the meantime, must still be
  // the active one.
  expect(await marks(page)).toMatch(/^····A·+$/);
});
