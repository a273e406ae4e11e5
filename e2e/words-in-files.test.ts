/*
 * The tests make small photos with known tags, type or paste words in the running program, and
 * judge the outcome mainly by what exiftool then reads from the files. openPhotos has to come
 * first in a test: it opens the workspace, fills a new folder and leaves its path in a shared
 * variable that the other helpers read. Files are written some time after the typing, so the
 * checks poll, and the library's own record tells when a change is stored. Where the program is
 * killed, a second start has to bring the stored words into the files.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { endProcess } from './support/attach.ts';
import { shareWorkspace, showFolder } from './support/signed-in.ts';

/**
 * A tag can hold a string, a number or a list in exiftool's JSON, so the values stay unknown. With
 * -G1 the keys carry their group, as in System:FileName.
 */
type Tags = Record<string, unknown>;

/**
 * Set by openPhotos and read anew at each helper call, so tests in this file must not run side by
 * side.
 */
let folder = '';
const openWorkspace = shareWorkspace();

/**
 * The folder goes last, and exiftool reads it without its subfolders. The doubled -q silences
 * messages and warnings, which leaves clean JSON to parse; an exit code other than zero makes this
 * throw.
 */
const exiftool = (...options: string[]) =>
  execFileSync('exiftool', ['-q', '-q', ...options, folder], { encoding: 'utf8' });
/**
 * Sorted by file name, so index 0 is photo_000.jpg in every reading. A tag that a file lacks is
 * missing from its object and reads as undefined.
 */
const readTags = (...options: string[]): Tags[] => JSON.parse(exiftool('-j', '-fileOrder', 'FileName', ...options));

/** Photos whose files already say a lot, in a folder that the program opens next. */
async function openPhotos(count: number) {
  const started = await openWorkspace();
  // The folder lies in the home of the started computer, so the workspace has to be open before it
  // can be made.
  folder = mkdtempSync(join(started.computer.home, 'photos-'));
  const photo = sharp({ create: { width: 900, height: 600, channels: 3, background: '#468' } }).jpeg();
  // Three digits keep the order of the names equal to that of the numbers: place 7 becomes
  // photo_007.jpg.
  const names = Array.from({ length: count }, (_, place) => `photo_${String(place).padStart(3, '0')}.jpg`);
  for (const name of names) await photo.clone().toFile(join(folder, name));
  // Giving Subject twice makes one list with the two keywords old and kept.
  const words = ['-XMP:Title=Old', '-XMP:Subject=old', '-XMP:Subject=kept'];
  const others = [
    '-Model=N5',
    '-GPSLatitude=37.1',
    '-XMP:Rating=4',
    '-IPTC:City=Faro',
    '-XMP-photoshop:Instructions=No',
  ];
  // The tags have to be in the files before the folder is shown, so that the program meets them as
  // existing words. Without -overwrite_original, exiftool would leave a second copy beside each
  // photo.
  exiftool('-overwrite_original', '-DateTimeOriginal=2024:05:06 07:08:09', ...words, ...others);
  await showFolder(started.page, folder);
  return started;
}

/**
 * Replaces what the field holds and leaves the focus in it. Nothing here confirms the entry; a
 * caller that needs this presses Tab or Enter, or moves on to another photo.
 */
async function write(page: Page, id: string, text: string): Promise<void> {
  await page.locator(id).focus();
  await page.keyboard.press('Control+a');
  await page.keyboard.type(text);
}

/** What the library has of these photos: no crash takes that. */
const storedWords = (page: Page, ...names: unknown[]) =>
  page.evaluate(
    (paths) => Promise.all(paths.map(async (path) => (await window.ferlane.getAssetState(path))?.metadata)),
    names.map((name) => join(folder, String(name))),
  );

test('words typed while the folder still loads are in their files, alone, although the program is killed once it has them', async () => {
  const { computer, program, page } = await openPhotos(4);
  const before = readTags('-G1');
  await page.locator('.asset-card').first().click();
  const names: unknown[] = [];
  // The inspector tells which photo is being filled, because the gallery need not follow the file
  // order of exiftool's list.
  for (const place of before.keys()) {
    names.push(await page.locator('#asset-name').textContent());
    await write(page, '#title-input', `Tïtle ${place}`);
    await page.keyboard.press('Tab');
    await page.keyboard.type(`Text ${place}`);
    await write(page, '#keyword-entry-input', `wörd ${place}`);
    // Places 0 to 2 go on to the next photo straight from the keyword field. The last has no next
    // one, so Tab leaves its field instead.
    await page.keyboard.press(place < 3 ? 'Control+ArrowRight' : 'Tab');
  }
  const typed = names.map((_, place) => ({
    description: `Text ${place}`,
    keywords: expect.arrayContaining([`wörd ${place}`]),
  }));
  // The kill must wait for this, as words not yet in the library would go down with the process.
  // The keywords are matched loosely because old and kept are in the list too.
  await expect.poll(() => storedWords(page, ...names)).toMatchObject(typed);
  // SIGKILL cannot be caught, so no closing work can write the files; what is still missing is
  // left to the next start.
  endProcess(program.pid, 'SIGKILL');
  await program.ended;
  await computer.openWorkspace();

  // Goes by file order and looks up when each file was filled. If the gallery showed photo_003.jpg
  // first, its place is 0 and its title must be Tïtle 0.
  const expected = before.map((file) => {
    const place = names.indexOf(file['System:FileName']);
    const keywords = ['old', 'kept', `wörd ${place}`];
    const [title, text] = [`Tïtle ${place}`, `Text ${place}`];
    // The same three values twice, for XMP and then for IPTC, in the order of the tag list below.
    return [title, text, keywords, title, text, keywords];
  });
  const tags = [
    'XMP-dc:Title',
    'XMP-dc:Description',
    'XMP-dc:Subject',
    'IPTC:ObjectName',
    'IPTC:Caption-Abstract',
    'IPTC:Keywords',
  ];
  await expect.poll(() => readTags('-G1').map((file) => tags.map((tag) => file[tag]))).toEqual(expected);
  // Tags that hold the words, or that change with any writing, such as file dates and the
  // toolkit's name. The remaining ones have to survive.
  const ours = /Toolkit|Title|Headline|Description|Caption|Subject|Keywords|ObjectName|Digest|^System:|^ExifTool:/;
  const others = (file: Tags) => Object.fromEntries(Object.entries(file).filter(([tag]) => !ours.test(tag)));
  // New tags may appear, but none of the earlier ones may be lost or altered.
  expect(readTags('-G1').map(others)).toMatchObject(before.map(others));
});

test('a title that is still being typed outlives the program', async () => {
  const { computer, program, page } = await openPhotos(1);
  await page.locator('.asset-card').first().click();
  const name = await page.locator('#asset-name').textContent();
  // No Tab follows, so the title has to be stored while the focus is still in the field.
  await write(page, '#title-input', 'Old port of Fa');
  await expect.poll(() => storedWords(page, name)).toMatchObject([{ title: 'Old port of Fa' }]);
  await page.keyboard.type('ro');
  await expect.poll(() => storedWords(page, name)).toMatchObject([{ title: 'Old port of Faro' }]);
  // Saving the first part must neither empty the field nor move the cursor, or the last two
  // letters would have landed elsewhere.
  expect(await page.locator('#title-input').inputValue()).toBe('Old port of Faro');
  endProcess(program.pid, 'SIGKILL');
  await program.ended;
  await computer.openWorkspace();
  await expect.poll(() => readTags('-XMP:Title')[0]?.Title).toBe('Old port of Faro');
});

test('changes to many photos show their progress, reach every file, and are taken back', async () => {
  const { page } = await openPhotos(60);
  // Distinct keyword lists over all files, so a single entry means that the files agree. String
  // joins a list with commas: kept and added become 'kept,added'.
  const keywords = () => [...new Set(readTags('-XMP:Subject').map(({ Subject }) => String(Subject)))].sort();
  // Photos without a description count as one undefined, which sort puts last.
  const texts = () => [...new Set(readTags('-XMP:Description').map(({ Description }) => Description))].sort();
  /** Undo is on offer for a while after that. */
  const allWritten = async () => {
    // Waiting for the text to appear comes first: before the work starts it is hidden already, and
    // the second wait would end at once.
    await page.locator('#save-progress-text').waitFor();
    await page.locator('#save-progress-text').waitFor({ state: 'hidden', timeout: 120_000 });
  };
  const card = (place: number) => page.locator('.asset-card').nth(place);
  const selectAll = async () => {
    await card(0).click();
    await page.keyboard.press('Control+a');
    // The inspector must show the whole selection before anything is typed, or the words could go
    // to a single photo.
    await page.locator('#asset-name', { hasText: '60 assets selected' }).waitFor();
  };
  await page.getByText('60 assets · 60 images').waitFor();
  await selectAll();
  await write(page, '#keyword-entry-input', 'added');
  await page.keyboard.press('Enter');
  await page.locator('.keyword', { hasText: 'old' }).getByRole('button').click();
  await write(page, '#location-input', 'Lisbon');
  await page.keyboard.press('Tab');
  // Three changes to 60 photos make 180: one keyword added, one removed, and the location.
  await page.locator('.save-progress', { hasText: 'of 180 changes' }).waitFor();
  // Each written file is the newest one for a while, and moves in the gallery.
  const name = (await card(1).getAttribute('data-asset-name')) ?? '';
  // Found by name and not by place, since the card moves while files are being written.
  const described = page.locator(`.asset-card[data-asset-name="${name}"]`);
  await described.click();
  await write(page, '#description-input', 'Written meanwhile');
  await page.keyboard.press('Tab');
  await expect.poll(keywords).toEqual(['kept,added']);
  await expect.poll(texts).toEqual(['Written meanwhile', undefined]);

  // The others have no description, but keywords of their own.
  await described.click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Copy Description' }).click();
  await selectAll();
  await page.locator('#paste-copied-metadata').click();
  await allWritten();
  await expect.poll(texts).toEqual(['Written meanwhile']);
  await page.getByRole('button', { name: 'Undo' }).click();
  // Undo clears the 59 pasted descriptions and leaves the one that was typed before the paste.
  await expect.poll(texts).toEqual(['Written meanwhile', undefined]);

  await described.click();
  await write(page, '#keyword-entry-input', 'copied');
  await page.keyboard.press('Enter');
  await page.locator('[data-copy-field-button=keywords]').click();
  await selectAll();
  await page.locator('#paste-copied-metadata').click();
  // The photo that was copied from has these keywords already, which leaves 59 of 60.
  await page.getByText('This will replace existing values on 59 assets.').waitFor();
  await page.locator('.app-confirm-ok').click();
  await allWritten();
  await expect.poll(keywords).toEqual(['kept,added,copied']);
  await page.getByRole('button', { name: 'Undo' }).click();
  // The source keeps its third keyword and the others return to two, so two distinct lists remain.
  await expect.poll(keywords).toEqual(['kept,added', 'kept,added,copied']);
});

test('two keys give the words of a photo to all others, with what has just been typed, and Undo takes them back', async () => {
  const { page } = await openPhotos(3);
  const titles = () => readTags('-XMP:Title').map(({ Title }) => Title);
  await page.getByText('3 assets · 3 images').waitFor();
  await page.locator('.asset-card').first().click();
  await write(page, '#title-input', 'A quay');
  // Pressed while the title is still being typed: the copy has to contain A quay and not the older
  // title.
  await page.keyboard.press('Control+Shift+c');
  await page.getByText('Copied all words from').waitFor();
  // Pressing on the card moves the focus out of the title field, where Ctrl+A would select text
  // instead of photos.
  await page.locator('.asset-card').first().press('Control+a');
  await page.keyboard.press('Control+Shift+v');
  await page.locator('.app-confirm-ok').click();
  await expect.poll(titles).toEqual(['A quay', 'A quay', 'A quay']);
  await page.getByRole('button', { name: 'Undo' }).click();
  // Only the typed title stays. Counting avoids assuming which file the first card stands for.
  await expect.poll(() => titles().filter((title) => title === 'A quay')).toHaveLength(1);
});

test('what is pasted in the gallery and typed in the inspector window at the same time reaches every file', async () => {
  const { program, page } = await openPhotos(80);
  await page.getByText('80 assets · 80 images').waitFor();
  const card = page.locator('.asset-card').first();
  await card.click();
  await write(page, '#keyword-entry-input', 'pasted');
  await page.keyboard.press('Enter');
  await page.locator('[data-copy-field-button=keywords]').click();
  await page.locator('#detach-inspector').click();
  await card.press('Control+a');
  const inspector = await program.page('inspector=1');
  // The selection is made in one window and has to arrive in the other before typing starts there.
  await inspector.locator('#asset-name', { hasText: '80 assets selected' }).waitFor();

  await write(inspector, '#title-input', 'Typed');
  await inspector.keyboard.press('Tab');
  await card.click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Paste' }).click();
  await page.locator('.app-confirm-ok').click();
  // The typed keyword has to be added to the pasted list, so the paste must have been accepted
  // first.
  await page.locator('.undo-toast', { hasText: 'Pasted' }).waitFor();
  await write(inspector, '#keyword-entry-input', 'typed');
  await inspector.keyboard.press('Enter');
  // Joining flattens the title and the keyword list into one text per file, so one distinct text
  // stands for 80 equal files.
  const words = () => readTags('-XMP:all').map(({ Title, Subject }) => [Title, Subject].join());
  await expect.poll(() => [...new Set(words())]).toEqual(['Typed,old,kept,pasted,typed']);
});

test('a title that is still being typed in the inspector window is in the photo soon after it was moved', async () => {
  const { program, page } = await openPhotos(2);
  const target = join(folder, 'moved');
  // Made outside the program, so the page is loaded again before the new folder is used as a
  // target.
  mkdirSync(target);
  await page.reload();
  await page.locator('.asset-card').first().click();
  await page.locator('#detach-inspector').click();
  const inspector = await program.page('inspector=1');
  await inspector.locator('#asset-name', { hasText: 'photo_000' }).waitFor();
  // The field is left unconfirmed on purpose; the move below happens while the title may not be in
  // the file yet.
  await write(inspector, '#title-input', 'Harbour');
  await expect.poll(() => storedWords(page, 'photo_000.jpg')).toMatchObject([{ title: 'Harbour' }]);

  await page.locator('.asset-card').first().click();
  await page.keyboard.press('Control+x');
  await page.locator('.folder-button').first().click();
  await page.locator(`[data-folder-path="${target}"]`).focus();
  await page.keyboard.press('Control+v');
  await page.getByRole('button', { name: 'Move assets' }).click();
  const moved = join(target, 'photo_000.jpg');
  await expect.poll(() => existsSync(moved)).toBe(true);
  // Reads the moved file by its own path, because the shared helper does not look into subfolders.
  const title = () => execFileSync('exiftool', ['-s3', '-XMP:Title', moved], { encoding: 'utf8' }).trim();
  // Sooner than the program looks again for what it could not write.
  await expect.poll(title, { timeout: 12_000 }).toBe('Harbour');
});

test('a photo that is damaged says so, and takes its words once its camera data is repaired', async () => {
  const { page } = await openPhotos(2);
  await page.locator('.asset-card').nth(1).waitFor();
  const file = join(folder, 'photo_000.jpg');
  // The change below keeps the first two bytes of the match and turns the next two from 0, 4 into
  // 0, 2, so the file keeps its length.
  const photo = readFileSync(file);
  // The pointer to the camera's settings becomes a text.
  photo.writeUInt16BE(2, photo.indexOf(Buffer.from([0x87, 0x69, 0, 4])) + 2);
  writeFileSync(file, photo);
  const other = join(folder, 'photo_001.jpg');
  const whole = readFileSync(other);
  // Cuts off the last 400 bytes. The whole content stays in memory and is written back further
  // down, without a reload, to see the message go.
  writeFileSync(other, whole.subarray(0, -400));
  await page.reload();
  await page.locator('[data-asset-name="photo_001.jpg"]').click();
  await page.locator('#technical-line', { hasText: 'A part of the picture is missing' }).waitFor();
  if (process.env.SHOT) await page.screenshot({ path: `${process.env.SHOT}-cut.png` });
  // Repair is offered for damaged camera data, not for a picture with a missing end.
  expect(await page.getByRole('button', { name: 'Repair' }).count()).toBe(0);
  writeFileSync(other, whole);
  await page.locator('#technical-line', { hasText: 'Needs metadata' }).waitFor();
  await page.locator('[data-asset-name="photo_000.jpg"]').click();
  await page.locator('#technical-line', { hasText: 'Camera data is damaged' }).waitFor();
  await write(page, '#title-input', 'Typed');
  await page.keyboard.press('Tab');
  await page.getByText('Ferlane keeps the changes').waitFor();
  if (process.env.SHOT) await page.screenshot({ path: process.env.SHOT });
  await page.getByRole('button', { name: 'Repair' }).click();
  await page.getByText('Photo repaired.').waitFor();
  expect(await page.getByRole('button', { name: 'Repair' }).count()).toBe(0);
  // Read once, without polling: when the page reports the repair, the kept title must be in the
  // file, and the old keywords and the date must still be there.
  expect(readTags('-Title', '-Subject', '-DateTimeOriginal')[0]).toMatchObject({
    Title: 'Typed',
    Subject: ['old', 'kept'],
    DateTimeOriginal: '2024:05:06 07:08:09',
  });
});
