import type { Browser, Page } from 'playwright-core';
import { waitForPage } from '../e2e/support/attach.ts';
import { drag } from './drag.ts';

/** What the user has done so far; it goes on from there. */
export interface Diary {
  round: number;
  edits: number;
  /** The title last typed for each file, by its present name. */
  titles: Map<string, string>;
  /** What the pages complained of. */
  errors: string[];
}

const VIEWS = ['List view', 'Viewer with filmstrip', 'Straight-row grid view'];
/** After this time a click is tried again. */
const PATIENCE_MS = 5000;
const WORDS = ['sunset', 'harbour', 'quiet street', 'morning', 'no people', 'copy space'];

/**
 * Works in the program with mouse and keyboard, always the same way and without ever pausing: all kinds of
 * work, in one folder after the other, again and again until that time.
 */
export async function workUntil(
  time: number,
  browser: Browser,
  page: Page,
  folders: readonly string[],
  diary: Diary,
): Promise<void> {
  const { titles, errors } = diary;
  watch(page);

  const cards = page.locator('.asset-card');
  const folderRow = (path: string) => page.locator(`[data-folder-path="${path}"]`);

  /** Chooses one of the first photos, and answers its name once the inspector shows it. */
  async function choose(place: number, triesLeft = 3): Promise<string> {
    await page.locator('.workspace').evaluate((area) => area.scrollTo(0, 0));
    const name = (await cards.nth(place).getAttribute('data-asset-name')) ?? '';
    try {
      await page.locator(`[data-asset-name="${name}"]`).click({ timeout: PATIENCE_MS });
      await inspected(page, name, PATIENCE_MS);
      return name;
    } catch (error) {
      // While its folder is being read, a photo may find another place.
      if (triesLeft === 0) throw error;
      return choose(place, triesLeft - 1);
    }
  }

  async function openFolder(): Promise<void> {
    const path = folders[diary.round % folders.length] ?? '';
    await folderRow(path).click();
    await page.waitForFunction(
      (folder) => document.querySelector('#folder-title')?.textContent === folder.split('/').at(-1),
      path,
    );
    await cards.nth(3).waitFor();
  }

  async function search(): Promise<void> {
    await page.locator('#search').pressSequentially(`_${diary.round % 40}`);
    await page.waitForTimeout(100);
    await page.fill('#search', '');
    await cards.nth(3).waitFor();
  }

  async function sort(): Promise<void> {
    await page.click('.header-actions .secondary');
    await page.click(`.sort-popover .menu-item:nth-of-type(${1 + (diary.round % 4)})`);
  }

  async function changeView(): Promise<void> {
    for (const name of VIEWS) {
      await page.getByRole('button', { name }).click();
      await page.waitForTimeout(50);
    }
  }

  async function scroll(): Promise<void> {
    await page.hover('#asset-grid');
    for (let turn = 0; turn < 30; turn++) await page.mouse.wheel(0, turn < 20 ? 900 : -1800);
  }

  async function typeTitles(): Promise<void> {
    for (let place = 0; place < 6; place++) {
      await typeTitle(page, await choose(place));
      await page.fill('#description-input', `Seen on walk ${diary.round}`);
      await page.fill('#location-input', `Place ${diary.round % 50}`);
      await page.keyboard.press('Tab');
    }
  }

  async function typeTitle(window: Page, name: string): Promise<void> {
    const title = `A title typed in round ${diary.round}, number ${++diary.edits}`;
    titles.set(name, title);
    await window.fill('#title-input', title);
  }

  async function addKeywords(): Promise<void> {
    await choose(0);
    await cards.nth(5).click({ modifiers: ['Shift'] });
    await page.locator('#keyword-editor input').fill(WORDS[diary.round % WORDS.length] ?? '');
    await page.keyboard.press('Enter');
    diary.edits++;
    await choose(0);
  }

  async function useInspectorWindow(): Promise<void> {
    const name = await choose(1);
    await page.click('#detach-inspector');
    const inspector = await waitForPage(browser, 'inspector=1');
    watch(inspector);
    await inspector.locator('#asset-name').waitFor();
    await inspected(inspector, name);
    await typeTitle(inspector, name);
    await cards.nth(2).click();
    const closed = inspector.waitForEvent('close');
    // Its window may go before the click has been reported.
    await inspector.click('#return-inspector').catch(() => {});
    await closed;
    await page.locator('#title-input').waitFor();
  }

  async function rename(): Promise<void> {
    const before = await choose(2);
    const after = `renamed_${diary.round}.jpg`;
    await page.dblclick('#asset-name');
    await page.fill('.inline-filename-editor', `renamed_${diary.round}`);
    await page.keyboard.press('Enter');
    await inspected(page, after);
    const title = titles.get(before);
    titles.delete(before);
    if (title) titles.set(after, title);
  }

  async function move(): Promise<void> {
    const target = folders[(diary.round + 1) % folders.length] ?? '';
    await choose(1);
    const agree = page.getByRole('button', { name: 'Move assets' });
    // A photo that finds another place as it is taken up stays behind.
    while (!(await agree.isVisible())) await drag(page, cards.nth(1), folderRow(target));
    await agree.click();
    await page.locator('.move-confirmation').waitFor({ state: 'hidden' });
  }

  function watch(window: Page): void {
    window.on('pageerror', ({ message }) => void errors.push(message));
    window.on('console', (message) => {
      if (['error', 'warning'].includes(message.type())) errors.push(message.text());
    });
  }

  const work = [
    openFolder,
    typeTitles,
    search,
    sort,
    scroll,
    addKeywords,
    changeView,
    rename,
    move,
    useInspectorWindow,
  ];
  while (Date.now() < time || diary.round % folders.length > 0) {
    for (const step of work) await step();
    diary.round++;
  }
}

const inspected = (window: Page, name: string, timeout = 60_000) =>
  window.locator('#asset-name').getByText(name, { exact: true }).waitFor({ timeout });
