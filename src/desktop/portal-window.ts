import { pageAddress } from './address.ts';
import type { BrowserPage } from './browser/browser-page.ts';
import { createListeners } from './listeners.ts';
import type { DesktopWindow, NavigationRules, WindowEvents } from './types.ts';

export interface PortalWindow extends DesktopWindow {
  /** Judges a pop-up; a refused one is reported to the program. */
  mayOpen(url: string): boolean;
  /** Holds a pop-up of this page: it is shown, hidden and closed together with it. */
  keep(popup: BrowserPage): void;
  /** Does something that makes the page leave, whether it wants to or not. */
  leave<T>(work: () => Promise<T>): Promise<T>;
  onShown(listener: () => void): () => void;
}

const watchMs = 1000;
/**
 * Keeps a site from asking whether to leave its page: nobody would see it, and a browser whose page asks twice, as when
 * several uploads find the session ended, hangs.
 */
const leaveUnasked = `addEventListener('beforeunload', (event) => event.stopImmediatePropagation(), true)`;
/** So that a portal's windows are never taken for windows of the program's own pages. */
let lastId = 1_000_000;

/** The window of a remote page: minimised while hidden, where the page works on at full speed. */
export function createPortalWindow(page: BrowserPage, isFerlaneWorker: boolean): PortalWindow {
  const events = createListeners<WindowEvents & { shown: () => void }>();
  const popups = new Set<BrowserPage>();
  let rules: NavigationRules | null = null;
  let state: Awaited<ReturnType<BrowserPage['bounds']>>['state'] = 'minimized';
  let isDestroyed = false;
  let leaving = 0;

  const end = () => {
    if (isDestroyed) return;
    isDestroyed = true;
    clearInterval(watch);
    for (const popup of popups) popup.destroy();
    events.fire('closed');
  };
  // The user can open the window from the task bar, and no event tells.
  const watch = setInterval(() => {
    page.bounds().then(
      (bounds) => {
        const isNew = state === 'minimized' && bounds.state !== 'minimized';
        state = bounds.state;
        if (isNew) events.fire('shown');
      },
      () => {},
    );
  }, watchMs).unref();
  const change = (next: typeof state) => {
    state = next;
    const changes = [page, ...popups].map((one) => one.setState(next));
    Promise.all(changes)
      .then(() => state !== 'minimized' && events.fire('shown'))
      .catch(() => {});
  };
  page.on('closed', end);
  page.on('loaded', () => events.fire('loaded'));
  page.session.tell('Emulation.setFocusEmulationEnabled', { enabled: true });
  if (isFerlaneWorker) {
    // In a world of its own, which the site does not see.
    const world = { worldName: 'ferlane', runImmediately: true };
    page.session.tell('Page.addScriptToEvaluateOnNewDocument', { source: leaveUnasked, ...world });
  }
  page.session.on('Page.javascriptDialogOpening', ({ type }) => {
    const isOurs = type === 'beforeunload' && leaving > 0;
    if (window.isVisible() && !isOurs) return;
    page.session.tell('Page.handleJavaScriptDialog', { accept: true });
    // Nobody sees the question, and it has brought the window up.
    if (!window.isVisible()) change('minimized');
  });

  const window: PortalWindow = {
    id: ++lastId,
    isFerlaneWorker,
    keep: (popup) => {
      popups.add(popup);
      popup.on('closed', () => popups.delete(popup));
      if (!window.isVisible()) popup.setState('minimized').catch(() => {});
    },
    leave: async (work) => {
      leaving++;
      try {
        return await work();
      } finally {
        leaving--;
      }
    },
    onShown: (listener) => events.on('shown', listener),
    mayOpen: (url) => {
      const isAllowed = rules?.mayOpen?.(url) ?? false;
      if (!isAllowed) rules?.onOpenRequest(url);
      return isAllowed;
    },
    loadPage: (file, query) => page.navigate(pageAddress(file, query)),
    url: page.url,
    // A remote page has no bridge.
    send: () => {},
    on: events.on,
    setNavigationRules: (next) => {
      rules = next;
    },
    show: () => {
      change('normal');
      page.activate();
    },
    hide: () => change('minimized'),
    focus: () => {
      if (state === 'minimized') change('normal');
      page.activate();
    },
    minimize: () => change('minimized'),
    restore: () => change('normal'),
    isMinimized: () => state === 'minimized',
    isVisible: () => state !== 'minimized' && !isDestroyed,
    isFullScreen: () => state === 'fullscreen',
    setFullScreen: (on) => change(on ? 'fullscreen' : 'normal'),
    // The title is the site's.
    setTitle: () => {},
    bounds: async () => {
      const { x, y, width, height } = await page.bounds();
      return { x, y, width, height };
    },
    close: () => {
      leaving++;
      page.close();
    },
    destroy: () => {
      page.destroy();
      end();
    },
    isDestroyed: () => isDestroyed,
    evaluate: page.evaluate,
  };
  return window;
}
