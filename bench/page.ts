import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import type { Page } from 'playwright-core';
import { openComputer } from '../e2e/support/signed-in.ts';
import type { PrintRow } from '../tools/bench.ts';
import { longestFrame, longestStandstill } from './felt-time.ts';
import { cachedPhotos, fourAgencies, growLibrary } from './large-folder.ts';
import { pageMegabytes } from './memory.ts';

const FILES = 20_000;
const CAMERA_PHOTOS = 36;
const SCROLLED_CARDS = 2000;

/** The program as its user feels it, with a folder of 20,000 assets and one of photographs never seen before. */
export async function run(print: PrintRow): Promise<void> {
  const [camera = ''] = await cachedPhotos('camera', CAMERA_PHOTOS, [[6000, 4000]]);
  const root = await mkdtemp(join(tmpdir(), 'ferlane-bench-'));
  const [many, unseen] = [join(root, 'many'), join(camera, '..')];
  const computer = await openComputer();
  try {
    const first = await computer.openWorkspace();
    const folders = [many, unseen].map((path) => ({ path, name: basename(path) }));
    await first.page.evaluate(
      async ([added, storage]) => {
        await window.ferlane.setAddedFolders(added);
        Object.assign(localStorage, storage);
      },
      [folders, fourAgencies] as const,
    );
    await first.program.stop();
    await growLibrary(join(first.program.home, 'config', 'Ferlane', 'ferlane.sqlite'), many, FILES);

    const { program, page } = await computer.openWorkspace();
    const row: Row = (figure, time, goal) =>
      print({ figure, value: typeof time === 'string' ? time : `${Math.round(time)} ms`, goal });
    row(
      'First screen of thumbnails, new folder of 24 megapixels',
      await openFolder(page, unseen, 'pictures'),
      '1500 ms',
    );
    await openKnownFolder(page, many, row);
    await useLargeFolder(page, row);
    if (program.browser) print({ figure: 'Memory of the page', value: `${await pageMegabytes(program.browser)} MB` });
  } finally {
    await computer.close();
    await rm(root, { recursive: true, force: true });
  }
}

type Row = (figure: string, time: number | string, goal: string) => void;

async function openKnownFolder(page: Page, folder: string, row: Row): Promise<void> {
  let cards = 0;
  const blocked = await longestStandstill(page, async () => {
    cards = await openFolder(page, folder, 'cards');
    await page.waitForFunction(
      (count) => document.querySelector('#folder-subtitle')?.textContent?.startsWith(count),
      `${FILES} / `,
    );
  });
  row('First cards of a known folder of 20,000 files', cards, '300 ms');
  row('Longest standstill while its scan streams in', blocked, '100 ms');
}

async function useLargeFolder(page: Page, row: Row): Promise<void> {
  const felt = async (figure: string, goal: string, work: () => Promise<unknown>) =>
    row(figure, await longestStandstill(page, work), goal);
  await felt('Changing the order', '200 ms', async () => {
    await page.click('.header-actions .secondary');
    await page.click('.sort-popover .menu-item:nth-of-type(3)');
  });
  const blocked = async (figure: string, goal: string, work: () => Promise<unknown>) =>
    row(figure, (await longestFrame(page, work)) || 'under 50 ms', goal);
  await blocked(`Longest frame while scrolling through ${SCROLLED_CARDS} cards`, '50 ms', () =>
    scrollTo(page, SCROLLED_CARDS),
  );
  await blocked('Longest frame after a letter typed into the search', '100 ms', async () => {
    await page.click('#search');
    await page.keyboard.type('street_1999', { delay: 150 });
    for (let n = 0; n < 11; n++) await page.keyboard.press('Backspace', { delay: 150 });
  });
  await felt('Filtering by delivery status', '200 ms', async () => {
    await page.locator('.header-actions .secondary').last().click();
    await page.click('[data-section="status"] summary');
    await page.click('[data-section="status"] .filter-entries label:last-child');
    await page.click('[data-section="status"] .filter-entries label:last-child');
    await page.keyboard.press('Escape');
  });
  await felt('Select all', '200 ms', async () => {
    await page.locator('.asset-card').first().click();
    await page.keyboard.press('Control+a');
  });
  await page.locator('.asset-card').first().click();
  await felt('Opening the showcase', '200 ms', () => page.click('.view-tools button:nth-of-type(3)'));
  await felt('The next photo in the showcase', '50 ms', async () => {
    await page.locator('.showcase-thumb').first().click();
    for (let n = 0; n < 5; n++) await page.keyboard.press('ArrowRight', { delay: 200 });
  });
}

/** Milliseconds from the click to the picture on screen. */
function openFolder(page: Page, folder: string, wanted: 'cards' | 'pictures'): Promise<number> {
  return page.evaluate(
    async ([path, what]) => {
      const buttons = [...document.querySelectorAll<HTMLElement>('[data-folder-path]')];
      const frame = () => new Promise(requestAnimationFrame);
      const isOnScreen = (card: Element) => {
        const { top, bottom } = card.getBoundingClientRect();
        return bottom > 0 && top < innerHeight;
      };
      const isShown = () => {
        const cards = [...document.querySelectorAll('.asset-card')].filter(isOnScreen);
        const images = cards.map((card) => card.querySelector('img'));
        return (
          cards.length > 0 &&
          (what === 'cards' || images.every((image) => image?.dataset.loadedPixels && image.complete))
        );
      };
      const start = performance.now();
      buttons.find(({ dataset }) => dataset.folderPath === path)?.click();
      do await frame();
      while (!isShown());
      await frame();
      return performance.now() - start;
    },
    [folder, wanted] as const,
  );
}

/** Turns the wheel until the card with this number is on screen; the cards stand in the order of their names. */
async function scrollTo(page: Page, number: number): Promise<void> {
  await page.hover('#asset-grid');
  // Looking takes the page's time, so not at every notch.
  while ((await page.evaluate(numberOnScreen)) < number) {
    for (let notch = 0; notch < 30; notch++) {
      await page.mouse.wheel(0, 120);
      await page.waitForTimeout(16);
    }
  }
}

/** Runs in the page. */
function numberOnScreen(): number {
  const cards = [...document.querySelectorAll<HTMLElement>('.asset-card')];
  const card = cards.findLast((candidate) => {
    const { top, bottom } = candidate.getBoundingClientRect();
    return bottom > 0 && top < innerHeight;
  });
  return Number(/\d+/.exec(card?.dataset.assetName ?? ''));
}
