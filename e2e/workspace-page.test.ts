/*
 * These tests drive the workspace page in a browser on a stage, which supplies the library and
 * records the page's calls and complaints. Each test opens its own stage with the options it
 * needs, acts by mouse and keyboard, and then checks what the page shows, where the focus is, or
 * which calls were made. The stage is shared through one variable so that it can be closed after
 * each test.
 */
import { afterEach, expect, test } from 'vitest';
import { openStage, type Stage, type StageOptions } from './support/stage.ts';

let stage: Stage;
/**
 * Replaces the shared stage without closing an earlier one, so a test should call this once.
 */
const open = async (options: StageOptions = {}) => {
  stage = await openStage(options);
  return stage;
};
afterEach(() => stage.close());

test('the page starts with the last folder, and a typed title goes to the photo it was typed for', async () => {
  const { page, library, calls, complaints } = await open();
  const names = library.assets.map(({ name }) => name);
  // Attached is enough here, as the last card may lie below the visible part of the gallery.
  await page
    .locator('.asset-card')
    .nth(names.length - 1)
    .waitFor({ state: 'attached' });
  expect(await page.locator('#folder-title').textContent()).toBe('October submission');
  expect(await page.locator('#asset-name').textContent()).toBe(names[0]);

  await page.locator('.asset-card').nth(1).click();
  await page.locator('#title-input').selectText();
  // Key by key: only then does the browser tell of the change once more, when the field already shows the next photo.
  await page.keyboard.type('Boats at dawn');
  // Leaves the photo straight from the field, with no Tab before it, so moving on has to save the
  // title itself.
  await page.keyboard.press('Control+ArrowRight');
  await page.locator('#asset-name', { hasText: names[2] ?? '' }).waitFor();
  expect(await page.locator('#title-input').inputValue()).toBe(library.assets[2]?.metadata?.title);
  const saved = calls('saveAssetMetadata').map(([asset]) => asset) as typeof library.assets;
  // Exactly one save, for the second photo. A late change event that was taken for the third photo
  // would show up here as another entry.
  expect(saved.map(({ name, metadata }) => [name, metadata?.title])).toEqual([[names[1], 'Boats at dawn']]);

  expect(complaints).toEqual([]);
});

test('Ctrl and an arrow key lead into the field that was being filled, at first the title, ready to be typed over', async () => {
  const { page, library } = await open();
  const { keyboard } = page;
  const title = page.locator('#title-input');
  const description = page.locator('#description-input');
  // Waits until the inspector names the expected asset, so that the keys that follow cannot reach
  // the previous one.
  const showNext = async (place: number, key = 'Control+ArrowRight') => {
    await keyboard.press(key);
    await page.locator('#asset-name', { hasText: library.assets[place]?.name ?? '' }).waitFor();
  };
  await page.locator('.asset-card').nth(0).click();
  await showNext(1);
  await keyboard.type('A quay');
  // The field held another title, which the typing replaced because its text was selected. The
  // keys must not have opened the viewer either.
  expect([await title.inputValue(), await page.locator('.original-viewer').isVisible()]).toEqual(['A quay', false]);
  // Moves on to the description, and the next step with Ctrl and an arrow has to stay in that
  // field.
  await keyboard.press('Tab');
  await showNext(2);
  const before = await description.inputValue();
  // The text is selected on arrival; End drops the selection, so the words are added and not typed
  // over it.
  await keyboard.press('End');
  await keyboard.type(' at noon');
  expect(await description.inputValue()).toBe(`${before} at noon`);
  await showNext(1, 'Control+ArrowLeft');
  expect(await title.inputValue()).toBe('A quay');
  // An asset chosen in the gallery begins with its title again, and Shift+Tab leads back to it.
  await page.locator('.asset-card').nth(0).click();
  await showNext(1);
  await keyboard.press('Shift+Tab');
  await page.locator('.asset-card.selected:focus').waitFor();
});

test('in a page that the user has enlarged, folders make way for the inspector, and can be called back', async () => {
  // These are the measures of a window of 1120 by 720 at 150 percent: 1120 / 1.5 is about 747, and
  // 720 / 1.5 is 480.
  const { page } = await open({ width: 747, height: 480 });
  await page.locator('#title-input').waitFor();
  expect(await page.locator('.asset-card').first().isVisible()).toBe(true);
  await page.getByRole('button', { name: 'Expand sidebar' }).click();
  await page.locator('#folder-tree').waitFor();
  expect(await page.locator('#title-input').isVisible()).toBe(false);
  // At full width both fit, so the inspector returns while the opened folders stay.
  await page.setViewportSize({ width: 1120, height: 720 });
  await page.locator('#title-input').waitFor();
  expect(await page.locator('#folder-tree').isVisible()).toBe(true);
});

test('the content policy lets only the program’s own scripts and styles run', async () => {
  const { page, complaints } = await open();
  const ran = await page.evaluate(async () => {
    const host = document.createElement('div');
    // The empty data address is no picture, so loading it fails and would run the handler. The
    // style attribute tests the same policy for styles.
    host.innerHTML = '<p style="color: red">x</p><img src="data:," onerror="window.injected = true">';
    document.body.append(host);
    const script = document.createElement('script');
    script.textContent = 'window.injected = true';
    document.body.append(script);
    // The error event of the picture comes later than this code, so a result read at once would
    // prove little.
    await new Promise((resolve) => setTimeout(resolve, 100));
    return [Reflect.get(window, 'injected'), host.querySelector('p')?.style.color];
  });
  expect(ran).toEqual([undefined, '']);
  // The blocked attempts are reported, which shows that the policy stopped them.
  expect(complaints.length).toBeGreaterThan(0);
});

test('the chosen theme stands at the first paint, and a sidebar page takes the whole width', async () => {
  const { page } = await open({ theme: 'dark' });
  const canvas = () => page.evaluate(() => getComputedStyle(document.body).backgroundColor);
  // Read once and without waiting, so a theme that is applied late would fail here.
  expect(await canvas()).toBe('rgb(17, 21, 24)');
  await page.locator('[data-page="settings"]').click();
  expect(await page.locator('.inspector').isVisible()).toBe(false);
  await page.locator('#ferlane-theme').selectOption('light');
  expect(await canvas()).toBe('rgb(233, 235, 236)');
  expect(stage.calls('saveAppPreference')).toContainEqual(['ui.theme', 'light']);
});

test('after a look at the settings the library stands where it was', async () => {
  const { page } = await open({ height: 500 });
  const offset = () => page.locator('.workspace').evaluate(({ scrollTop }) => scrollTop);
  const last = page.locator('.asset-card').last();
  // Clicking scrolls the last card into view, which gives the library an offset to remember.
  await last.click();
  const before = await offset();
  // With an offset of zero the comparison at the end would hold even if nothing were restored.
  expect(before).toBeGreaterThan(0);
  await page.locator('[data-page="settings"]').click();
  // Settings and library scroll in the same element, so the offset has to be reset for one and
  // restored for the other.
  expect(await offset()).toBe(0);
  await page.locator('.folder-button.selected-folder').click();
  expect(await offset()).toBe(before);
  expect(await last.evaluate((card) => card === document.activeElement)).toBe(true);
});
