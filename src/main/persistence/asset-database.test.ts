/*
 * Exercises the library on a real file: what a new one contains, what opening it again keeps or
 * completes, and what survives a killed process. Each test gets a library of its own, which is
 * closed afterwards; `reopen` stands for the next start of the program.
 */
import { once } from 'node:events';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AssetDatabase } from './asset-database.ts';
import { openTestLibrary, sampleAsset, type TestLibrary, testProgram } from './library.fixture.ts';

let test: TestLibrary;

beforeEach(() => {
  test = openTestLibrary();
});

afterEach(() => {
  vi.restoreAllMocks();
  test.close();
});

it('starts with its agencies, and completes them without touching what is there', () => {
  const names = [
    ...['Shutterstock', 'Adobe Stock', 'Pond5', 'Getty Images / iStock', 'Dreamstime', 'Depositphotos'],
    ...['AmazingAerials', 'VideoHive', '123RF', '123RF Video', 'Storyblocks'],
  ];
  const flags = (photos: boolean) => ({ enabled: true, photos, videos: true, exclusive: false });
  const inclusion = {
    Dreamstime: flags(true),
    Depositphotos: flags(true),
    VideoHive: flags(false),
    '123RF': flags(true),
    '123RF Video': flags(false),
    Storyblocks: flags(false),
  };
  expect(test.library.agencyNames).toEqual(names);
  expect(test.library.getAgencyInclusion()).toEqual(inclusion);
  test.library.registerAssets([sampleAsset()]);

  // Opening runs the seeding again: the lists below would show an agency that was added twice or a
  // flag that was reset.
  test.reopen();

  expect(test.library.agencyNames).toEqual(names);
  expect(test.library.getAgencyInclusion()).toEqual(inclusion);
  expect(test.library.readAsset('/photos/harbour.jpg')?.delivery?.agencies).toMatchObject({
    Dreamstime: 'Metadata',
    Depositphotos: 'Metadata',
    '123RF Video': 'To upload',
  });
});

it('opens although an older agency has the id of a preset', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  test.library.removeCustomAgency('123RF Video');
  // Another name, but the same id as the preset just removed. Seeding has to leave that preset out
  // with a warning, not fail to open.
  test.library.addCustomAgency('123RF-Video');
  test.reopen();
  expect(test.library.agencyNames).toContain('123RF-Video');
  expect(test.library.agencyNames).not.toContain('123RF Video');
  expect(test.library.getAgencyInclusion()?.['123RF-Video']?.photos).toBe(true);
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('"123RF Video" was skipped'));
});

it('makes the folders of a new library', () => {
  const file = join(test.folder, 'new', 'profile', 'ferlane.sqlite');
  new AssetDatabase(file).close();
  const library = new AssetDatabase(file);
  expect(library.getAllAssetFilenames()).toEqual([]);
  library.close();
});

it('loses at most the save under way when the program is killed', async () => {
  const program = testProgram('persistence/test-programs/save-until-killed.ts')(test.file);
  let output = '';
  program.stdout?.on('data', (text) => {
    output += text;
    // The output is gathered first, since a number may arrive split over two pieces.
    if (output.includes('\n1000\n')) program.kill('SIGKILL');
  });
  // Unlike `exit`, `close` waits until the output has been read to its end.
  await once(program, 'close');

  const told = Number(output.trim().split('\n').at(-1));
  expect(told).toBeGreaterThanOrEqual(1000);
  test.reopen();
  expect(test.db.pragma('integrity_check', { simple: true })).toBe('ok');
  const { title, keywords } = test.library.readAsset('/photos/harbour.jpg')?.metadata ?? {};
  // The kill may fall between a commit and its announcement: after 1003 was told, the title may be
  // 1003 or 1004, but not 1002.
  expect([told, told + 1]).toContain(Number(title));
  // Title and keywords belong to one save: with title 1004, the keywords run from `1004-0` to
  // `1004-29`, or the save was torn.
  expect(keywords).toEqual(Array.from({ length: 30 }, (_, index) => `${title}-${index}`));
});
