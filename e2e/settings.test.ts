/*
 * Drives the library, the file actions and the settings in the program's windows, then compares
 * the result with what lies outside them: tags read by exiftool, saved CSV files, names on disk
 * and a second program's SQLite database. The tests share one temporary folder, one way of opening
 * a workspace and the variable that holds the current photo folder. Each test first calls
 * takePhotos, which fills a new folder and points that variable to it; tagsOf reads whichever
 * folder is current. Slow work in the program is awaited through its messages or by polling the
 * files.
 */
import { execFileSync } from 'node:child_process';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import Database from 'better-sqlite3';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { endProcess } from './support/attach.ts';
import { shareWorkspace, showFolder } from './support/signed-in.ts';

/**
 * Relative to the working directory and outside the temporary folder, so the pictures outlast the
 * clean-up.
 */
const pictures = '.cache/pictures';
const home = mkdtempSync(join(tmpdir(), 'ferlane-settings-'));
afterAll(() => rmSync(home, { recursive: true, force: true }));
// In place of the system's dialog for saving.
const programs = join(home, 'programs');
mkdirSync(programs);
// The script prints the content of the file "choice", as zenity prints the path that a user
// picked. A test therefore decides where a file is saved by writing the path there before it
// clicks.
writeFileSync(join(programs, 'zenity'), `#!/bin/sh\ncat '${join(home, 'choice')}'\n`, { mode: 0o755 });
/**
 * The folder comes first in PATH, so the script is found before an installed zenity.
 */
const env = { PATH: `${programs}:${process.env.PATH}` };
const openWorkspace = shareWorkspace({}, { env });
let folder = '';

/**
 * Makes and tags one JPEG and copies it, so even 300 photos need a single run of exiftool. The
 * names run from IMG_0.jpg to IMG_<count - 1>.jpg and all files start with the same words, which
 * lets a test tell kept words from new ones.
 */
async function takePhotos(count: number): Promise<string[]> {
  folder = mkdtempSync(join(home, 'photos-'));
  const first = join(folder, 'IMG_0.jpg');
  await sharp({ create: { width: 900, height: 600, channels: 3, background: '#468' } })
    .jpeg()
    .toFile(first);
  const words = ['-XMP:Title=Old', '-XMP:Description=Kept', '-XMP:Subject=kept'];
  execFileSync('exiftool', ['-q', '-overwrite_original', ...words, first]);
  const names = Array.from({ length: count }, (_, number) => `IMG_${number}.jpg`);
  for (const name of names.slice(1)) copyFileSync(first, join(folder, name));
  return names;
}

/**
 * Gives one line per file with a tab between tags and a comma between the values of a list, such
 * as "Old\tkept" for title and subject. A missing tag appears as "-". The lines come in exiftool's
 * order, so callers sort them, build a set or look for a single line.
 */
const tagsOf = (...tags: string[]) =>
  execFileSync('exiftool', ['-q', '-T', '-sep', ',', ...tags.map((tag) => `-${tag}`), folder], { encoding: 'utf8' })
    .trim()
    .split('\n');

/** As Excel saves it on Windows. */
const spreadsheet = (rows: string[][]) => ({
  name: 'words.csv',
  mimeType: 'text/csv',
  buffer: Buffer.from(rows.map((row) => `${row.join(';')}\r\n`).join(''), 'latin1'),
});

test('words from a spreadsheet take none away, whatever is read, open or killed meanwhile', async () => {
  const names = await takePhotos(90);
  // Upper-case names make the match depend on ignoring case. Row 1 reads IMG_1.JPG, Küste 1, an
  // empty description and "Meer, Düne"; row 0 has no keywords either. The empty cells are the ones
  // that must not erase anything.
  const rows = names.map((name, number) => [name.toUpperCase(), `Küste ${number}`, '', number % 2 ? 'Meer, Düne' : '']);
  const file = spreadsheet([['File name', 'Title', 'Description', 'Keywords'], ...rows, ['else.jpg', 'x', '', '']]);
  // The preview has to show its counts before Enter confirms it: 90 rows find their photo, and
  // else.jpg is the one that does not.
  const importWords = async (page: Page) => {
    await page.locator('#file-actions-view-tab').click();
    await page.locator('#import-csv-input').setInputFiles(file);
    await page.getByText('90 files will be updated · 1 CSV row has no matching file').waitFor();
    await page.keyboard.press('Enter');
  };

  const { computer, program, page } = await openWorkspace();
  await showFolder(page, folder);
  await page.locator('.asset-card').first().waitFor();
  await page.locator('#detach-inspector').click();
  const inspector = await program.page('inspector=1');
  const shownTitle = () => inspector.locator('#title-input').inputValue();
  await expect.poll(shownTitle).toBe('Old');
  await importWords(page);
  // More than five new titles on disk mean that the import is under way. Reading the files with
  // exiftool at the same time is part of the test, since the program is replacing them.
  await expect.poll(() => tagsOf('XMP:Title').filter((title) => title.startsWith('Küste')).length).toBeGreaterThan(5);
  // The inspector may show the old or the new title here, but not an empty one while its file is
  // being written.
  expect(await shownTitle()).not.toBe('');
  // SIGKILL cannot be handled, so the program gets no chance to finish or tidy up the file it is
  // working on.
  endProcess(program.pid, 'SIGKILL');
  await program.ended;
  expect(new Set(tagsOf('XMP:Description'))).toEqual(new Set(['Kept']));
  // Each title is either wholly old or wholly new; a missing one would appear as "-" and be
  // reported here.
  expect(tagsOf('XMP:Title').filter((title) => !/^(Old|Küste \d+)$/.test(title))).toEqual([]);

  const again = await computer.openWorkspace({ env });
  await again.page.locator('.asset-card').first().waitFor();
  await importWords(again.page);
  await again.page.getByText('CSV import complete · 90 updated · 1 unmatched').waitFor({ timeout: 60_000 });
  // For IMG_1.jpg this gives "Küste 1", "Kept" and "Meer,Düne": the cell was split into two
  // keywords and its blank is gone. IMG_0.jpg keeps "kept", because its cell was empty.
  const expected = names.map((name, number) =>
    [name, `Küste ${number}`, 'Kept', number % 2 ? 'Meer,Düne' : 'kept'].join('\t'),
  );
  // Both sides are sorted as text, which puts IMG_10.jpg before IMG_2.jpg, so the order in which
  // exiftool lists the files does not matter.
  await expect
    .poll(() => tagsOf('FileName', 'XMP:Title', 'XMP:Description', 'XMP:Subject').sort())
    .toEqual(expected.sort());
});

/** Reads only what is written by the book: every cell quoted, every row ended by CR LF. */
function parseStrictly(text: string): string[][] {
  // The whole text has to fit, so one unquoted cell, a lone quote or a row ended by LF alone fails
  // here. A line break inside quotes is allowed and stays part of its cell, and a doubled quote is
  // turned back into one.
  expect(text).toMatch(/^(?:"(?:[^"]|"")*"(?:,"(?:[^"]|"")*")*\r\n)+$/);
  const rows = text.match(/(?:"(?:[^"]|"")*",?)+\r\n/g) ?? [];
  return rows.map((row) => (row.match(/"(?:[^"]|"")*"/g) ?? []).map((cell) => cell.slice(1, -1).replaceAll('""', '"')));
}

test('each agency’s CSV holds the words as they were written; hundreds of files get new names', async () => {
  await takePhotos(300);
  // The vector and the preview share the name "Logo" and count as one asset: 300 photos and this
  // pair make 301 assets but 302 files.
  const vector = join(folder, 'Logo.eps');
  writeFileSync(vector, '%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: 0 0 9 9\n%%EOF\n');
  copyFileSync(join(folder, 'IMG_0.jpg'), join(folder, 'Logo.jpg'));
  const { page } = await openWorkspace();
  await showFolder(page, folder);
  await page
    .getByText(/301 assets/)
    .first()
    .waitFor();
  await page.locator('#folder-subtitle', { hasText: '301 images' }).waitFor({ timeout: 60_000 });

  // Quotes, a comma, a line break and an emoji are what a careless CSV writer would break.
  const title = 'Der "alte" Hafen,\nabends 🌅';
  const card = page.locator('.asset-card[data-asset-name^="IMG_"]').first();
  // The card shown first need not be IMG_0, so its number is read from its name; the new name
  // after renaming is worked out from it.
  const number = Number(/\d+/.exec((await card.getAttribute('data-asset-name')) ?? '')?.[0]);
  await card.click();
  await page.locator('#title-input').fill(title);
  await page.keyboard.press('Tab');
  await page.locator('.asset-heading .favorite').click();
  await page.locator('#file-actions-view-tab').click();
  // Click and reading happen in one call inside the page, so nothing can close the menu between
  // them. It also means that the entries must exist as soon as the click has been handled.
  const agencies = await page.locator('#settings-csv-action button').evaluate((button: HTMLElement) => {
    button.click();
    return [...document.querySelectorAll<HTMLElement>('[data-export-agency]')].map(
      (item) => item.dataset.exportAgency ?? '',
    );
  });
  await page.keyboard.press('Escape');
  for (const agency of agencies) {
    const saved = join(home, `${agency.replace(/\W/g, '')}.csv`);
    // This must be written before the export is clicked, because the zenity script reads it when
    // it is called.
    writeFileSync(join(home, 'choice'), saved);
    await page.locator('.header-export-button').click();
    await page.locator(`[data-export-agency="${agency}"]`).click();
    await page.locator('#file-action-status', { hasText: /saved for|There are no videos/ }).waitFor();
    // An agency that takes only videos reports that there are none and saves nothing, so a missing
    // file is accepted here.
    if (existsSync(saved)) {
      const rows = parseStrictly(readFileSync(saved, 'utf8'));
      // Every row, the header included, must have the same number of cells.
      expect(new Set(rows.map((row) => row.length)).size).toBe(1);
      // 123RF has no long text.
      if (agency !== '123RF') expect(rows.filter((row) => row.includes(title))).toHaveLength(1);
    }
    // The next round waits for the same wording, so a status left over from this agency would
    // satisfy it at once. The page is left and entered again in between.
    await page.locator('#library-view-tab').click();
    await page.locator('#file-actions-view-tab').click();
  }

  await page.locator('#rename-files-button').click();
  await page.locator('#rename-all-files').click();
  await page.locator('#rename-prefix').fill('Coast');
  await page.getByText('301 files will be renamed.').waitFor();
  await page.locator('#rename-confirm:enabled').click();
  // The question counted 301 assets, this message counts 302 files, since Logo.eps is renamed
  // along with Logo.jpg.
  await page.getByText('Renamed 302 files.').waitFor({ timeout: 60_000 });
  const names = readdirSync(folder);
  expect(names.filter((name) => !/^Coast_2\d{3}\.(jpg|eps)$/.test(name))).toEqual([]);
  expect(names).toHaveLength(302);
  await page.locator('.revise-row').click();
  // Numbering starts at 2001 in the order of the photos, so IMG_7.jpg becomes Coast_2008.jpg. The
  // title has to follow its file to the new name.
  await page.locator('#asset-name', { hasText: `Coast_${2001 + number}.jpg` }).waitFor();
  expect(await page.locator('#title-input').inputValue()).toBe(title);
});

test('the statuses of Ferlane Insights come with its database, broken, locked or being written', async () => {
  await takePhotos(3);
  const { computer, page } = await openWorkspace();
  const path = join(computer.home, 'config', 'Ferlane Insights', 'data', 'microstock.sqlite');
  mkdirSync(dirname(path), { recursive: true });
  // The file exists but holds plain text, so the settings have to report a failed connection and
  // the library an unavailable check.
  writeFileSync(path, 'No database. '.repeat(99));
  await page.reload();
  await page.locator('[data-page="settings"]').click();
  await page.getByText('Could not connect').waitFor();
  await showFolder(page, folder);
  await page.getByText('Ferlane Insights status check unavailable').waitFor();

  rmSync(path);
  const db = new Database(path);
  db.exec(`CREATE TABLE assets (agency_id, original_filename, asset_type, title, keywords, width_px, height_px,
    duration_seconds, fps, file_size_bytes, is_editorial, has_model_release, has_property_release, is_gen_tech,
    price_amount, price_currency)`);
  const add = db.prepare(
    `INSERT INTO assets (agency_id, original_filename, asset_type, title) VALUES (?, ?, 'photo', ?)`,
  );
  // The names are in lower case while the photos are called IMG_0.jpg and so on, so the match has
  // to ignore case.
  for (const number of [0, 1, 2]) add.run('shutterstock', `img_${number}.jpg`, 'Theirs');
  // With SQLite's default journal an exclusive transaction also keeps other connections from
  // reading. The page is loaded while the lock is held, and the check has to come through once
  // COMMIT releases it.
  db.exec('BEGIN EXCLUSIVE');
  await page.reload();
  await page.locator('.asset-card').first().waitFor();
  add.run('adobe', 'img_0.jpg', 'Written meanwhile');
  db.exec('COMMIT');
  // Four rows belong to three photos, because IMG_0.jpg is with two agencies, and the message
  // still counts 3 changes.
  await page.getByText('Ferlane Insights check · 3 assets checked · 3 statuses changed').waitFor();
  await page.locator('[data-asset-name="IMG_0.jpg"]').click();
  const stored = (file: string) =>
    page.evaluate(async (source) => (await window.ferlane.getAssetState(source))?.delivery?.agencies, file);
  expect(await stored(join(folder, 'IMG_0.jpg'))).toMatchObject({ Shutterstock: 'Online', 'Adobe Stock': 'Online' });
  await page.locator('[data-page="settings"]').click();
  await page.getByText('Successfully connected · read-only').waitFor();

  // What the user asks for goes further than the check of the opened folder.
  const uploaded = join(folder, 'IMG_1.jpg');
  // Gives IMG_1.jpg a status at Pond5 that the row added below contradicts, so that the import has
  // exactly one thing to change.
  const change = { Pond5: { status: 'Uploaded', before: null, onlineAt: '2026-01-01' } } as const;
  await page.evaluate(([path, wanted]) => window.ferlane.changeAssetStatuses(path, wanted), [
    uploaded,
    change,
  ] as const);
  db.exec(`UPDATE assets SET price_amount = 9, price_currency = 'EUR';
    CREATE TABLE agency_submissions (agency_id, source_id, file_name, media_type, status);
    INSERT INTO agency_submissions VALUES ('pond5', 1, 'IMG_1.jpg', 'photo', 'gone')`);
  db.close();
  await page.keyboard.press('Escape');
  await page.locator('#file-actions-view-tab').click();
  await page.getByRole('button', { name: 'Import status' }).click();
  await page.getByText('matched 3 of 3 files · updated 1 agency status.').waitFor();
  // The submission is "gone", so "Uploaded" may not stay. Which of the two earlier stages takes
  // its place is left open.
  expect((await stored(uploaded))?.Pond5).toMatch(/^(Metadata|To upload)$/);
  await page.getByRole('button', { name: 'Import metadata' }).click();
  await page.getByText('filled missing metadata and saved 3 asset records.').waitFor();
  const words = await page.evaluate(async (path) => (await window.ferlane.getAssetState(path))?.metadata, uploaded);
  // The database has the title "Theirs", yet "Old" stays: only what was missing is filled in, here
  // the price and its currency.
  expect(words).toMatchObject({ title: 'Old', description: 'Kept', price: 9, priceCurrency: 'EUR' });
});

test('the second inspector layout shows the same controls in steps, in both windows, and gives them all back', async () => {
  await takePhotos(2);
  const { program, page } = await openWorkspace();
  await showFolder(page, folder);
  await page.locator('.asset-card').first().click();
  await page.locator('#detach-inspector').click();
  const inspector = await program.page('inspector=1');
  await inspector.locator('.detached-metadata-studio').waitFor();
  /** In the order in which the Tab key reaches them. */
  const controls = () =>
    inspector
      .locator('.inspector :is(input, select, textarea, button):not(.keyword button, #agency-list button)')
      .evaluateAll((all) =>
        all.map((control) => control.id || control.getAttribute('aria-label') || control.textContent),
      );
  // Compared again at the end of the test. Buttons inside keywords are left out, because the
  // keyword added in between would otherwise make the two lists differ.
  const before = await controls();

  await page.locator('[data-page="settings"]').click();
  await page.locator('input[name="inspector-layout"][value="current"]').focus();
  // An arrow key moves to the next radio button of a group and selects it. The choice is made in
  // the main window and has to change the inspector in the other one.
  await page.keyboard.press('ArrowRight');
  await inspector.locator('[data-step="tag"]').click();
  expect(await inspector.locator('#title-input').isVisible()).toBe(false);
  await inspector.locator('#keyword-entry-input').fill('step');
  await inspector.keyboard.press('Enter');
  await inspector.locator('[data-step="describe"]').click();
  await inspector.locator('#title-input').fill('Written in a step');
  await inspector.keyboard.press('Tab');
  // The two edits were made in different steps; both must reach the file, with the new keyword
  // added to "kept" instead of replacing it.
  await expect.poll(() => tagsOf('XMP:Title', 'XMP:Subject')).toContain('Written in a step\tkept,step');
  await inspector.locator('#ai-source-select').selectOption('custom');
  await inspector.getByRole('button', { name: '← Back to Describe' }).click();
  expect(await inspector.locator('#title-input').isVisible()).toBe(true);
  await inspector.locator('[data-step="submit"]').click();
  await inspector.getByRole('button', { name: 'Open Agency settings' }).waitFor();
  await inspector.locator('[data-step="describe"]').click();

  // Everything that the settings show, in two themes, with pictures to look at.
  mkdirSync(pictures, { recursive: true });
  const tabs = page.locator('.settings-tabs .tab');
  for (const theme of ['dark', 'light']) {
    await page.locator('#settings-tab-preferences').click();
    await page.locator('#ferlane-theme').selectOption(theme);
    await inspector.locator(`html[color-theme="${theme}"]`).waitFor();
    await inspector.screenshot({ path: join(pictures, `inspector-steps-${theme}.png`) });
    // Home puts the focus on the first tab and ArrowDown moves it on, so the loop proves that
    // every tab can be reached by keyboard while it takes the pictures.
    await page.locator('#settings-tab-preferences').press('Home');
    for (const tab of await tabs.all()) {
      expect(await tab.evaluate((element) => element === document.activeElement)).toBe(true);
      await page.locator('.settings-panel:not([hidden])').screenshot({
        path: join(pictures, `${await tab.getAttribute('id')}-${theme}.png`),
      });
      await page.keyboard.press('ArrowDown');
    }
  }
  // The list of tabs is read without waiting, so an empty one would let the loop pass without
  // checking anything; this count rules that out.
  expect(await tabs.count()).toBe(9);

  // A click made inside the page works even if the choice is not visible at the moment, whereas
  // Playwright's own click would wait for that.
  await page
    .locator('input[name="inspector-layout"][value="current"]')
    .evaluate((choice: HTMLElement) => choice.click());
  await inspector.locator('.detached-metadata-studio').waitFor();
  await inspector.screenshot({ path: join(pictures, 'inspector-tabs.png') });
  expect(await controls()).toEqual(before);
  await page.keyboard.press('Escape');
  await page.locator('#file-actions-view-tab').click();
  await page.screenshot({ path: join(pictures, 'file-actions.png') });
  await page.click('.sidebar-page-link[data-page=settings]');
  expect(await page.locator('#file-actions-page').isVisible()).toBe(false);
});
