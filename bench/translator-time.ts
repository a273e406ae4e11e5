import type { Page } from 'playwright-core';

interface TranslatorTimes {
  /** Milliseconds for all of the page: while it starts, or after a change of the language. */
  whole: number;
  /** The longest one for what has changed since. */
  later: number;
}

/** Loads the page again, and measures from then on how long the translator takes. */
export async function watchTranslator(page: Page): Promise<void> {
  await page.addInitScript(watch);
  await page.reload();
  await page.waitForSelector('html[data-renderer-ready=true]', { state: 'attached' });
}

export const translatorTimes = (page: Page): Promise<TranslatorTimes> =>
  page.evaluate(() => Reflect.get(window, 'benchTranslator') as TranslatorTimes);

/** Runs in the page ahead of its scripts. The translator is the one who watches the attribute `translate`. */
function watch(): void {
  const times: TranslatorTimes = { whole: 0, later: 0 };
  class TimedObserver extends MutationObserver {
    isTranslator = false;
    isInCallback = false;
    start: number | null = performance.now();

    constructor(callback: MutationCallback) {
      super((records, observer) => {
        const start = performance.now();
        this.isInCallback = true;
        callback(records, observer);
        this.isInCallback = false;
        const pass = document.documentElement.dataset.rendererReady ? 'later' : 'whole';
        if (this.isTranslator) times[pass] = Math.max(times[pass], performance.now() - start);
      });
    }

    /** It starts to watch when the first pass is done. */
    override observe(target: Node, options: MutationObserverInit): void {
      if (options.attributeFilter?.includes('translate')) {
        this.isTranslator = true;
        this.noteWhole();
      }
      super.observe(target, options);
    }

    /** Begins and ends a pass after a change of the language. */
    override takeRecords(): MutationRecord[] {
      if (!this.isInCallback) this.noteWhole();
      return super.takeRecords();
    }

    noteWhole(): void {
      this.start ??= performance.now();
      times.whole = Math.max(times.whole, performance.now() - this.start);
      queueMicrotask(() => {
        this.start = null;
      });
    }
  }
  Object.assign(window, { MutationObserver: TimedObserver, benchTranslator: times });
}
