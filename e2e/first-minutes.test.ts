/*
 * Walks through the program as a new user would, with real files: adding a folder, searching,
 * writing a title, switching views, playing a video, moving files and starting again. A second
 * test takes a folder away between two starts and brings it back. Both steer the folder picker
 * through `choose`, which has to run before the click that opens the picker. Results are checked
 * in the page and, for titles and moves, on the disk as well.
 */
import { execFile, execFileSync } from 'node:child_process';
import { chmodSync, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, expect, test } from 'vitest';
import { copySamplePhotos, filmSampleVideo } from './support/sample-photos.ts';
import { shareWorkspace } from './support/signed-in.ts';

const pictures = '.cache/pictures';
const folder = mkdtempSync(join(tmpdir(), 'ferlane-first-'));
/**
 * Percent sign, quotes, umlaut, tag and entity each break a path, a URL or markup that is put
 * together without escaping. A slash is left out because it would split the path.
 */
const NAME = '100% “Küste” & <b>Meer &copy;';
const [library, archive] = [join(folder, NAME), join(folder, 'Archive')];
afterAll(() => rmSync(folder, { recursive: true, force: true }));
/**
 * Runs while the module loads, so `folder` has to be defined above. The first call supplies the
 * `PATH` for the program; later calls are made just to change the answer.
 */
const env = choose(library);
const openWorkspace = shareWorkspace({}, { env });

const card = (page: Page, name: string) => page.locator(`.asset-card[data-asset-name="${name}"]`);
const cards = (page: Page) => page.locator('.asset-card');

/** What the folder picker answers next. */
function choose(path: string): Record<string, string> {
  const programs = join(folder, 'bin');
  mkdirSync(programs, { recursive: true });
  writeFileSync(join(folder, 'choice'), `${path}\n`);
  // The script reads the file each time it is run, so a new choice reaches a program that is
  // already running. It is found first because its directory leads the `PATH`.
  writeFileSync(join(programs, 'zenity'), `#!/bin/sh\ncat '${join(folder, 'choice')}'\n`);
  chmodSync(join(programs, 'zenity'), 0o755);
  return { PATH: `${programs}:${process.env.PATH}` };
}

async function fillLibrary(): Promise<void> {
  mkdirSync(archive);
  copySamplePhotos(library);
  await filmSampleVideo(join(library, 'waves.mp4'));
  // Twelve samples, `scan.tif` and `sign.svg` make the 14 images expected below, and `waves.mp4`
  // the one video. With `waves.jpg` left in place there would be one image more.
  rmSync(join(library, 'waves.jpg'));
  const photo = join(library, 'dune_light_0098.jpg');
  // Converted before the title is written, and sharp drops metadata unless told otherwise, so the
  // scan does not carry the title. The search for `dune` counts on a single match.
  await sharp(photo).tiff({ compression: 'lzw' }).toFile(join(library, 'scan.tif'));
  const drawing =
    '<svg xmlns="http://www.w3.org/2000/svg" width="900" height="600"><rect width="900" height="600" fill="#27a"/></svg>';
  writeFileSync(join(library, 'sign.svg'), drawing);
  await promisify(execFile)('exiftool', ['-q', '-overwrite_original', '-Title=Dünen im Licht', '-Subject=sand', photo]);
}

test('a new user adds a folder, looks around, writes a title, moves files, and finds everything again', async () => {
  await fillLibrary();
  mkdirSync(pictures, { recursive: true });
  choose(library);
  const { computer, program, page } = await openWorkspace();
  const complaints: string[] = [];
  page.on('pageerror', (error) => complaints.push(error.message));
  const picture = (name: string) => page.screenshot({ path: join(pictures, `${name}.png`) });

  await page.click('#first-folder button');
  await page.getByText('15 assets · 14 images · 1 video').waitFor();
  // An image that failed to load has a natural width of 0, so this waits for 15 thumbnails that
  // really show something, the video's included.
  await expect
    .poll(() =>
      page
        .locator('.asset-card img')
        .evaluateAll((all) => all.filter((image) => (image as HTMLImageElement).naturalWidth > 0).length),
    )
    .toBe(15);
  await picture('rows');

  await page.fill('#search', 'dune');
  await expect.poll(() => cards(page).count()).toBe(1);
  await cards(page).first().click();
  expect(await page.inputValue('#title-input')).toBe('Dünen im Licht');
  await page.fill('#title-input', 'Dünen am Abend');
  await page.keyboard.press('Tab');
  await page.fill('#search', '');
  await expect.poll(() => cards(page).count()).toBe(15);
  const title = () =>
    execFileSync('exiftool', ['-s3', '-XMP:Title', join(library, 'dune_light_0098.jpg')], { encoding: 'utf8' });
  // The page shows the new title at once; the file follows later, hence the polling. With `-s3`,
  // ExifTool prints the bare value and a line break.
  await expect.poll(title).toBe('Dünen am Abend\n');

  await page.getByRole('button', { name: 'List' }).click();
  await picture('list');
  await page.getByRole('button', { name: 'Viewer with filmstrip' }).click();
  await picture('showcase');
  await page.getByRole('button', { name: 'Straight-row grid view' }).click();

  await card(page, 'waves.mp4').getByRole('button').first().click();
  await page.waitForFunction(() => [...document.querySelectorAll('video')].some((video) => video.currentTime > 0.2));
  await card(page, 'scan.tif').click();
  await page.keyboard.press('Space');
  // Chromium cannot decode TIFF itself, so a picture this wide in the dialog means that the scan
  // was converted for display.
  await page.waitForFunction(() =>
    [...document.querySelectorAll('dialog[open] img')].some((image) => (image as HTMLImageElement).naturalWidth > 1000),
  );
  await picture('viewer');
  await page.keyboard.press('Escape');

  choose(archive);
  await page.click('#add-folder');
  await page.locator('#folder-title', { hasText: 'Archive' }).waitFor();
  await page.locator('.folder-button', { hasText: 'Küste' }).click();
  await expect.poll(() => cards(page).count()).toBe(15);
  await card(page, 'city_bokeh_0044.jpg').click();
  await card(page, 'poppy_field_0520.jpg').click({ modifiers: ['Control'] });
  // Two cards are selected and one of them is dragged; both have to arrive, which leaves 15 - 2 =
  // 13 in the library.
  await card(page, 'poppy_field_0520.jpg').dragTo(page.locator('.folder-button', { hasText: 'Archive' }));
  await picture('move');
  await page.getByRole('button', { name: /^Move/ }).click();
  await expect.poll(() => readdirSync(archive).sort()).toEqual(['city_bokeh_0044.jpg', 'poppy_field_0520.jpg']);
  await expect.poll(() => cards(page).count()).toBe(13);
  expect(complaints).toEqual([]);
  await program.stop();

  const again = await computer.openWorkspace({ env });
  // No folder is clicked after the restart: the last one has to open by itself, without the moved
  // files.
  await expect.poll(() => cards(again.page).count()).toBe(13);
  await again.page.fill('#search', 'dune');
  await expect.poll(() => cards(again.page).count()).toBe(1);
  expect(await again.page.inputValue('#title-input')).toBe('Dünen am Abend');
});

test('a folder on a disk that disappears is still there to see, and works again when the disk is back', async () => {
  const disk = join(folder, 'disk', NAME);
  copySamplePhotos(disk);
  choose(disk);
  const { computer, ...first } = await openWorkspace();
  await first.page.click('#add-folder');
  await first.page.getByText('12 assets · 12 images').waitFor();
  await first.program.stop();
  const elsewhere = join(folder, 'unplugged');
  // Renamed while the program is stopped, so the next start finds the path missing. The twelve
  // cards can then come only from what the library remembers.
  renameSync(disk, elsewhere);
  const { page } = await computer.openWorkspace({ env });
  await page.locator('.folder-button', { hasText: 'Küste' }).click();
  await page.getByText('unavailable').first().waitFor();
  await expect.poll(() => cards(page).count()).toBe(12);
  renameSync(elsewhere, disk);
  // The folder is back while the program runs; opening it again has to notice that. The count may
  // read `12 assets` or `12 / 12 assets`.
  await page.locator('.folder-button', { hasText: 'Küste' }).click();
  await page.getByText(/^12 (\/ 12 )?assets/).waitFor();
  await page.locator('.availability.available').waitFor();
});
