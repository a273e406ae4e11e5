/*
 * Works the gallery's menus in a page: colour groups, filters, sorting and the context menu of an
 * asset. Every test opens its own stage with the window size and stored settings it needs, keeps
 * it in the shared `stage`, and the hook closes it afterwards. A test then presses keys or clicks,
 * and reads the outcome from button texts, filter chips, card counts and the focused element.
 * Changes that may take a moment are polled or waited for, the others are read at once.
 */
import { afterEach, expect, test } from 'vitest';
import { openStage, pagePause, type Stage } from './support/stage.ts';

let stage: Stage;
afterEach(() => stage.close());

test('photos get a colour group by keyboard, and the filter finds them again', async () => {
  // The name holds a tag and an entity on purpose. The title and the chip below must show these
  // characters as they are, which they would not if the name were inserted as HTML.
  const groups = [{ id: 'client', name: 'Client <b>&copy;</b>', color: '#2e9f5b' }];
  stage = await openStage({ storage: { 'ferlane.colorGroups': JSON.stringify(groups) } });
  const { page } = stage;
  const cards = page.locator('.asset-card');
  await cards.nth(2).click();
  await page.locator('.asset-color-group').click();
  for (const key of ['End', 'Enter']) await page.keyboard.press(key);
  await page.locator('.asset-color-group[title="Color group: Client <b>&copy;</b>"]').waitFor();

  const filter = page.locator('[aria-controls="library-filter-menu"]');
  await filter.click();
  await page.locator('[data-section="color"] summary').click();
  await page.locator('[data-color-group-filter=""]').press('Space');
  await expect.poll(() => cards.count()).toBe(1);
  await page.locator('.has-color-group-corner').waitFor();
  // The × at the end is the chip's own sign and belongs to its text content. Clicking the chip
  // further down takes the filter away, so the count returns to the whole library.
  expect(await page.locator('.filter-chip').textContent()).toBe('Colorgroups: Client <b>&copy;</b>×');
  await page.keyboard.press('Escape');
  await page.locator('#library-filter-menu').waitFor({ state: 'hidden' });
  await page.locator('.filter-chip').click();
  await expect.poll(() => cards.count()).toBe(stage.library.assets.length);
  expect(stage.complaints).toEqual([]);
});

test('photos are sorted by keyboard, and playing a film closes the menu', async () => {
  stage = await openStage();
  const { page } = stage;
  const sort = page.locator('.header-actions .secondary').first();
  await sort.press('Enter');
  // Three steps down from where the menu opens end on Name Z–A. Choosing it must also close the
  // round for the keyboard: the focus is back on the button.
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
  expect(await sort.textContent()).toBe('Sort: Name Z–A⌄');
  expect(await sort.evaluate((node) => node === document.activeElement)).toBe(true);
  expect(await page.locator('.asset-card').first().getAttribute('data-asset-name')).toBe('winter_stars_0007.jpg');

  await sort.click();
  // The sort menu is still open here. One click has to close it, select the film's card and start
  // the film.
  await page.locator('.video-play').click();
  await page.locator('.sort-popover').waitFor({ state: 'hidden' });
  // The words that come next are meant for it.
  const film = page.locator('.asset-card:has(video)');
  expect(await film.getAttribute('class')).toContain(' selected');
  const title = stage.library.assets.find(({ isVideo }) => isVideo)?.metadata?.title;
  await expect.poll(() => page.locator('#title-input').inputValue()).toBe(title);
  await expect.poll(() => film.locator('video').evaluate((video: HTMLVideoElement) => video.paused)).toBe(false);
  await stage.screenshot('playing-film');
});

test('the Sort button is a sign with a tooltip where its text has no room', async () => {
  stage = await openStage({ width: 1120, height: 720, storage: { 'ferlane.language': 'es' } });
  const { page } = stage;
  const sort = page.locator('.header-actions .secondary').first();
  // A button without a box counts as 0 wide, so the polls below go on until it is laid out.
  const width = async () => (await sort.boundingBox())?.width ?? 0;
  await expect.poll(width).toBe(28);
  expect(await sort.getAttribute('title')).toBe('Ordenar: Fecha de modificación (más reciente)');
  // The difference is 0 when nothing sticks out sideways, so the shortened button really makes the
  // bar fit.
  expect(await page.locator('.workspace').evaluate((node) => node.scrollWidth - node.clientWidth)).toBe(0);
  await page.setViewportSize({ width: 1500, height: 930 });
  await expect.poll(width).toBeGreaterThan(200);
});

test('photos are filtered with the arrow keys, and the gallery behind the menu stays where it is', async () => {
  stage = await openStage({ width: 1120, height: 720 });
  const { page } = stage;
  const filter = page.locator('.header-actions .secondary').nth(1);
  await filter.press('Enter');
  for (const key of ['ArrowDown', 'Enter']) await page.keyboard.press(key);
  await pagePause(page, 100);
  for (const key of ['ArrowDown', 'Space']) await page.keyboard.press(key);
  expect(await filter.textContent()).toContain('Filter · 1');
  await page.keyboard.press('Enter');
  // The only type that is shown from now on is the one that was just left out.
  expect(await page.locator('.filter-chip').textContent()).toBe('File type: JPG×');
  await page.keyboard.press('ArrowUp');
  expect(await page.evaluate(() => document.activeElement?.matches('summary'))).toBe(true);
  expect(await page.locator('.workspace').evaluate((node) => node.scrollTop)).toBe(0);
});

test('an asset’s menu stays inside the window, and gives the focus back', async () => {
  stage = await openStage({ width: 1120, height: 720 });
  const { page } = stage;
  const card = page.locator('.asset-card').nth(1);
  await card.click();
  const menu = page.locator('.thumbnail-metadata-menu');
  // The event is dispatched by hand so that the menu can be asked for at exact window coordinates,
  // even where the card is not. The place travels as an argument because the function runs in the
  // page and cannot see this scope.
  const openAt = (clientX: number, clientY: number) =>
    card.evaluate(
      (node, place) => node.dispatchEvent(new MouseEvent('contextmenu', { ...place, bubbles: true, cancelable: true })),
      { clientX, clientY },
    );
  for (const [x, y] of [
    [0, 0],
    [1119, 719],
  ] as const) {
    await openAt(x, y);
    const box = await menu.boundingBox();
    const [left, top] = [box?.x ?? 0, box?.y ?? 0];
    // Distances to the left, top, right and bottom edge. A menu 200 wide with its left side at 912
    // leaves 1120 - 912 - 200 = 8 on the right. Without a box the smallest distance is 0, and the
    // test fails.
    const edges = [left, top, 1120 - left - (box?.width ?? 0), 720 - top - (box?.height ?? 0)];
    expect(Math.min(...edges)).toBeCloseTo(8);
  }
  await page.keyboard.press('Escape');
  expect(await card.evaluate((node) => node === document.activeElement)).toBe(true);

  await openAt(300, 300);
  await page.locator('.workspace').evaluate((node) => node.scrollBy(0, 50));
  await menu.waitFor({ state: 'hidden' });
});
