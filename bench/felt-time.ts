import type { Page } from 'playwright-core';

const SETTLE_MS = 700;

/**
 * The longest time for which the page stood still during the work and what it started: between an input and
 * the next picture on screen, or without running anything else.
 */
export async function longestStandstill(page: Page, work: () => Promise<unknown>): Promise<number> {
  await page.evaluate(watch);
  await work();
  await page.waitForTimeout(SETTLE_MS);
  return page.evaluate(() => (Reflect.get(window, 'benchStandstill') as () => number)());
}

/** The longest frame during the work, drawing included; browsers only tell of those above 50 ms, else it is 0. */
export async function longestFrame(page: Page, work: () => Promise<unknown>): Promise<number> {
  await page.evaluate(() => {
    const durations = [0];
    const frames = new PerformanceObserver((list) => {
      durations.push(...list.getEntries().map(({ duration }) => duration));
    });
    frames.observe({ type: 'long-animation-frame' });
    Reflect.set(window, 'benchFrames', durations);
  });
  await work();
  await page.waitForTimeout(SETTLE_MS);
  return page.evaluate(() => Math.max(...(Reflect.get(window, 'benchFrames') as number[])));
}

/** Runs in the page. */
function watch(): void {
  let longest = 0;
  let last = performance.now();
  // Browsers wait four milliseconds between timers.
  const timer = setInterval(() => {
    const now = performance.now();
    longest = Math.max(longest, now - last - 4);
    last = now;
  }, 0);
  const inputs = new PerformanceObserver((list) => {
    for (const { duration, name } of list.getEntries()) {
      if (/^(key|click|input|(pointer|mouse)(down|up))/.test(name)) longest = Math.max(longest, duration);
    }
  });
  inputs.observe({ type: 'event', durationThreshold: 16 } as PerformanceObserverInit);
  Reflect.set(window, 'benchStandstill', () => {
    clearInterval(timer);
    inputs.disconnect();
    return longest;
  });
}
