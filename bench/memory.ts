import { readFile } from 'node:fs/promises';
import { setTimeout as pause } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import type { Browser } from 'playwright-core';

/** The browser frees what it held for a test tool within this time. */
const FREEING_MS = 20_000;
/** Without an argument: given the signal's name, `gc` collects the young objects only. */
const COLLECT_ON_SIGNAL = `
  import { setFlagsFromString } from 'node:v8';
  import { runInNewContext } from 'node:vm';
  setFlagsFromString('--expose-gc');
  const collect = runInNewContext('gc');
  process.on('SIGUSR2', () => collect());`;

/** Frees at once what this process no longer needs: done later, it would be counted with what is measured. */
export function collectGarbage(): void {
  setFlagsFromString('--expose-gc');
  runInNewContext('gc')();
}

/** The environment of a program whose own memory is to be measured. */
export const measurable = {
  NODE_OPTIONS: `--import data:text/javascript,${encodeURIComponent(COLLECT_ON_SIGNAL)}`,
};

/** Megabytes that the main process holds for itself, without garbage. */
export async function programMegabytes(pid: number): Promise<number> {
  process.kill(pid, 'SIGUSR2');
  await pause(1000);
  return privateMegabytes(pid);
}

/**
 * Megabytes that the largest of the windows' processes holds for itself, without garbage. Ends the browser's
 * connection, which remembers every picture that was ever loaded.
 */
export async function pageMegabytes(browser: Browser): Promise<number> {
  const session = await browser.newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  const pages = browser.contexts().flatMap((context) => context.pages());
  for (const page of pages) {
    const own = await page.context().newCDPSession(page);
    await own.send('HeapProfiler.collectGarbage');
  }
  await browser.close();
  await pause(FREEING_MS);
  const sizes = processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => privateMegabytes(id));
  return Math.max(...(await Promise.all(sizes)));
}

async function privateMegabytes(pid: number): Promise<number> {
  const status = await readFile(`/proc/${pid}/status`, 'utf8');
  return Math.round(Number(/^RssAnon:\s+(\d+)/m.exec(status)?.[1]) / 1024);
}
