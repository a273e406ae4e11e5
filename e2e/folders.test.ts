/*
 * Tests the folder list against scripted answers instead of a real disk: odd names, removal and
 * undo, the tree under mouse and keyboard, and moving files into a folder. Each test opens its own
 * `stage` with the answers it needs, acts in the page, and compares both what is shown and which
 * calls were made. `row` and `title` read the shared `stage` when called, so they work only after
 * it has been opened.
 */
import { afterEach, expect, test } from 'vitest';
import type { AssetRecord } from '../src/shared/records/asset.ts';
import type { FolderNode, MoveResult } from '../src/shared/records/folder.ts';
import { sampleLibrary } from './support/sample-library.ts';
import { openStage, type Stage } from './support/stage.ts';

let stage: Stage;
afterEach(() => stage.close());

const folder = (name: string, children: FolderNode[] = []): FolderNode => ({ name, path: `/Photos/${name}`, children });
/**
 * Found by the exact path in the title attribute, because text alone would also match a name that
 * contains another.
 */
const row = (name: string) =>
  stage.page.locator('.folder-row', { has: stage.page.getByTitle(`/Photos/${name}`, { exact: true }) });
const title = () => stage.page.locator('#folder-title').textContent();

/**
 * These names hold quotes, markup, URL characters, an emoji and 200 wide letters. If the second
 * were inserted as HTML, its failing image would change the page title, which the first test
 * compares at its end.
 */
const oddNames = [
  `“Quotes” 'n' "more"`,
  '<img src=x onerror="document.title=1">',
  '100% #done &copy;',
  '🌄 Sunrise',
  'W'.repeat(200),
];

test('folders open under any name, and come back after they were removed', async () => {
  const added = oddNames.map((name) => folder(name));
  stage = await openStage({
    answers: {
      getAddedFolders: () => added,
      // With no folder to reopen, the calls to `loadDirectory` come from the clicks alone and can
      // be compared in order.
      getLastOpenedFolder: () => null,
      loadDirectory: (directory) => ({ directory, folders: [], assets: [] }),
    },
  });
  const { page, calls, complaints } = stage;
  for (const name of oddNames) {
    await row(name).locator('.folder-button').click();
    await page.locator('#folder-title').getByText(name, { exact: true }).waitFor();
  }
  expect(calls('loadDirectory').map(([path]) => path)).toEqual(added.map(({ path }) => path));

  const [, image = ''] = oddNames;
  await row(image).hover();
  await row(image).getByTitle('Remove from library').click();
  await page.getByText(`Removed “${image}” from the folder list`).waitFor();
  expect(await row(image).count()).toBe(0);
  await page.getByRole('button', { name: 'Undo' }).click();
  await row(image).waitFor();
  // The removed name was second among the added ones and has to return to that place, not to the
  // end of the list.
  expect(await page.locator('.folder-name').allTextContents()).toEqual(['October submission', ...oddNames]);
  expect([await page.title(), complaints]).toEqual(['Ferlane', []]);
});

test('a click on a folder with subfolders unfolds it, a double click opens it, and the keyboard does both', async () => {
  const year = folder('2024', [folder('Iceland'), folder('Portugal')]);
  // The folders below the listed ones are known once one of those is opened.
  const below = new Map([
    [year.path, year.children ?? []],
    ['/Photos/Portugal', [folder('Lisbon')]],
  ]);
  stage = await openStage({
    answers: {
      getAddedFolders: () => [year],
      getLastOpenedFolder: () => null,
      loadDirectory: (directory) => ({ directory, folders: below.get(directory) ?? [], assets: [] }),
    },
  });
  const { page, calls } = stage;
  await row('2024').locator('.folder-button').click();
  await row('Iceland').waitFor();
  expect(calls('loadDirectory')).toEqual([]);
  // Longer than any system's double click.
  await page.waitForTimeout(700);
  await row('2024').locator('.folder-name').dblclick();
  await expect.poll(title).toBe('2024');
  // A double click consists of two clicks, but must load the folder just once.
  expect(calls('loadDirectory')).toHaveLength(1);

  await row('2024').locator('.folder-button').focus();
  for (const key of ['ArrowRight', 'ArrowDown', 'ArrowDown', 'Space']) await page.keyboard.press(key);
  await expect.poll(title).toBe('Portugal');
  // Lisbon becomes known when Portugal has been loaded. Until the caret appears, ArrowRight would
  // have nothing to unfold.
  await row('Portugal').locator('.folder-caret:text("›")').waitFor();
  // Without photos to go to, the keyboard walks on through the tree.
  for (const key of ['ArrowRight', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
  await expect.poll(title).toBe('Lisbon');
});

test('files move once the user agrees, and nothing closes the question while they do', async () => {
  const { assets } = await sampleLibrary();
  const home: FolderNode = { name: 'Home', path: '/Photos/Home', children: [] };
  const moved = new Set<string>();
  let answer: (result: MoveResult) => void = () => {};
  const left = (): AssetRecord[] => assets.filter(({ path }) => !moved.has(path));
  stage = await openStage({
    answers: {
      getAddedFolders: () => [home, folder('Iceland')],
      getLastOpenedFolder: () => home.path,
      loadDirectory: (directory) => ({ directory, folders: [], assets: left() }),
      // The promise stays open until the test calls `answer`, which keeps a move under way for as
      // long as needed. Each call replaces `answer`, so the test waits for the call to be counted
      // before it replies.
      moveAssets: () => new Promise<MoveResult>((resolve) => (answer = resolve)),
    },
  });
  const { page, calls } = stage;
  const cards = page.locator('.asset-card');
  const dialog = page.getByRole('dialog');
  const confirm = page.getByRole('button', { name: 'Move assets' });
  await cards.nth(0).click();
  await cards.nth(6).click({ modifiers: ['Shift'] });
  // Cards 0 to 6 are selected, and dragging one takes all seven along. The question names five and
  // sums up the rest as `and 2 more`.
  await cards.nth(1).dragTo(row('Iceland'));
  await dialog.getByText('Move 7 assets to “Iceland”?').waitFor();
  await dialog.getByText('and 2 more').waitFor();
  expect(calls('moveAssets')).toEqual([]);

  await confirm.click();
  await expect.poll(() => calls('moveAssets').length).toBe(1);
  // The move is still unanswered here. Had a key or the click outside closed the dialog, the error
  // could not appear in it and the second attempt would have no button.
  for (const key of ['Escape', 'Escape', 'Escape']) await page.keyboard.press(key);
  await page.mouse.click(5, 5);
  answer({ ok: false, error: 'The destination already contains files with these names.' });
  await page.getByRole('alert').getByText('already contains files').waitFor();

  await confirm.click();
  await expect.poll(() => calls('moveAssets').length).toBe(2);
  const files = assets.slice(0, 7).map(({ path, name }) => ({ from: path, to: `/Photos/Iceland/${name}` }));
  // Recorded before the answer, so that a reload caused by the move already finds these files
  // gone.
  for (const { from } of files) moved.add(from);
  answer({ ok: true, moved: files });
  await page.getByText('Moved 7 assets to Iceland').waitFor();
  expect([await dialog.count(), await cards.count()]).toEqual([0, assets.length - 7]);

  await cards.nth(2).click();
  await page.keyboard.press('Control+x');
  await row('Iceland').locator('.folder-button').focus();
  await page.keyboard.press('Control+v');
  await dialog.getByText('Move 1 asset to “Iceland”?').waitFor();
  await confirm.press('Enter');
  // Seven files have left, so the gallery now starts at `assets[7]` and the card at `nth(2)` is
  // `assets[9]`.
  await expect.poll(() => calls('moveAssets').at(-1)).toEqual([[assets[9]?.path], '/Photos/Iceland']);
});
