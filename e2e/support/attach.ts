import { createServer } from 'node:net';
import { type Browser, chromium, type Page } from 'playwright-core';

const waitMs = 60_000;

/** Attaches a test tool to the program's windows, as soon as their port is open. */
export async function attach(port: number): Promise<Browser | null> {
  const isOpen = await fetch(`http://127.0.0.1:${port}/json/version`).catch(() => null);
  const browser = isOpen && (await chromium.connectOverCDP(`http://127.0.0.1:${port}`));
  // On a busy computer a single step may take long.
  for (const context of browser?.contexts() ?? []) context.setDefaultTimeout(waitMs);
  return browser;
}

/** Waits for the window whose title or address contains the text. */
export const waitForPage = (browser: Browser | null, text: string): Promise<Page> =>
  until(`the window "${text}"`, () => findPage(browser, text));

async function findPage(browser: Browser | null, text: string): Promise<Page | undefined> {
  for (const page of browser?.contexts().flatMap((context) => context.pages()) ?? []) {
    const title = await page.title().catch(() => '');
    if (title.includes(text) || page.url().includes(text)) return page;
  }
  return undefined;
}

/** Asks until there is an answer. */
export async function until<T>(what: string, ask: () => Promise<T | null | undefined | false | 0>): Promise<T> {
  const end = Date.now() + waitMs;
  while (Date.now() < end) {
    const answer = await ask();
    if (answer) return answer;
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  throw new Error(`Waited in vain for ${what}.`);
}

export function endProcess(pid: number, signal: NodeJS.Signals = 'SIGTERM'): void {
  try {
    if (pid > 0) process.kill(pid, signal);
  } catch {
    // It has ended by itself.
  }
}

export function freePort(): Promise<number> {
  return new Promise((resolve) => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      const address = server.address();
      server.close(() => resolve(typeof address === 'object' && address ? address.port : 0));
    });
  });
}
