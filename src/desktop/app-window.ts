/*
 * Presents a browser page as a window that can be used before the page exists. Content loading
 * opens the page, which is then placed and listened to; commands wait for both steps and run in
 * the background, while flags kept here answer questions about the window at once. Messages from
 * the page come back the same way: notices about the window update those flags, others go to the
 * program if the window has a preload. Whichever way a window ends, it reports its closing once.
 */
import type { BrowserPage } from './browser/browser-page.ts';
import { createListeners } from './listeners.ts';
import { placeWindow } from './place-window.ts';
import type { DesktopWindow, MessageSender, NavigationRules, WindowEvents, WindowOptions } from './types.ts';
import { createWindowContent } from './window-content.ts';
import { type PageMessage, packArguments, type ShellMessage, type WindowNotice } from './wire.ts';

/** A window of the program as the shell itself sees it. */
export interface AppWindow extends DesktopWindow {
  /** Does something with the page once it stands; a window that closes first is no error. */
  withPage(work: (page: BrowserPage) => unknown): void;
  /** Null before the first page was asked for. */
  page(): Promise<BrowserPage> | null;
  /** For the shell's own script in the page. */
  tellShell(message: ShellMessage): void;
  onFocus(listener: () => void): () => void;
}

interface AppWindowDependencies {
  appRoot: string;
  /** Opens an empty window of the browser, stopped before its page runs. */
  openPage(): Promise<BrowserPage>;
  receive(sender: MessageSender, message: PageMessage, answer: (texts: Iterable<string>) => void): void;
  /**
   * Called after the window has taken the notice into its own state.
   */
  onNotice(window: AppWindow, notice: WindowNotice): void;
}

export function createAppWindow(id: number, options: WindowOptions, dependencies: AppWindowDependencies): AppWindow {
  const { appRoot, openPage, receive, onNotice } = dependencies;
  const events = createListeners<WindowEvents & { focus: () => void }>();
  // What the program last asked for or the page last reported, so that the getters need not ask
  // the browser. A window counts as visible unless show is explicitly false.
  const state = { isVisible: options.show !== false, isMinimized: false, isFullScreen: options.fullScreen ?? false };
  let rules: NavigationRules | null = null;
  let page: BrowserPage | null = null;
  let placing: Promise<unknown> = Promise.resolve();
  let beforeMinimizing: 'normal' | 'fullscreen' = 'normal';
  let isDestroyed = false;

  // Reached from the page's closed event as well as from destroy, so the flag keeps listeners from
  // hearing of it twice. It is set before firing, so that they already find the window destroyed.
  const end = () => {
    if (isDestroyed) return;
    isDestroyed = true;
    events.fire('closed');
  };
  // The window may have been destroyed while the browser was still opening its page. Such a late
  // page is destroyed at once, or it would stay open without an owner.
  const onOpened = (opened: BrowserPage) => {
    page = opened;
    if (isDestroyed) return opened.destroy();
    opened.on('closed', end);
    opened.on('loaded', () => {
      if (content.isProgramPage()) events.fire('loaded');
    });
    // A failed placement is swallowed, because commands wait for this promise and would otherwise
    // never run.
    placing = placeWindow(opened, options).catch(() => {});
  };
  const content = createWindowContent({
    appRoot,
    options,
    openPage,
    onOpened,
    // Until rules are set, navigation is refused.
    mayNavigate: (url) => rules?.mayNavigate(url) ?? false,
    isVeiled: () => !state.isVisible,
    receive: (message, answer) => {
      if (isDestroyed) return;
      if (message.kind === 'window') takeNotice(message.event);
      else if (options.preload) receive({ window, isMainFrame: true, url: content.url() }, message, answer);
    },
  });
  // Updates the state first and passes the notice on last. A page that starts in a visible window
  // is told to drop its veil; in a hidden one the veil stays until show.
  const takeNotice = (notice: WindowNotice) => {
    if (notice.type === 'hidden' || notice.type === 'shown') state.isMinimized = notice.type === 'hidden';
    else if (notice.type === 'fullscreen') state.isFullScreen = notice.on;
    else if (notice.type === 'focus') events.fire('focus');
    else if (notice.type === 'open') rules?.onOpenRequest(notice.url);
    else if (notice.type === 'started' && state.isVisible) content.tell({ kind: 'veil', on: false });
    else if (notice.type === 'resized' && !state.isFullScreen) keepSize(notice);
    onNotice(window, notice);
  };
  // Corrects a size that the options do not allow. With a minWidth of 800, a window dragged to 700
  // by 600 goes back to 800 by 600. An allowed size is left alone, or each correction would cause
  // another.
  const keepSize = ({ width, height }: { width: number; height: number }) => {
    const wanted = allowedSize(options, width, height);
    if (wanted.width !== width || wanted.height !== height) withPage((opened) => opened.setBounds(wanted));
  };
  // The page has to be awaited before placing is read: opening the page replaces that promise, and
  // an earlier look would find the one that is already resolved.
  const placedPage = async () => {
    const opened = await content.page();
    await placing;
    return opened;
  };
  // Fire and forget: errors are dropped, and so is the work if no page was asked for or the window
  // has closed during the wait.
  const withPage: AppWindow['withPage'] = (work) => {
    placedPage()
      .then((opened) => (opened && !isDestroyed ? work(opened) : null))
      .catch(() => {});
  };
  // A minimized window first gets back the state it had, full screen included, and is then brought
  // to the front.
  const bringUp = async (opened: BrowserPage) => {
    if ((await opened.bounds()).state === 'minimized') await opened.setState(beforeMinimizing);
    opened.activate();
  };

  const window: AppWindow = {
    id,
    isFerlaneWorker: options.isFerlaneWorker ?? false,
    withPage,
    page: content.page,
    tellShell: content.tell,
    onFocus: (listener) => events.on('focus', listener),
    loadPage: async (file, query) => {
      if (!isDestroyed) await content.load(file, query);
    },
    url: content.url,
    send: (name, ...args) => {
      if (!isDestroyed && options.preload) content.tell({ kind: 'notice', name, args: packArguments(args) });
    },
    on: events.on,
    setNavigationRules: (next) => {
      rules = next;
    },
    show: () => {
      state.isVisible = true;
      content.tell({ kind: 'veil', on: false });
      withPage(bringUp);
    },
    // Hiding is minimizing plus a flag, so isVisible can tell a hidden window from one that the
    // user minimized.
    hide: () => {
      state.isVisible = false;
      window.minimize();
    },
    focus: () => withPage(bringUp),
    minimize: () => {
      // A repeated call must not overwrite the remembered state, which belongs to the time before
      // the first one.
      if (!state.isMinimized) beforeMinimizing = state.isFullScreen ? 'fullscreen' : 'normal';
      state.isMinimized = true;
      withPage((opened) => opened.setState('minimized'));
    },
    restore: () => {
      state.isMinimized = false;
      withPage(bringUp);
    },
    isMinimized: () => state.isMinimized,
    isVisible: () => state.isVisible && !isDestroyed,
    isFullScreen: () => state.isFullScreen,
    setFullScreen: (on) => {
      state.isFullScreen = on;
      withPage((opened) => opened.setState(on ? 'fullscreen' : 'normal'));
    },
    // JSON.stringify makes the title a quoted literal, so quotes and line breaks in it stay text
    // and do not end the script.
    setTitle: (title) => withPage((opened) => opened.evaluate(`document.title = ${JSON.stringify(title)}`)),
    bounds: async () => {
      const opened = await placedPage();
      // Without a page the wanted size from the options is given, with 0 for a missing position.
      const { x = 0, y = 0, width, height } = opened ? await opened.bounds() : options;
      return { x, y, width, height };
    },
    // An opened page is asked to close, and the window ends when the browser reports it. Without a
    // page no such event would come.
    close: () => {
      if (page) page.close();
      else end();
    },
    // Does not wait for the browser: the window counts as closed on return, and the later event
    // from the page changes nothing.
    destroy: () => {
      page?.destroy();
      end();
    },
    isDestroyed: () => isDestroyed,
    evaluate: async <T>(script: string) => {
      // Does not wait for placement, and unlike withPage it reports a missing page or a failing
      // script to the caller.
      const opened = await content.page();
      if (!opened || isDestroyed) throw new Error('The window has no page.');
      return opened.evaluate<T>(script);
    },
  };
  options.parent?.on('closed', () => window.destroy());
  return window;
}

function allowedSize(
  { resizable = true, minWidth = 0, minHeight = 0, ...fixed }: WindowOptions,
  width: number,
  height: number,
) {
  // A window of fixed size gets the size of its options, whatever was measured.
  if (!resizable) return { width: fixed.width, height: fixed.height };
  return { width: Math.max(width, minWidth), height: Math.max(height, minHeight) };
}
