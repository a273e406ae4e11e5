/*
 * Runs the program with a workspace and a detached inspector, and changes the language in one
 * while a title is typed in the other. The photos are real files in a temporary folder, under
 * names that a translation could mistake for the interface's own words. The test then checks the
 * typed text, the focus, one translated label and the untouched names.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { afterEach, expect, test } from 'vitest';
import { type Computer, openComputer, showFolder } from './support/signed-in.ts';

const root = mkdtempSync(join(tmpdir(), 'ferlane-photos-'));
let computer: Computer;
// `root` is made once, when the module loads, and goes after the first test; a further test needs
// a folder of its own.
afterEach(async () => {
  await computer?.close();
  rmSync(root, { recursive: true, force: true });
});

/**
 * In a replacement string of `String.replace`, `$&` stands for the whole match, so a file name
 * used as one would come out changed.
 */
const OWN = ['Cancel.jpg', '3 selected.jpg', 'Open sea.jpg', '$&.jpg'];
const choose = (page: Page, language: string) =>
  page.evaluate((value) => {
    const select = document.querySelector<HTMLSelectElement>('#ferlane-language');
    if (!select) return;
    select.value = value;
    // Setting `value` from a script fires no event, so the change is sent by hand; it bubbles to
    // reach listeners on parent elements too.
    select.dispatchEvent(new Event('change', { bubbles: true }));
  }, language);
const label = (page: Page) => page.locator('.sidebar-page-link[data-page=upload-queue]').getAttribute('title');

test('both windows change their language while a title is typed; the user’s own words stay as they are', async () => {
  const folder = join(root, 'Open sea');
  mkdirSync(folder);
  const picture = sharp({ create: { width: 300, height: 200, channels: 3, background: '#468' } }).jpeg();
  for (const name of OWN) await picture.clone().toFile(join(folder, name));
  computer = await openComputer();
  const { program, page } = await computer.openWorkspace();
  await showFolder(page, folder);
  await page.locator('.asset-card[data-asset-name="Cancel.jpg"]').click();
  await page.locator('#detach-inspector').click();
  const inspector = await program.page('inspector=1');
  await inspector.locator('#asset-name', { hasText: 'Cancel.jpg' }).waitFor();

  const title = inspector.locator('#title-input');
  await title.click();
  for (const [language, typed] of [
    ['de', 'Cancel '],
    ['es', 'the '],
    ['nl', 'boat'],
  ] as const) {
    // The word is split around the switch: "Ca", then German, then "ncel ". Letters would be
    // missing below if the change redrew the field or took its focus.
    await inspector.keyboard.type(typed.slice(0, 2));
    await choose(page, language);
    await inspector.keyboard.type(typed.slice(2));
    await expect.poll(() => inspector.evaluate(() => document.documentElement.lang)).toBe(language);
  }
  expect(await title.inputValue()).toBe('Cancel the boat');
  expect(await inspector.evaluate(() => document.activeElement?.id)).toBe('title-input');
  expect(await label(page)).toBe('Uploadwachtrij');
  const tooltips = await page
    .locator('.asset-card img')
    .evaluateAll((all) => all.map((image) => (image as HTMLElement).title));
  // Both lists are sorted, so the order of the cards does not matter here.
  expect(tooltips.sort()).toEqual([...OWN].sort());
  expect(await page.locator('#folder-title').textContent()).toBe('Open sea');
  expect(await inspector.locator('#asset-name').textContent()).toBe('Cancel.jpg');

  await choose(page, 'en');
  expect(await label(page)).toBe('Upload queue');
});
