/*
 * Drives a gallery window and an inspector detached from it over one slow library, and checks that
 * selection, typing and renaming stay with the right photo when one window lags behind. The tests
 * begin with `open`, which fills the shared `windows`; `afterEach` closes it. Many keys and clicks
 * follow each other without a wait, so that messages between the windows overlap. The outcome is
 * then read from the pages or from what the library has stored.
 */
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';
import { slowLibrary } from './support/slow-library.ts';
import { openTwoWindows, type TwoWindows } from './support/two-windows.ts';

let windows: TwoWindows | undefined;
afterEach(() => windows?.close());

/**
 * The library is made before the windows it reports to, so its callback looks up `windows` at the
 * time of the call; earlier news goes nowhere. The names come in gallery order: `names[2]` belongs
 * to the card at `nth(2)`.
 */
async function open(photos: number) {
  const library = slowLibrary(photos, async (...news) => windows?.announce(...news));
  windows = await openTwoWindows(library.answers);
  const { workspace } = windows;
  await workspace.page.locator('.asset-card').first().waitFor();
  const names = await workspace.page
    .locator('.asset-card')
    .evaluateAll((cards) => cards.map((card) => (card as HTMLElement).dataset.assetName ?? ''));
  const inspector = await windows.detach();
  return { library, names, workspace, inspector };
}

/**
 * The loop never yields, so the page handles neither input nor messages for `ms` milliseconds.
 * Callers hold on to the promise, type into the other window meanwhile, and await it afterwards.
 */
const keepBusy = (page: Page, ms: number) =>
  page.evaluate((length) => {
    const end = performance.now() + length;
    while (performance.now() < end);
  }, ms);

test('the detached inspector follows the gallery and leads it, without an echo', async () => {
  const { names, workspace, inspector } = await open(6);
  const name = (page: typeof workspace.page) => page.locator('#asset-name');
  await expect.poll(() => name(inspector.page).textContent()).toBe(names[0]);
  await expect.poll(() => inspector.calls('markInspectorReady')).toHaveLength(1);
  expect(await workspace.page.locator('.inspector').isVisible()).toBe(false);

  for (const place of [3, 1, 2, 4]) await workspace.page.locator('.asset-card').nth(place).click();
  await expect.poll(() => name(inspector.page).textContent()).toBe(names[4]);
  const question = inspector.page.locator('.app-confirm');
  await inspector.page.locator('.generate-metadata-button').click();
  await question.waitFor();
  // The selection leaves card 4 and returns to it. The question has to go all the same, and no
  // generation may start from it.
  for (const place of [3, 4]) await workspace.page.locator('.asset-card').nth(place).click();
  await question.waitFor({ state: 'detached' });
  expect(inspector.calls('generateAiMetadata')).toEqual([]);
  await expect.poll(() => name(inspector.page).textContent()).toBe(names[4]);

  const { keyboard } = inspector.page;
  await keyboard.press('Control+ArrowRight');
  await expect.poll(() => name(inspector.page).textContent()).toBe(names[5]);
  expect(await workspace.page.locator('.asset-card.selected').getAttribute('data-asset-name')).toBe(names[5]);
  // The inspector itself asked for the step to card 5. Announcing the selection that comes back
  // would be the echo.
  expect(inspector.calls('notifyAssetSelection')).toEqual([]);

  const title = inspector.page.locator('#title-input');
  await keyboard.type('The last one');
  const busy = keepBusy(workspace.page, 500);
  // Card 5 is the last of six, so this step finds no photo. What is typed after it was meant for
  // another one and must not reach this title, until a later step succeeds.
  await keyboard.press('Control+ArrowRight');
  await keyboard.type('Held back');
  await busy;
  await inspector.page.locator('.edge-toast', { hasText: 'No more assets' }).waitFor();
  await keyboard.type('A quiet view');
  await keyboard.press('Tab');
  await keyboard.type('of the harbour');
  expect(await inspector.page.locator('dialog[open]').count()).toBe(0);
  expect(await title.inputValue()).toBe('The last one');
  await keyboard.press('Control+ArrowLeft');
  await keyboard.type('Before it');
  await expect.poll(() => title.inputValue()).toBe('Before it');
  expect(await name(inspector.page).textContent()).toBe(names[4]);

  await workspace.page
    .locator('.asset-card')
    .nth(5)
    .click({ modifiers: ['Control'] });
  await expect.poll(() => name(inspector.page).textContent()).toBe('2 assets selected');
  await inspector.page.locator('#return-inspector').click();
  await workspace.page.locator('.inspector').waitFor();
  expect([workspace.complaints, inspector.complaints]).toEqual([[], []]);
});

test('every word typed in the detached inspector is in the photo it was typed for', async () => {
  const { library, names, inspector } = await open(20);
  const { keyboard } = inspector.page;
  await inspector.page.locator('#asset-name', { hasText: names[0] ?? '' }).waitFor();
  await inspector.page.locator('#title-input').focus();
  for (const place of names.keys()) {
    await keyboard.press('Control+a');
    await keyboard.type(`Title ${place}`);
    await keyboard.press('Tab');
    await keyboard.press('Control+a');
    await keyboard.type(`Text ${place}`);
    // Tab leaves the description, and two Shift+Tab lead back over it to the title. The next round
    // therefore starts in the title field, without waiting for the next photo to show.
    for (const key of ['Tab', 'Shift+Tab', 'Shift+Tab', 'Control+ArrowRight']) await keyboard.press(key);
  }
  const expected = names.map((name, place) => {
    // Two digits of the name tell what the untouched fields held: `07` gives `Place 7` and `old
    // 7`. Comparing them too shows that saving title and description leaves the rest alone.
    const old = Number(name.slice(6, 8));
    const kept = { location: `Place ${old}`, keywords: [`old ${old}`] };
    return { title: `Title ${place}`, description: `Text ${place}`, ...kept };
  });
  const found = () => names.map((name) => library.stored.get(`${library.folder}/${name}`));
  await expect.poll(found).toEqual(expected);
  expect(inspector.complaints).toEqual([]);
});

test('the gallery shows a name given in the detached inspector, and stays with the photo selected meanwhile', async () => {
  const { names, workspace, inspector } = await open(4);
  const name = inspector.page.locator('#asset-name');
  await name.getByText(names[0] ?? '').dblclick();
  await inspector.page.locator('.inline-filename-editor').fill('renamed');
  await inspector.page.keyboard.press('Enter');
  // Clicked without waiting for the rename, so another photo may already be selected when the new
  // name arrives. That may change the card but not the selection.
  await workspace.page.locator('.asset-card').nth(2).click();
  await workspace.page.locator('[data-asset-name="renamed.jpg"]').waitFor();
  expect(await workspace.page.locator('.asset-card.selected').getAttribute('data-asset-name')).toBe(names[2]);
  expect(await name.textContent()).toBe(names[2]);
  expect([workspace.complaints, inspector.complaints]).toEqual([[], []]);
});

test('words typed while the gallery is busy wait for the photo they are meant for', async () => {
  const { library, names, workspace, inspector } = await open(3);
  const { keyboard } = inspector.page;
  await inspector.page.locator('#asset-name', { hasText: names[0] ?? '' }).waitFor();
  await inspector.page.locator('#title-input').focus();
  const busy = keepBusy(workspace.page, 3000);
  await keyboard.press('Control+ArrowRight');
  // If these keys were not held back, they would select and overwrite the title of photo 0.
  await keyboard.press('Control+a');
  await keyboard.type('Second');
  await keyboard.press('Tab');
  await busy;
  const title = (place: number) => library.stored.get(`${library.folder}/${names[place]}`)?.title;
  await expect.poll(() => title(1)).toBe('Second');
  expect(title(0)).toMatch(/^Old/);
});

test('what is being typed when the gallery moves on belongs to what was selected', async () => {
  const { library, names, workspace, inspector } = await open(8);
  const card = (place: number) => workspace.page.locator('.asset-card').nth(place);
  const typed: string[] = [];
  for (const place of names.keys()) {
    await card(place).click();
    // An odd place is selected together with the one before it. In round 3, photos 2 and 3 get the
    // location `Typed 3`, which makes `Typed 2, Typed 3` and `Old 3, Typed 3`. The number of
    // photos has to be even, or the last one would lack its partner.
    const isPair = place % 2 === 1;
    if (isPair) await card(place - 1).click({ modifiers: ['Control'] });
    const heading = isPair ? '2 assets selected' : (names[place] ?? '');
    await inspector.page.locator('#asset-name', { hasText: heading }).waitFor();
    await inspector.page.locator(isPair ? '#location-input' : '#title-input').fill(`Typed ${place}`);
    typed.push(isPair ? `Old ${place}, Typed ${place}` : `Typed ${place}, Typed ${place + 1}`);
  }
  // The typing in a round is ended by the click of the next one; the last pair needs this extra
  // click.
  await card(0).click();
  const found = () =>
    names.map((name) => {
      const { title, location } = library.stored.get(`${library.folder}/${name}`) ?? {};
      return `${title}, ${location}`;
    });
  await expect.poll(found).toEqual(typed);

  await card(1).click({ modifiers: ['Control'] });
  await inspector.page.locator('#asset-name', { hasText: '2 assets selected' }).waitFor();
  const entry = inspector.page.locator('#keyword-entry-input');
  await entry.fill('for both');
  // `for both` is still unconfirmed when the selection moves on to card 2, so the entry must then
  // hold the new words alone.
  await inspector.page.keyboard.press('Control+ArrowRight');
  await inspector.page.locator('#asset-name', { hasText: names[2] ?? '' }).waitFor();
  await inspector.page.keyboard.type('for one');
  expect(await entry.inputValue()).toBe('for one');
  expect([workspace.complaints, inspector.complaints]).toEqual([[], []]);
});
