import { afterEach, expect, test } from 'vitest';
import type { AssetRecord } from '../src/shared/records/asset.ts';
import { slowLibrary } from './support/slow-library.ts';
import { openStage, pagePause, type Stage } from './support/stage.ts';

const PHOTOS = 30;

let stage: Stage | undefined;
afterEach(() => stage?.close());

test('every word is in the photo it was typed for, and nothing else changes', async () => {
  const library = slowLibrary(PHOTOS);
  stage = await openStage({ answers: library.answers });
  const { page } = stage;
  await page.locator('.asset-card').first().waitFor();
  const names = await page
    .locator('.asset-card')
    .evaluateAll((cards) => cards.map((card) => (card as HTMLElement).dataset.assetName ?? ''));

  await page.locator('#title-input').focus();
  for (const [place] of names.entries()) {
    await page.locator('#title-input').press('Control+a');
    await page.keyboard.type(`Title ${place}`);
    await page.keyboard.press('Tab');
    await page.keyboard.press('Control+a');
    await page.keyboard.type(`Text ${place}`);
    await page.locator('#keyword-entry-input').focus();
    await page.keyboard.type(`word ${place}, typed ${place}`);
    await page.keyboard.press('Control+ArrowRight');
    if (place < names.length - 1) await page.locator('#asset-name', { hasText: names[place + 1] ?? '' }).waitFor();
  }
  const expected = names.map((name, place) => {
    const old = Number(name.slice(6, 8));
    const keywords = [`old ${old}`, `word ${place}`, `typed ${place}`];
    return { title: `Title ${place}`, description: `Text ${place}`, location: `Place ${old}`, keywords };
  });
  const found = () => names.map((name) => library.stored.get(`${library.folder}/${name}`));
  await expect.poll(found).toEqual(expected);
  expect(stage.complaints).toEqual([]);
});

test('Ctrl+Z takes back what was typed into a title, not its last letter', async () => {
  stage = await openStage();
  const { page } = stage;
  const title = page.locator('#title-input');
  await page.locator('.asset-card img').first().waitFor();
  await pagePause(page, 500);
  const before = await title.inputValue();
  await title.focus();
  await page.keyboard.press('End');
  await page.keyboard.type(' and a boat', { delay: 10 });
  await page.keyboard.press('Control+z');
  expect(await title.inputValue()).toBe(before);
});

test('Ctrl+Z brings no words of one photo into the next, and Ctrl+Shift+Z none either', async () => {
  stage = await openStage();
  const { page } = stage;
  const { keyboard } = page;
  const fields = [page.locator('#title-input'), page.locator('#location-input')];
  const values = () => Promise.all(fields.map((field) => field.inputValue()));
  const showNext = async (name: string) => {
    await keyboard.press('Control+ArrowRight');
    await page.locator('#asset-name', { hasText: name }).waitFor();
  };
  const names = await page
    .locator('.asset-card')
    .evaluateAll((cards) => cards.map((card) => (card as HTMLElement).dataset.assetName ?? ''));
  await page.locator('#asset-name', { hasText: names[0] ?? '' }).waitFor();
  for (const field of fields) {
    await field.focus();
    await keyboard.press('Control+a');
    await keyboard.press('Delete');
  }
  await keyboard.type('Typed for the first');
  await keyboard.press('Control+z');
  await showNext(names[1] ?? '');
  const shown = await values();
  await fields[1]?.focus();
  await keyboard.press('End');
  for (const keys of ['Control+z', 'Control+z', 'Control+Shift+z']) await keyboard.press(keys);
  expect(await values()).toEqual(shown);

  await keyboard.type(' and more');
  expect(await values()).not.toEqual(shown);
  for (let step = 0; step < 3; step += 1) await keyboard.press('Control+z');
  expect(await values()).toEqual(shown);
  await keyboard.press('Control+Shift+z');
  expect((await values())[1]).toContain('and more');

  await page.locator('#search').focus();
  await keyboard.type('x');
  await keyboard.press('Backspace');
  await fields[0]?.focus();
  await keyboard.press('Control+z');
  expect(await page.locator('#search').inputValue()).toBe('');
});

test.each([
  { photos: 3, leave: 'click', field: '#description-input', left: 'Typed later' },
  { photos: 3, leave: 'Enter', field: '#location-input', left: 'Typed later' },
  { photos: 1, leave: 'click', field: '#description-input', left: 'its own' },
])('a late Ctrl+Z leaves $photos photos, left by $leave, no words but those that they had', async (one) => {
  stage = await openStage();
  const { page } = stage;
  const cards = page.locator('.asset-card');
  const field = page.locator(one.field);
  await cards.first().click();
  await expect.poll(() => field.inputValue()).not.toBe('');
  const own = await field.inputValue();
  for (let place = 1; place < one.photos; place += 1) await cards.nth(place).click({ modifiers: ['Control'] });
  await page.clock.install();
  await field.focus();
  await page.keyboard.press('Control+a');
  await page.keyboard.type('Typed later');
  if (one.leave === 'Enter') await page.keyboard.press('Enter');
  else await page.locator('#asset-grid').click({ position: { x: 2, y: 2 } });
  // The notice with its own Undo is gone.
  await page.clock.fastForward(11_000);
  await page.getByRole('button', { name: 'Undo' }).waitFor({ state: 'detached' });
  for (let step = 0; step < 3; step += 1) await page.keyboard.press('Control+z');

  await cards.nth(5).click();
  const name = one.field.slice(1).replace('-input', '');
  const saved = () =>
    new Map(
      stage?.calls('saveAssetMetadata').map(([asset]) => {
        const { path, metadata = {} } = asset as AssetRecord;
        return [path, metadata[name]];
      }),
    );
  const expected = one.left === 'its own' ? own : one.left;
  await expect.poll(() => [...saved().values()]).toEqual(Array(one.photos).fill(expected));
});

test('Ctrl+Z does not empty a title that had not been read when it was typed over', async () => {
  const { answers, folder, stored } = slowLibrary(3);
  let read = () => {};
  const reading = new Promise<void>((resolve) => {
    read = resolve;
  });
  const inspectAsset: typeof answers.inspectAsset = async (...asked) => {
    await reading;
    return answers.inspectAsset?.(...asked) ?? null;
  };
  stage = await openStage({ answers: { ...answers, inspectAsset } });
  const { page } = stage;
  await page.locator('.asset-card').first().click();
  const name = await page.locator('#asset-name').textContent();
  await page.locator('#title-input').focus();
  await page.keyboard.type('Typed');
  read();
  await expect.poll(() => page.locator('#location-input').inputValue()).not.toBe('');
  await page.keyboard.type(' early');
  for (let step = 0; step < 3; step += 1) await page.keyboard.press('Control+z');
  await page.locator('.asset-card').last().click();
  await expect.poll(() => stored.get(`${folder}/${name}`)?.title).toBe('Typed');
});

test('Ctrl+Z takes back a keyword that several photos have just got', async () => {
  stage = await openStage();
  const { page } = stage;
  const given = page.locator('.keyword', { hasText: 'regatta' });
  await page.locator('.asset-card').nth(0).click();
  await page
    .locator('.asset-card')
    .nth(1)
    .click({ modifiers: ['Control'] });
  await page.locator('#keyword-entry-input').focus();
  await page.keyboard.type('regatta');
  await page.keyboard.press('Enter');
  await given.waitFor();
  await page.getByRole('button', { name: 'Undo' }).waitFor();
  await page.keyboard.press('Control+z');
  await given.waitFor({ state: 'detached' });
});

test('a card no longer misses the Getty keywords that its photo has just got', async () => {
  stage = await openStage({ answers: { getGettyKeywordCompletions: () => [] } });
  const { page } = stage;
  const card = page.locator('.asset-card').first();
  const missesThem = async () => /Missing: [^"]*Getty keywords/.test(await card.innerHTML());
  await card.click();
  await page.locator('.getty-keywords-toggle').click();
  await page.locator('.getty-delete-all').click();
  await expect.poll(missesThem).toBe(true);
  await page.locator('.getty-keyword-input').focus();
  await page.keyboard.type('Harbour');
  await page.keyboard.press('Enter');
  await page.locator('.getty-keyword-chip', { hasText: 'Harbour' }).waitFor();
  await expect.poll(missesThem).toBe(false);
});
