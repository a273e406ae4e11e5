import { pageAddress } from './address.ts';
import type { BrowserPage } from './browser/browser-page.ts';
import { createListeners } from './listeners.ts';
import type { DesktopWindow, NavigationRules, WindowEvents } from './types.ts';

export interface PortalWindow extends DesktopWindow {
  /** Judges a pop-up; a refused one is reported to the program. */
  mayOpen(url: string): boolean;
}

const watchMs = 1000;
/** So that a portal's windows are never taken for windows of the program's own pages. */
let lastId = 1_000_000;

/** The window of a remote page: minimised while hidden, where the page works on at full speed. */
export function createPortalWindow(page: BrowserPage): PortalWindow {
  const events = createListeners<WindowEvents>();
  let rules: NavigationRules | null = null;
  let state: Awaited<ReturnType<BrowserPage['bounds']>>['state'] = 'minimized';
  let isDestroyed = false;

  const end = () => {
    if (isDestroyed) return;
    isDestroyed = true;
    clearInterval(watch);
    events.fire('closed');
  };
  // The user can open the window from the task bar, and no event tells.
  const watch = setInterval(() => {
    page.bounds().then(
      (bounds) => {
        state = bounds.state;
      },
      () => {},
    );
  }, watchMs).unref();
  const change = (next: typeof state) => {
    state = next;
    page.setState(next).catch(() => {});
  };
  page.on('closed', end);
  page.on('loaded', () => events.fire('loaded'));
  page.session.tell('Emulation.setFocusEmulationEnabled', { enabled: true });
  page.session.on('Page.javascriptDialogOpening', () => {
    if (window.isVisible()) return;
    // Nobody sees the question, and it has brought the window up.
    page.session.tell('Page.handleJavaScriptDialog', { accept: true });
    change('minimized');
  });

  const window: PortalWindow = {
    id: ++lastId,
    get isFerlaneWorker() {
      return !window.isVisible();
    },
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
    close: page.close,
    destroy: () => {
      page.destroy();
      end();
    },
    isDestroyed: () => isDestroyed,
    evaluate: page.evaluate,
  };
  return window;
}
