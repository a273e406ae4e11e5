/*
 * Follows generated metadata from the order to the files. `openPhotos` fills a new folder with ten
 * photos and shows it, `generateAll` orders words for them, and `titles` reads what was really
 * written to the files. The server of the test computer keeps its list of jobs, from which the
 * tests learn what was ordered and charged. One test follows a single photo through price,
 * waiting, editing and history; the other kills the program in the middle of the work and goes on
 * in a new one.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { endProcess } from './support/attach.ts';
import { shareWorkspace, showFolder } from './support/signed-in.ts';

/**
 * Set anew by `openPhotos` and read by `titles`, so the photos must be opened first.
 */
let folder = '';
/**
 * Ten orders at once stay well below both limits.
 */
const openWorkspace = shareWorkspace({ generation: { maxPending: 50, perUserPerMinute: 1000 } });

const WORDS = ['harbour', 'lake', 'mountain', 'forest', 'bridge', 'castle', 'desert', 'island', 'market', 'river'];

async function openPhotos() {
  const started = await openWorkspace();
  folder = mkdtempSync(join(started.computer.home, 'photos-'));
  for (const [place, word] of WORDS.entries()) {
    // Red grows by 20 with each word, from 0 for harbour to 180 for river, so no two photos have
    // the same content.
    const background = { r: 20 * place, g: 90, b: 120 };
    await sharp({ create: { width: 900, height: 600, channels: 3, background } })
      .jpeg()
      .toFile(join(folder, `${word}.jpg`));
  }
  await showFolder(started.page, folder);
  await started.page
    .locator('.asset-card')
    .nth(WORDS.length - 1)
    .waitFor();
  return started;
}

/**
 * Asks the files and not the page, so a title counts once it is saved. A SourceFile ending in
 * /lake.jpg with the Title Lake becomes the entry lake.jpg: Lake.
 */
const titles = (): Record<string, string> => {
  const files = JSON.parse(execFileSync('exiftool', ['-j', '-XMP-dc:Title', folder], { encoding: 'utf8' }));
  return Object.fromEntries(
    files.map((file: Record<string, string>) => [file.SourceFile?.split('/').at(-1), file.Title]),
  );
};

async function generateAll(page: Page): Promise<void> {
  await page.locator('.asset-card').first().click();
  await page.keyboard.press('Control+a');
  await page.locator('.generate-metadata-button').click();
  // It asks first where photos have words already.
  const question = page.locator('.app-confirm-ok');
  // isVisible does not wait, so one of the two outcomes must be there first: the question, or a
  // button that is already busy.
  await question.or(page.locator('.generate-metadata-button[aria-busy=true]')).first().waitFor();
  if (await question.isVisible()) await question.click();
}

test('a photo gets its words, for the price that was shown, and gets earlier ones back from the history', async () => {
  const { computer, page } = await openPhotos();
  const button = page.locator('.generate-metadata-button');
  await page.locator('.asset-card').first().click();
  const name = (await page.locator('#asset-name').textContent()) ?? '';
  await page.locator('#ai-source-quick-select').selectOption('custom');
  await page.locator('.ai-asset-settings-form').getByText('Generate Getty keywords').click();
  await page.locator('.ai-settings-generate-button').hover();
  await expect
    .poll(() => page.locator('#generation-credit-estimate').innerText())
    .toMatch(/Total charge\s+1\.5 credits/);

  let tellOfTheJob = () => {};
  const waitFor = new Promise<void>((resolve) => {
    tellOfTheJob = resolve;
  });
  // The server holds back its answer about the batch until `tellOfTheJob` is called. Without this
  // the locked field and the word Queued could be gone before they are looked at.
  computer.server.steer('ai/batch', { waitFor });
  await page.locator('.ai-settings-generate-button').click();
  await page.locator('[data-tab=metadata]').click();
  expect(await page.locator('#title-input').isDisabled()).toBe(true);
  await expect.poll(() => button.innerText()).toBe('Queued…');
  tellOfTheJob();
  const word = name.replace('.jpg', '');
  const generated = () => page.locator('#title-input').inputValue();
  // The words begin with the name of the file: lake.jpg needs a title that starts with lake, in
  // capitals or not.
  await expect.poll(generated).toMatch(new RegExp(`^${word}`, 'i'));
  await expect.poll(() => page.locator('#title-input').isDisabled()).toBe(false);
  // The list must have exactly one job, and its 1500 units are the 1.5 credits shown before.
  expect(computer.server.jobs).toMatchObject([{ name, units: 1500 }]);
  await expect.poll(() => computer.server.jobs[0]?.isAcknowledged).toBe(true);

  const first = await generated();
  await page.locator('#title-input').fill('Mine');
  // Leaving the field saves it. The file has to hold the other title first, or the restoring below
  // would prove nothing.
  await page.keyboard.press('Tab');
  await expect.poll(() => titles()[name]).toBe('Mine');
  await page.locator('[data-page=settings]').click();
  await page.locator('#settings-tab-ai').click();
  const card = page.locator('.ai-generation-history-card');
  await expect.poll(() => card.innerText()).toMatch(/1 saved generation\s+Total credits used: 1\.5 credits/);
  await card.getByText('Restore', { exact: true }).last().click();
  await page.locator('.app-confirm-ok').click();
  await expect.poll(() => card.innerText()).toContain(`Restored the metadata of ${name}.`);
  await expect.poll(() => titles()[name]).toBe(first);
  // The history has to follow the language of the document: a German date reads like 05.03.2024.
  await page.evaluate(() => {
    document.documentElement.lang = 'de';
  });
  await expect.poll(() => card.locator('td').first().innerText()).toMatch(/^\d\d\.\d\d\.\d{4}, /);
});

test('photos keep their paid words although they are renamed and the program is killed meanwhile', async () => {
  const { computer, page, program } = await openPhotos();
  // The server still lists the jobs of the test before, so orders are counted from here.
  const earlier = computer.server.jobs.length;
  const orders = () => computer.server.jobs.length - earlier;
  await generateAll(page);
  await expect.poll(orders).toBe(WORDS.length);
  const exchange = [
    ['lake.jpg', 'other.jpg'],
    ['river.jpg', 'lake.jpg'],
    ['other.jpg', 'river.jpg'],
  ] as const;
  // Lake and river change places by way of a spare name. The order matters, as each step frees the
  // name that the next one takes.
  for (const [from, to] of exchange) {
    await page.evaluate(([path, next]) => window.ferlane.renameAsset(path, next), [join(folder, from), to] as const);
  }
  // SIGKILL leaves the program no chance to save anything. Its end is awaited before the next one
  // starts on the same computer.
  endProcess(program.pid, 'SIGKILL');
  await program.ended;

  const next = await computer.openWorkspace();
  await next.page
    .locator('.asset-card')
    .nth(WORDS.length - 1)
    .waitFor();
  await generateAll(next.page);
  // The two later entries replace those from the list: the photo ordered as river is now called
  // lake.jpg and must keep the words about the river.
  const expected = {
    ...Object.fromEntries(WORDS.map((word) => [`${word}.jpg`, word])),
    'lake.jpg': 'river',
    'river.jpg': 'lake',
  };
  // Reduces a title to its first word in small letters, so River, at dusk becomes river.
  const firstWords = () =>
    Object.fromEntries(Object.entries(titles()).map(([file, title]) => [file, title?.split(/[ ,]/)[0]?.toLowerCase()]));
  await expect.poll(firstWords, { timeout: 60_000 }).toEqual(expected);
  // Checked after the words have arrived, so a second order for a photo already paid for would
  // show here.
  expect(orders()).toBe(WORDS.length);
});
