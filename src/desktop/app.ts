import type { Browser } from './browser/start-browser.ts';
import { createFolders, systemLocale } from './folders.ts';
import { lockInstance } from './instance-lock.ts';
import { createListeners } from './listeners.ts';
import type { AppEvents, DesktopApp } from './types.ts';

interface AppOptions {
  appRoot: string;
  name: string;
  version: string;
  packaged: boolean;
  /** Ends the process, unless a test wants to go on. */
  exit(code: number): void;
}

interface AppDependencies {
  startBrowser(): Promise<Browser>;
  /** Ends everything the program has started. */
  closeBrowsers(): Promise<void>;
  /** The windows' browser has gone. */
  onBrowserLost(): void;
}

interface ShellApp extends DesktopApp {
  fire: ReturnType<typeof createListeners<AppEvents>>['fire'];
  browser(): Promise<Browser>;
  /** Null before the first window was asked for. */
  browserIfStarted(): Promise<Browser> | null;
}

/** A program that cannot finish its shutdown without a browser must not stay behind unseen. */
const lastMomentsMs = 15_000;
/** One that fails at once would fail again. */
const soundBrowserMs = 60_000;

export function createApp(options: AppOptions, dependencies: AppDependencies): ShellApp {
  const { startBrowser, closeBrowsers, onBrowserLost } = dependencies;
  const events = createListeners<AppEvents>();
  let name = options.name;
  const folders = createFolders(() => name);
  let starting: Promise<Browser> | null = null;
  let engine = '';
  let startedAt = 0;
  let lock: { release(): void } | null = null;
  let isEnding = false;
  let exitCode = 0;

  const end = async () => {
    isEnding = true;
    await closeBrowsers().catch(() => {});
    lock?.release();
    options.exit(exitCode);
  };
  const quit = () => {
    let isCancelled = false;
    events.fire('before-quit', {
      cancel: () => {
        isCancelled = true;
      },
    });
    if (!isCancelled && !isEnding) void end();
  };
  const onEnded = ({ crashed, reason }: Awaited<Browser['ended']>) => {
    if (isEnding) return;
    if (crashed) {
      exitCode = 1;
      process.stderr.write(`The browser behind Ferlane’s windows has ended (${reason}). Ferlane closes.\n`);
      if (performance.now() - startedAt > soundBrowserMs) events.fire('browser-lost');
    }
    setTimeout(() => options.exit(exitCode), lastMomentsMs).unref();
    onBrowserLost();
    quit();
  };
  const start = async () => {
    const browser = await startBrowser();
    startedAt = performance.now();
    engine = browser.version.replace(/^.*\//, '');
    void browser.ended.then(onEnded);
    return browser;
  };
  const browser = () => {
    starting ??= start().catch((error) => {
      starting = null;
      throw error;
    });
    return starting;
  };
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, quit);

  return {
    fire: events.fire,
    on: events.on,
    browser,
    browserIfStarted: () => starting,
    name: () => name,
    setName: (next) => {
      name = next;
    },
    version: () => options.version,
    shellVersion: () => engine,
    isPackaged: () => options.packaged,
    appRoot: () => options.appRoot,
    folder: folders.get,
    setFolder: folders.set,
    locale: systemLocale,
    requestSingleInstanceLock: () => {
      lock ??= lockInstance(folders.get('userData'), () => events.fire('second-instance'));
      return lock !== null;
    },
    whenReady: async () => {
      await browser();
    },
    // On macOS the dock shows the browser: showing a window brings it forward, and its icon is not ours to set.
    focus: () => {},
    setDockIcon: () => {},
    quit,
  };
}
