import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { findBrowser } from './browser/find-browser.ts';
import { type Browser, startBrowser } from './browser/start-browser.ts';
import { createPortalPages, type PortalPages } from './portal-pages.ts';
import type { OpenStripWindow } from './strip-window.ts';
import type { DesktopPortals, DesktopWindow, PortalOptions, PortalProfile } from './types.ts';

interface PortalsDependencies {
  /** Where the profiles lie. */
  folder(): string;
  /** Tells the program's list of windows of a new one. */
  add(window: DesktopWindow): void;
  openStripWindow: OpenStripWindow;
}

export interface Portals extends DesktopPortals {
  closeAll(): Promise<void>;
}

interface Running {
  browser: Browser;
  pages: PortalPages;
}

/**
 * Sites see an ordinary browser, which this is; hidden pages keep working at full speed. No other
 * disguise: where a site asks whether a person is there, the user is asked.
 */
const portalFlags = [
  '--disable-blink-features=AutomationControlled',
  '--disable-renderer-backgrounding',
  '--disable-background-timer-throttling',
];
/** A browser without windows keeps nearly 200 MB, and starts again in half a second. */
const idleMs = 3000;

/** Each profile is a browser of its own with its own folder, so that no portal sees another's cookies. */
export function createPortals(dependencies: PortalsDependencies): Portals {
  const profiles = new Map<string, PortalProfile>();
  /** The program is ending: what still runs must not start a browser again. */
  let isClosed = false;
  return {
    open: (name, options) => {
      const profile = profiles.get(name) ?? createProfile(name, options, { ...dependencies, isClosed: () => isClosed });
      profiles.set(name, profile);
      return profile;
    },
    closeAll: async () => {
      isClosed = true;
      await Promise.allSettled([...profiles.values()].map((profile) => profile.close()));
    },
  };
}

function createProfile(
  name: string,
  options: PortalOptions = {},
  { folder, add, openStripWindow, isClosed }: PortalsDependencies & { isClosed(): boolean },
): PortalProfile {
  let running: Promise<Running> | null = null;
  let ending: Promise<unknown> = Promise.resolve();
  let uses = 0;
  let idleTimer: NodeJS.Timeout | undefined;

  const start = async () => {
    // The next browser would be handed over to the one that is ending.
    await ending;
    if (isClosed()) throw new Error('The program is ending.');
    const browser = await startBrowser({
      program: findBrowser(),
      profile: join(folder(), encodeURIComponent(name)),
      flags: [...portalFlags, ...stripFlags(options)],
      keepsSignIns: true,
    });
    const stripPage = join(options.stripFolder ?? '', 'devtools_app.html');
    const pages = await createPortalPages(browser.protocol, add, (receive) => openStripWindow(stripPage, receive));
    return { browser, pages };
  };
  const run = () => {
    if (running) return running;
    const starting = start();
    const forget = () => {
      if (running === starting) running = null;
    };
    starting.then(({ browser, pages }) => {
      void browser.ended.then(() => {
        forget();
        pages.closeAll();
      });
    }, forget);
    running = starting;
    return starting;
  };
  const end = async () => {
    clearTimeout(idleTimer);
    const last = running;
    running = null;
    if (last) ending = last.then(({ browser }) => browser.close()).catch(() => {});
    await ending;
  };
  const release = () => {
    uses--;
    clearTimeout(idleTimer);
    if (uses === 0) idleTimer = setTimeout(end, idleMs).unref();
  };
  const use = async <T>(work: (running: Running) => Promise<T>): Promise<T> => {
    uses++;
    clearTimeout(idleTimer);
    try {
      return await work(await run());
    } finally {
      release();
    }
  };

  return {
    createPage: (pageOptions) =>
      use(async ({ pages }) => {
        const page = await pages.create(pageOptions);
        uses++;
        page.window.on('closed', release);
        return page;
      }),
    clearCookies: () => use(clearCookies),
    clearStorage: () => use(clearStorage),
    close: end,
  };
}

/** The strip takes the place of the browser's developer tools, which dock into the window. */
function stripFlags({ stripFolder }: PortalOptions): string[] {
  return stripFolder ? [`--custom-devtools-frontend=${pathToFileURL(`${stripFolder}/`).href}`] : [];
}

async function clearCookies({ browser }: Running): Promise<void> {
  await browser.protocol.send('Storage.clearCookies', {});
}

async function clearStorage(running: Running): Promise<void> {
  await clearCookies(running);
  await running.pages.withSession(async (session) => {
    await session.send('Storage.clearDataForOrigin', { origin: '*', storageTypes: 'all' });
    await session.send('Network.clearBrowserCache');
  });
}
