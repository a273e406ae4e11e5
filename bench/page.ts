/*
 * Measures how the program feels to its user, by driving its window through a Playwright page and
 * handing each figure to `print`. A first start prepares the user and the language and is stopped
 * before the library file is filled; the second start is the measured one. Most steps share that
 * page and build on the state it is in: the folder opened in one is sorted, searched, filtered and
 * shown by the next. Scrolling comes last, because it attaches to the program anew through its
 * port and lets go of it in between.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { attach, waitForPage } from '../e2e/support/attach.ts';
import { openComputer, WORKSPACE } from '../e2e/support/signed-in.ts';
import { longestFrame, longestStandstill, longestWatchedFrame, watchFrames } from './felt-time.ts';
import type { PrintRow } from './figures.ts';
import { cachedPhotos, growLibrary, prepareUser } from './large-folder.ts';
import { pageMegabytes } from './memory.ts';
import { translatorTimes, watchTranslator } from './translator-time.ts';

/**
 * Also the number that the subtitle of the folder has to reach: `openKnownFolder` waits for a text
 * that starts with `20000 / `, written without a separator.
 */
const FILES = 20_000;
const CAMERA_PHOTOS = 36;
const SCROLLED_CARDS = 2000;
/**
 * Meant to outlast the scroll. Whatever is left of it after this pause runs with the test tool
 * connected again, since the second visit waits for the end.
 */
const SCROLLING_MS = 25_000;

/** The program as its user feels it, with a folder of 20,000 assets and one of photographs never seen before. */
export async function run(print: PrintRow): Promise<void> {
  const [camera = ''] = await cachedPhotos('camera', CAMERA_PHOTOS, [[6000, 4000]]);
  const root = await mkdtemp(join(tmpdir(), 'ferlane-bench-'));
  // Joining a file's path with `..` drops its name, so `/x/camera/a.jpg` becomes `/x/camera`, the
  // folder to open.
  const [many, unseen] = [join(root, 'many'), join(camera, '..')];
  const computer = await openComputer();
  try {
    const first = await computer.openWorkspace();
    await prepareUser(first.page, [many, unseen]);
    // In German every text that appears is translated besides.
    await chooseLanguage(first.page, 'de');
    // The library file is changed from outside, so the program that uses it is stopped first. The
    // next start then opens the grown one.
    await first.program.stop();
    await growLibrary(join(first.program.home, 'config', 'Ferlane', 'ferlane.sqlite'), many, FILES);

    const { program, page } = await computer.openWorkspace();
    // A text passes through unchanged, which lets a measurement without any long frame say `under
    // 50 ms`; a number such as 83.6 becomes `84 ms`.
    const row: Row = (figure, time, goal) =>
      print({ figure, value: typeof time === 'string' ? time : `${Math.round(time)} ms`, goal });
    row(
      'First screen of thumbnails, new folder of 24 megapixels',
      await openFolder(page, unseen, 'pictures'),
      '1500 ms',
    );
    await openKnownFolder(page, many, row);
    await useLargeFolder(page, row);
    await translate(page, row);
    if (program.browser) print({ figure: 'Memory of the page', value: `${await pageMegabytes(program.browser)} MB` });
    const longest = await longestFrameWhileScrolling(program.port);
    row(`Longest frame while scrolling through ${SCROLLED_CARDS} cards`, longest || 'under 50 ms', '50 ms');
  } finally {
    await computer.close();
    await rm(root, { recursive: true, force: true });
  }
}

type Row = (figure: string, time: number | string, goal: string) => void;

async function openKnownFolder(page: Page, folder: string, row: Row): Promise<void> {
  let cards = 0;
  // One opening yields two figures: the time to the first cards is taken inside the work whose
  // standstill is being watched, and that work goes on until the subtitle counts all files.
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
  // Counts single frames instead of the whole work, so the 150 ms between the letters are not part
  // of the figure.
  const longestLetter = await longestFrame(page, async () => {
    await page.click('#search');
    await page.keyboard.type('street_1999', { delay: 150 });
    // Eleven times, as `street_1999` has eleven characters: the search is empty again for the
    // steps that follow.
    for (let n = 0; n < 11; n++) await page.keyboard.press('Backspace', { delay: 150 });
  });
  row('Longest frame after a letter typed into the search', longestLetter || 'under 50 ms', '100 ms');
  await felt('Filtering by delivery status', '200 ms', async () => {
    await page.locator('.header-actions .secondary').last().click();
    await page.click('[data-section="status"] summary');
    await page.click('[data-section="status"] .filter-entries label:last-child');
    // The same entry once more, to take the filter back. Otherwise the steps below would work on a
    // part of the folder.
    await page.click('[data-section="status"] .filter-entries label:last-child');
    await page.keyboard.press('Escape');
  });
  await felt('Select all', '200 ms', async () => {
    await page.locator('.asset-card').first().click();
    await page.keyboard.press('Control+a');
  });
  // Stands outside `felt`, so that what this click costs is not counted as opening the showcase.
  await page.locator('.asset-card').first().click();
  await felt('Opening the showcase', '200 ms', () => page.click('.view-tools button:nth-of-type(3)'));
  await felt('The next photo in the showcase', '50 ms', async () => {
    await page.locator('.showcase-thumb').first().click();
    for (let n = 0; n < 5; n++) await page.keyboard.press('ArrowRight', { delay: 200 });
  });
}

const chooseLanguage = (page: Page, language: string): Promise<void> =>
  page.locator('#ferlane-language').evaluate((select: HTMLSelectElement, value) => {
    select.value = value;
    // Setting `value` from a script fires no event, so the page would not notice the new language
    // without this one. It bubbles, as a real one does, to reach listeners further up.
    select.dispatchEvent(new Event('change', { bubbles: true }));
  }, language);

/**
 * `watchTranslator` has to come first, as it loads the page again with the clock in place. Two
 * views with two languages make four changes, and `whole` is the longest pass among these and the
 * start. German comes last each time, so the page ends in the language it began with.
 */
async function translate(page: Page, row: Row): Promise<void> {
  await watchTranslator(page);
  for (const view of ['rows', 'list']) {
    await page
      .locator('.view-tools .switch button')
      .nth(view === 'rows' ? 0 : 1)
      .click();
    for (const language of ['es', 'de']) {
      await chooseLanguage(page, language);
      await page.waitForTimeout(500);
    }
    // Wheel events go to whatever is under the pointer, so it is moved over the cards before
    // turning.
    await page.locator('.workspace').hover();
    for (let step = 0; step < 40; step++) await page.mouse.wheel(0, 400);
  }
  const { whole, later } = await translatorTimes(page);
  row('Translating the whole page', whole, '50 ms');
  row('Translating what has changed, at most', later, '5 ms');
}

/** Milliseconds from the click to the picture on screen. */
function openFolder(page: Page, folder: string, wanted: 'cards' | 'pictures'): Promise<number> {
  // Clicks and measures within the page, so that messages between the test tool and the browser
  // add nothing to the time.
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
        // `every` is true for an empty list, hence the check that there are cards at all. A card
        // without an `img` counts as not yet shown when pictures are wanted.
        return (
          cards.length > 0 &&
          (what === 'cards' || images.every((image) => image?.dataset.loadedPixels && image.complete))
        );
      };
      const start = performance.now();
      buttons.find(({ dataset }) => dataset.folderPath === path)?.click();
      do await frame();
      while (!isShown());
      // An animation frame calls back before it is painted. What was found ready there is on
      // screen by the time of the next callback, so one more frame belongs to the time.
      await frame();
      return performance.now() - start;
    },
    [folder, wanted] as const,
  );
}

/**
 * The page scrolls by itself, with nobody connected: the browser copies every picture for a test tool, and stands
 * still while it does. When the tool comes back, the whole page gets its styles anew: that frame is none of scrolling.
 */
async function longestFrameWhileScrolling(port: number): Promise<number> {
  const visit = async <Result>(work: (page: Page) => Promise<Result>) => {
    const browser = await attach(port);
    const result = await work(await waitForPage(browser, WORKSPACE));
    await browser?.close();
    return result;
  };
  await visit(async (page) => {
    await page.locator('.view-tools .switch button').first().click();
    // Comes back while the page is still scrolling: `scrollAlone` returns nothing and leaves its
    // promise on `window`, so this visit can end and disconnect.
    await page.evaluate(scrollAlone, SCROLLED_CARDS);
    await watchFrames(page);
  });
  await pause(SCROLLING_MS);
  // `evaluate` waits for the promise found on `window`, and its value is the page's own time at
  // which the scroll ended.
  return visit(async (page) => {
    return longestWatchedFrame(page, await page.evaluate(() => Reflect.get(window, 'benchScrolling')));
  });
}

/**
 * Runs in the page: scrolls as a wheel does, until so many cards have passed, and remembers when. They stand in the
 * order of their names.
 */
function scrollAlone(cards: number): void {
  // The function is sent to the page as text, so it can use its argument and the page's globals,
  // but nothing from this module.
  const region = document.querySelector('.workspace');
  const last = () => [...document.querySelectorAll<HTMLElement>('.asset-card')].at(-1)?.dataset.assetName ?? '';
  const scroll = async () => {
    region?.scrollTo(0, 0);
    // Looks at the last card at every 60th step, or every 7200 pixels, since searching the
    // document at each frame would itself cost time. `street_1999.jpg` gives 1999, which is below
    // 2000, so another 60 steps follow; a name without digits gives 0 and goes on as well.
    for (let step = 0; step % 60 > 0 || Number(/\d+/.exec(last())) < cards; step++) {
      region?.scrollBy(0, 120);
      await new Promise(requestAnimationFrame);
    }
    return performance.now();
  };
  Reflect.set(window, 'benchScrolling', scroll());
}
