import { readFile } from 'node:fs/promises';
import type { Program } from '../e2e/support/program.ts';

/** Megabytes that the largest of the windows' processes holds for itself. */
export async function pageMegabytes({ browser }: Pick<Program, 'browser'>): Promise<number> {
  const session = await browser?.newBrowserCDPSession();
  const { processInfo = [] } = (await session?.send('SystemInfo.getProcessInfo')) ?? {};
  await session?.detach();
  const sizes = processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => privateMegabytes(id));
  return Math.max(...(await Promise.all(sizes)));
}

/** What a process holds for itself, without files it has mapped. */
export async function privateMegabytes(pid: number): Promise<number> {
  const status = await readFile(`/proc/${pid}/status`, 'utf8');
  return Math.round(Number(/^RssAnon:\s+(\d+)/m.exec(status)?.[1]) / 1024);
}
