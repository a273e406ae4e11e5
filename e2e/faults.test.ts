/*
 * Breaks the running program in several ways and checks that no typed words are lost: killed
 * processes, a crashed page, a folder that is away and a database that refuses updates. Words go
 * from the page into the library and from there into the photo files, so the tests wait for the
 * library first, cause the fault, and then read the files with ExifTool. `open` sets the shared
 * `folder`, which the helpers read, and so has to run before them.
 */
import { execFileSync } from 'node:child_process';
import { copyFileSync, mkdtempSync, readdirSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { attach, endProcess, until, waitForPage } from './support/attach.ts';
import { isRunning, startedBy } from './support/processes.ts';
import { copySamplePhotos } from './support/sample-photos.ts';
import { shareWorkspace, showFolder, WORKSPACE } from './support/signed-in.ts';

const PHOTOS = 24;
const openWorkspace = shareWorkspace();
let folder = '';

async function open() {
  const opened = await openWorkspace();
  folder = mkdtempSync(join(opened.computer.home, 'photos-'));
  const drawn = copySamplePhotos(join(opened.computer.home, 'drawn'));
  // The samples are used in turn until there are 24 files; with twelve samples, `photo_13.jpg` is
  // a copy of `drawn[1]`.
  for (let n = 0; n < PHOTOS; n++) copyFileSync(drawn[n % drawn.length] ?? '', join(folder, `photo_${n}.jpg`));
  return opened;
}

/** As ExifTool finds them, in the order of the file names. */
const titlesInFiles = (): string[] =>
  execFileSync('exiftool', ['-q', '-T', '-FileName', '-XMP-dc:Title', folder], { encoding: 'utf8' })
    .trim()
    .split('\n')
    .toSorted();

/**
 * Sorted as text, like the lines from ExifTool, so `photo_10.jpg` comes before `photo_2.jpg` on
 * both sides.
 */
const everyTitle = (title: string) => Array.from({ length: PHOTOS }, (_, n) => `photo_${n}.jpg\t${title}`).toSorted();

/** Gives every photo this title at once; answers as soon as the library has them all. */
async function saveAll(page: Page, title: string): Promise<void> {
  await page.evaluate(
    async ([directory, text]) => {
      const result = await window.ferlane.loadDirectory(directory, 'test', 24, 'name-asc');
      const assets = result?.assets ?? [];
      for (const asset of assets) {
        const metadata = { ...asset.metadata, title: text };
        // Not awaited, so that the saves overlap. A rejected save is swallowed here and shows up
        // in the loop below, which then keeps asking until the test times out.
        window.ferlane.saveAssetMetadata({ ...asset, metadata }).catch(() => {});
      }
      const isStored = async ({ path }: { path: string }) =>
        (await window.ferlane.getAssetState(path))?.metadata.title === text;
      for (const asset of assets) while (!(await isStored(asset)));
    },
    [folder, title] as const,
  );
}

test('what the library holds reaches every file, whichever program is killed meanwhile', async () => {
  const { computer, ...first } = await open();
  await saveAll(first.page, 'First');
  const exiftool = startedBy(first.program).find(({ command }) => command.includes('exiftool -stay_open'));
  // The library has all the titles by now, but the files may not. Those still outstanding have to
  // be written without this process.
  endProcess(exiftool?.pid ?? 0, 'SIGKILL');
  await expect.poll(titlesInFiles).toEqual(everyTitle('First'));

  await saveAll(first.page, 'Second');
  // Listed before the kill, while the program is still there to be asked for its processes. All of
  // them must have ended before a second program works on the same files.
  const started = startedBy(first.program);
  endProcess(first.program.pid, 'SIGKILL');
  await until('the end of all', async () => !started.some(isRunning));
  await first.program.stop();

  await computer.openWorkspace();
  await expect.poll(titlesInFiles).toEqual(everyTitle('Second'));
  // A temporary or backup copy left by an interrupted write would raise the count above 24.
  expect(readdirSync(folder)).toHaveLength(PHOTOS);
});

test('a page that crashes comes back by itself', async () => {
  const { program, page } = await open();
  const session = await page.context().newCDPSession(page);
  // The crashing page may never answer this command, so it is not awaited. The wait for the event
  // begins in the same turn, before the crash can be reported.
  session.send('Page.crash').catch(() => {});
  await page.waitForEvent('crash');
  // The first connection takes the page for lost.
  const browser = await attach(program.port);
  const again = await waitForPage(browser, WORKSPACE);
  await again.waitForSelector('html[data-renderer-ready=true]', { state: 'attached' });
  expect(await again.evaluate(() => window.ferlane.getAddedFolders())).toEqual([]);
  await browser?.close();
  // For the first connection the page stays lost.
  await program.stop();
});

/** The editor shows one photo of a folder that has been read. */
async function openPhoto() {
  const opened = await open();
  await showFolder(opened.page, folder);
  await opened.page.click('.asset-card[data-asset-name="photo_3.jpg"]');
  await opened.page.locator('#asset-name', { hasText: 'photo_3.jpg' }).waitFor();
  // Before the scan has ended the library may not know the photo yet, and can take no words for it.
  await opened.page.locator('#folder-subtitle', { hasText: /24 images|24 \/ 24/ }).waitFor();
  return opened;
}

test('a title typed while the disk is away is in the file once the disk is back', async () => {
  const { computer, program, page } = await openPhoto();
  renameSync(folder, `${folder}-unplugged`);
  await page.fill('#title-input', 'Typed without a disk');
  await page.keyboard.press('Tab');
  const stored = () =>
    page.evaluate(
      async (path) => (await window.ferlane.getAssetState(path))?.metadata.title,
      join(folder, 'photo_3.jpg'),
    );
  await expect.poll(stored).toBe('Typed without a disk');
  // The program ends while the folder is still away, so the title can reach the file only if the
  // next start takes up the unfinished write.
  await program.stop();

  renameSync(`${folder}-unplugged`, folder);
  await computer.openWorkspace();
  await expect.poll(titlesInFiles).toContain('photo_3.jpg\tTyped without a disk');
});

test('words that the library cannot take as the last window closes wait until the user has solved it', async () => {
  const { computer, program, page } = await openPhoto();
  const library = new Database(join(computer.home, 'config/Ferlane/ferlane.sqlite'));
  // The scan stores each photo once it has read it; only then is there something to update.
  const known = library.prepare('SELECT 1 FROM asset_metadata JOIN assets ON id = asset_id WHERE source_path = ?');
  await until('the photo in the library', async () => known.get(join(folder, 'photo_3.jpg')));
  const full = `BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`;
  // The trigger is part of the database, so it also stops updates made through the program's own
  // connection, with the message the question is expected to show.
  library.exec(`CREATE TRIGGER disk_is_full BEFORE UPDATE ON asset_metadata ${full}`);
  await page.locator('#title-input').pressSequentially('Typed at the end');
  // No Tab has ended the typing, so the words are still in the field when the page is asked to
  // close. `runBeforeUnload` lets the page's own handlers run first.
  await page.close({ runBeforeUnload: true });

  const question = async () => {
    const box = await program.page('box.html');
    await box.locator('#detail', { hasText: /disk is full.*photo_3.jpg\s+Typed at the end/s }).waitFor();
    return box;
  };
  const tryAgain = async (box: Page) => {
    // Its window may go before the click has been reported.
    await box.click('button.primary').catch(() => {});
    await until('the answer', async () => box.isClosed());
  };
  // The trigger is still there, so the first attempt fails and the question must come again. It is
  // dropped before the second answer, which can then succeed.
  await tryAgain(await question());
  const asked = await question();
  library.exec('DROP TRIGGER disk_is_full');
  library.close();
  await tryAgain(asked);
  expect(await program.ended).toBe(0);
  // Read once, without polling: the file has to be complete by the time the program has ended.
  expect(titlesInFiles()).toContain('photo_3.jpg\tTyped at the end');
});
