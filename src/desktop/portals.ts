import { join } from 'node:path';
import { findBrowser } from './browser/find-browser.ts';
import { type Browser, startBrowser } from './browser/start-browser.ts';
import { createPortalPages, type PortalPages } from './portal-pages.ts';
import type { DesktopPortals, DesktopWindow, PortalProfile } from './types.ts';

interface PortalsDependencies {
  /** Where the profiles lie. */
  folder(): string;
  /** Tells the program's list of windows of a new one. */
  add(window: DesktopWindow): void;
}

export interface Portals extends DesktopPortals {
  closeAll(): Promise<void>;
}

interface OpenProfile extends PortalProfile {
  browser: Browser;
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

/** Each profile is a browser of its own with its own folder, so that no portal sees another's cookies. */
export function createPortals({ folder, add }: PortalsDependencies): Portals {
  const open = new Map<string, Promise<OpenProfile>>();

  const start = async (profile: string): Promise<OpenProfile> => {
    const browser = await startBrowser({
      program: findBrowser(),
      profile: join(folder(), encodeURIComponent(profile)),
      flags: portalFlags,
    });
    const pages = await createPortalPages(browser.protocol, add);
    void browser.ended.then(() => {
      open.delete(profile);
      pages.closeAll();
    });
    return {
      browser,
      createPage: pages.create,
      clearStorage: () => clearStorage(browser, pages),
      close: () => browser.close(),
    };
  };
  return {
    open: (profile) => {
      const known = open.get(profile);
      if (known) return known;
      const opening = start(profile);
      open.set(profile, opening);
      opening.catch(() => open.delete(profile));
      return opening;
    },
    closeAll: async () => {
      await Promise.allSettled([...open.values()].map(async (profile) => (await profile).close()));
    },
  };
}

async function clearStorage({ protocol }: Browser, pages: PortalPages): Promise<void> {
  await protocol.send('Storage.clearCookies', {});
  await pages.withSession(async (session) => {
    await session.send('Storage.clearDataForOrigin', { origin: '*', storageTypes: 'all' });
    await session.send('Network.clearBrowserCache');
  });
}
