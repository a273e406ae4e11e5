import { mkdtempSync, renameSync, rmSync, utimesSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { afterEach, expect, test } from 'vitest';
import { type Computer, openComputer, showFolder } from './support/signed-in.ts';

let folder = '';
let computer: Computer | undefined;
afterEach(async () => {
  await computer?.close();
  rmSync(folder, { recursive: true, force: true });
});

async function photo(name: string, hue: number, height = 600): Promise<void> {
  const background = { r: (hue * 37) % 256, g: (hue * 91) % 256, b: 140 };
  await sharp({ create: { width: 900, height, channels: 3, background } })
    .jpeg()
    .toFile(join(folder, name));
}

const cards = (page: Page) =>
  page.locator('.asset-card').evaluateAll((all) => all.map((card) => (card as HTMLElement).dataset.assetName));
const placeOf = (page: Page, name: string) =>
  page.locator(`[data-asset-name="${name}"]`).evaluate((card) => Math.round(card.getBoundingClientRect().top));

test('photos that other programs bring, change and delete show, and the one in the user’s hands stays where it is', async () => {
  folder = mkdtempSync(join(tmpdir(), 'ferlane-open-'));
  const names = Array.from({ length: 60 }, (_, place) => `p${String(place).padStart(2, '0')}.jpg`);
  for (const [place, name] of names.entries()) {
    await photo(name, place);
    // The newest ones stand in front.
    utimesSync(join(folder, name), 1_700_000_000 - place, 1_700_000_000 - place);
  }
  computer = await openComputer();
  const { page } = await computer.openWorkspace();
  await showFolder(page, folder);
  await page.getByText('60 assets · 60 images · 0 video').waitFor();
  await page.locator('[data-asset-name="p40.jpg"]').click();
  const place = await placeOf(page, 'p40.jpg');
  await page.locator('#title-input').fill('Half a ti');

  for (const [number, name] of ['new1.jpg', 'new2.jpg', 'new3.jpg'].entries()) await photo(name, 100 + number);
  await photo('p39.jpg', 200, 1200);
  for (const name of ['p01.jpg', 'p02.jpg', 'p50.jpg']) rmSync(join(folder, name));
  await expect
    .poll(async () => (await cards(page)).slice(0, 4).sort(), { timeout: 20_000 })
    .toEqual(['new1.jpg', 'new2.jpg', 'new3.jpg', 'p39.jpg']);
  await expect.poll(async () => (await cards(page)).includes('p02.jpg'), { timeout: 20_000 }).toBe(false);
  if (process.env.SHOT) await page.screenshot({ path: process.env.SHOT });
  expect(await page.locator('#asset-name').textContent()).toBe('p40.jpg');
  expect(await page.locator('#title-input').inputValue()).toBe('Half a ti');
  await expect.poll(async () => Math.abs((await placeOf(page, 'p40.jpg')) - place)).toBeLessThan(5);

  // Deleted in his hands, it stays until he goes on.
  renameSync(join(folder, 'p40.jpg'), join(folder, 'p40.gone'));
  await page.locator('#technical-line', { hasText: 'File unavailable' }).waitFor();
  await page.locator('#title-input').fill('Half a title');
  await page.locator('[data-asset-name="p41.jpg"]').click();
  await expect.poll(async () => (await cards(page)).includes('p40.jpg')).toBe(false);
  expect(await page.locator('#asset-name').textContent()).toBe('p41.jpg');
  renameSync(join(folder, 'p40.gone'), join(folder, 'p40.jpg'));
  await page.locator('[data-asset-name="p40.jpg"]').click({ timeout: 20_000 });
  await expect.poll(() => page.locator('#title-input').inputValue()).toBe('Half a title');
});
