import type { Page } from 'playwright-core';

const SETTLE_MS = 700;

/**
 * The longest time for which the page stood still during the work and what it started: between an input and
 * the next picture on screen, or without drawing at all.
 */
export async function longestStandstill(page: Page, work: () => Promise<unknown>): Promise<number> {
  await page.evaluate(watch);
  await work();
  await page.waitForTimeout(SETTLE_MS);
  return page.evaluate(() => (Reflect.get(window, 'benchStandstill') as () => number)());
}

/** The longest frame during the work, drawing included; browsers only tell of those above 50 ms, else it is 0. */
export async function longestFrame(page: Page, work: () => Promise<unknown>): Promise<number> {
  await watchFrames(page);
  await work();
  await page.waitForTimeout(SETTLE_MS);
  return longestWatchedFrame(page);
}

/** The page goes on watching while no test tool is connected. */
export const watchFrames = (page: Page): Promise<void> =>
  page.evaluate(() => {
    const entries: PerformanceEntryList = [];
    new PerformanceObserver((list) => entries.push(...list.getEntries())).observe({ type: 'long-animation-frame' });
    Reflect.set(window, 'benchFrames', entries);
  });

/** Of the frames that began before `end`, a time of the page's own clock. */
export const longestWatchedFrame = (page: Page, end = Number.MAX_VALUE): Promise<number> =>
  page.evaluate((last) => {
    const frames = Reflect.get(window, 'benchFrames') as PerformanceEntryList;
    return Math.max(0, ...frames.filter(({ startTime }) => startTime < last).map(({ duration }) => duration));
  }, end);

/** Runs in the page. */
function watch(): void {
  const FRAME_MS = 1000 / 60;
  let longest = 0;
  let last = performance.now();
  let frame = requestAnimationFrame(note);
  function note(now: number): void {
    longest = Math.max(longest, now - last - FRAME_MS);
    last = now;
    frame = requestAnimationFrame(note);
  }
  const inputs = new PerformanceObserver((list) => {
    for (const { duration, name } of list.getEntries()) {
      if (/^(key|click|input|(pointer|mouse)(down|up))/.test(name)) longest = Math.max(longest, duration);
    }
  });
  inputs.observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit);
  Reflect.set(window, 'benchStandstill', () => {
    cancelAnimationFrame(frame);
    inputs.disconnect();
    return longest;
  });
}
