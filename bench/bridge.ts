import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { ProtocolSession } from '../src/desktop/browser/protocol.ts';
import { createDesktop } from '../src/desktop/index.ts';
import type { Desktop, DesktopWindow } from '../src/desktop/types.ts';
import { startDisplay } from '../tools/display.ts';
import { type BareWindow, openBareWindow } from './bare-window.ts';
import { compared, median, type PrintRow } from './figures.ts';

const STARTS = 5;
const ROUNDS = 7;
const CALLS = 1000;
const RECORDS = 20_000;
const SLICE = 256 * 1024;
const appRoot = resolve('dist');

interface ShellWindow {
  desktop: Desktop;
  window: DesktopWindow;
  close(): Promise<void>;
}

/** What the desktop shell costs, beside a bare window of the same browser driven by the same protocol. */
export async function run(print: PrintRow): Promise<void> {
  const display = await startDisplay();
  const folder = mkdtempSync(join(tmpdir(), 'ferlane-bench-'));
  Object.assign(process.env, display.environment);
  const page = join(folder, 'page.html');
  writeFileSync(page, '<!doctype html><title>Bench</title><body>Ready');
  const openShell = () => openShellWindow(mkdtempSync(join(folder, 'shell-')), page);
  const openBare = () => openBareWindow(mkdtempSync(join(folder, 'bare-')), pathToFileURL(page).href);
  try {
    const starts = await inTurn(
      STARTS,
      () => timeToOpen(openShell),
      () => timeToOpen(openBare),
    );
    print(comparedPairs('First window usable', starts, '2'));

    const [shell, bare] = [await openShell(), await openBare()];
    const records = Array.from({ length: RECORDS }, (_, index) => record(index));
    shell.desktop.messages.handle('getLastOpenedFolder', () => null);
    shell.desktop.messages.handle('getFavorites', () => records);
    await answerBare(bare.session, records);
    const ask = (name: string, times: number) => `(${timeInPage})(() => ferlane.${name}(), ${times})`;
    const askBare = (name: string, times: number) => `(${timeInPage})(() => bare('${name}'), ${times})`;
    const compare = (name: string, times: number) =>
      inTurn(
        ROUNDS,
        () => shell.window.evaluate<Timing>(ask(name, times)),
        () => evaluate(bare, askBare(name, times)),
      );
    print(comparedPairs(`One of ${CALLS} calls in a row`, await compare('getLastOpenedFolder', CALLS), '1.3'));
    const answers = await compare('getFavorites', 1);
    print(comparedPairs(`One answer of ${RECORDS} assets`, answers, '1.3'));
    const pause = Math.max(...answers.map(([{ pause }]) => pause));
    print({ figure: 'Longest time without a new picture meanwhile', value: `${pause.toFixed(0)} ms`, goal: '150 ms' });
    await Promise.all([shell.close(), bare.close()]);
  } finally {
    await display.stop();
    rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
  }
}

interface Timing {
  time: number;
  pause: number;
}

async function openShellWindow(profile: string, page: string): Promise<ShellWindow> {
  let exit: () => void = () => {};
  const ended = new Promise<void>((resolve) => {
    exit = resolve;
  });
  const desktop = createDesktop({ appRoot, version: '1.0.0', packaged: true, exit });
  desktop.app.setFolder('sessionData', profile);
  await desktop.app.whenReady();
  const preload = join(appRoot, 'src/renderer/preload-workspace.js');
  const window = desktop.windows.create({ width: 900, height: 700, title: 'Bench', preload });
  await window.loadPage(page);
  const close = () => {
    desktop.app.quit();
    return ended;
  };
  return { desktop, window, close };
}

async function timeToOpen(open: () => Promise<{ close(): Promise<void> }>): Promise<Timing> {
  const start = performance.now();
  const { close } = await open();
  const time = performance.now() - start;
  await close();
  return { time, pause: 0 };
}

/** Answers the same questions over the bare protocol: one text there, and slices back without waiting. */
async function answerBare(session: ProtocolSession, records: unknown[]): Promise<void> {
  const tell = (text: string, isLast: boolean) =>
    session.tell('Runtime.evaluate', { expression: `take(${JSON.stringify(text)}, ${isLast})` });
  session.on('Runtime.bindingCalled', ({ payload }) => {
    const text = JSON.stringify(payload === 'getFavorites' ? records : null);
    for (let from = 0; from < text.length; from += SLICE) {
      tell(text.slice(from, from + SLICE), from + SLICE >= text.length);
    }
  });
  await session.send('Runtime.enable');
  await session.send('Runtime.addBinding', { name: 'tell' });
  await session.send('Runtime.evaluate', { expression: `(${bareEndInPage})()` });
}

async function evaluate({ session }: BareWindow, expression: string): Promise<Timing> {
  const { result } = await session.send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true });
  return result.value;
}

const bareEndInPage = `() => {
  let [parts, answer] = [[], null];
  globalThis.take = (text, isLast) => {
    parts.push(text);
    if (!isLast) return;
    answer(JSON.parse(parts.join('')));
    parts = [];
  };
  globalThis.bare = (name) => new Promise((resolve) => { answer = resolve; tell(name); });
}`;

/** The time of one call, and the longest during which the page drew nothing. */
const timeInPage = `async (call, times) => {
  let [pause, last, isRunning] = [0, performance.now(), true];
  const draw = () => {
    const now = performance.now();
    pause = Math.max(pause, now - last);
    last = now;
    if (isRunning) requestAnimationFrame(draw);
  };
  requestAnimationFrame(draw);
  const start = performance.now();
  for (let index = 0; index < times; index++) await call();
  const time = (performance.now() - start) / times;
  await new Promise((resolve) => setTimeout(resolve, 50));
  isRunning = false;
  return { time, pause };
}`;

/** Measures both by turns, so that both meet the same machine. */
async function inTurn(rounds: number, shell: () => Promise<Timing>, bare: () => Promise<Timing>) {
  const pairs: [Timing, Timing][] = [];
  for (let round = 0; round < rounds; round++) pairs.push([await shell(), await bare()]);
  return pairs;
}

function comparedPairs(figure: string, pairs: [Timing, Timing][], goal: string) {
  const medianOf = (side: 0 | 1) => median(pairs.map((pair) => pair[side].time));
  return compared(figure, medianOf(0), medianOf(1), goal);
}

/** An asset as the workspace page gets it, with its metadata, 1.4 KB. */
function record(index: number): Record<string, unknown> {
  return {
    id: String(index),
    path: `/home/ann/Pictures/Harbours/Boats at dawn ${index}.jpg`,
    name: `Boats at dawn ${index}.jpg`,
    size: 12_345_678 + index,
    metadata: {
      title: 'Fishing boats leave the harbour at dawn',
      description: 'Boats, “Porto”, early morning',
      keywords: Array.from({ length: 50 }, (_, keyword) => `keyword ${(index * 7 + keyword) % 997}`),
    },
    technical: { width: 6000, height: 4000, camera: 'Camera', colorSpace: 'sRGB' },
    delivery: Object.fromEntries(['Shutterstock', 'Adobe Stock', 'Pond5'].map((name) => [name, 'To upload'])),
  };
}
