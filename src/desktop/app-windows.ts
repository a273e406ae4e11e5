/*
 * Keeps track of the program's windows and gets an empty browser page for each one that needs it.
 * Windows created here and windows added from elsewhere share one set, which decides when the
 * program has none left; the shell's own windows are kept apart and do not count. Notices from the
 * pages maintain the focused window, the time of the last key and the menus. The opener matches
 * each requested address with the target that the browser reports for it, and closes stray pages.
 */
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { pageAddress } from './address.ts';
import { type AppWindow, createAppWindow } from './app-window.ts';
import { type BrowserPage, createBrowserPage } from './browser/browser-page.ts';
import type { Browser } from './browser/start-browser.ts';
import type { AppMenu } from './menu.ts';
import type { Messages } from './messages.ts';
import type { DesktopWindow, DesktopWindows, WindowOptions } from './types.ts';
import type { WindowNotice } from './wire.ts';

interface AppWindowsDependencies {
  appRoot: string;
  browser(): Promise<Browser>;
  messages: Messages;
  /** The same for the shell's own windows, message boxes. */
  shellMessages: Messages;
  menu(): AppMenu;
  /** A page of the program begins at this address. */
  onNavigate(url: string): void;
  onAllClosed(): void;
}

export interface AppWindows {
  windows: DesktopWindows;
  createShellWindow(options: WindowOptions): AppWindow;
  find(window: DesktopWindow): AppWindow | undefined;
  /** A page through which the browser can be asked about screen and clipboard. */
  anyPage(): AppWindow | undefined;
  /** Windows of other browser profiles count among the program's windows. */
  add(window: DesktopWindow): void;
  tellMenus(): void;
  /** The browser has gone, and all windows with it. */
  closeAll(): void;
}

/** Whoever writes a text thinks for no longer between two words, mostly. */
const keyRestMs = 5000;
/**
 * How long a requested window may take to be reported before opening it counts as failed.
 */
const openingTimeMs = 20_000;
/** Between the login and the workspace window there may be none for a moment. */
const pauseMs = 100;

export function createAppWindows(dependencies: AppWindowsDependencies): AppWindows {
  const { appRoot, messages, shellMessages, menu, onNavigate, onAllClosed } = dependencies;
  const programWindows = new Set<DesktopWindow>();
  const shellWindows = new Set<AppWindow>();
  // Leads from the window that the program holds to the shell's view of it. Windows added from
  // elsewhere have no entry, so find gives undefined for them.
  const appWindows = new Map<DesktopWindow, AppWindow>();
  const openPage = createOpener(appRoot, dependencies.browser);
  let lastId = 0;
  let focused: DesktopWindow | null = null;
  // Before the first key the rest counts as endless, so nobody has to wait.
  let lastKey = Number.NEGATIVE_INFINITY;

  // The focus of one window may be reported before the blur of another, so a blur clears the
  // record only if it comes from the window that holds it.
  const onNotice = (window: AppWindow, notice: WindowNotice) => {
    if (notice.type === 'focus') focused = window;
    else if (notice.type === 'blur' && focused === window) focused = null;
    else if (notice.type === 'key') lastKey = performance.now();
    else if (notice.type === 'started') {
      onNavigate(window.url());
      // A page that has just started has no menu yet, so it is sent at each start and not once per
      // window.
      window.tellShell({ kind: 'menu', menu: menu().forPages() });
    } else if (notice.type === 'menu') menu().choose(window, notice.menu, notice.entry);
  };
  const add = (window: DesktopWindow) => {
    programWindows.add(window);
    window.on('closed', () => {
      programWindows.delete(window);
      appWindows.delete(window);
      if (focused === window) focused = null;
      // The count is taken when the timer fires, so a window that opens within the pause keeps the
      // program going. The timer alone does not keep the process alive.
      setTimeout(() => programWindows.size === 0 && onAllClosed(), pauseMs).unref();
    });
  };
  const create = (options: WindowOptions) => {
    const window = createAppWindow(++lastId, options, {
      appRoot,
      openPage,
      receive: messages.receive,
      onNotice,
    });
    appWindows.set(window, window);
    add(window);
    return window;
  };

  return {
    windows: {
      create,
      all: () => [...programWindows],
      focused: () => focused,
      async whenKeysRest() {
        // The time is worked out again after each pause, since new keys may have come. If the last
        // key was 2000 ms ago, it waits 3000 ms and looks again; a negative rest ends the loop.
        for (let waitMs = 0; waitMs >= 0; waitMs = lastKey + keyRestMs - performance.now()) await pause(waitMs);
      },
    },
    createShellWindow: (options) => {
      const receive = shellMessages.receive;
      // Notices are ignored, so a message box does not become the focused window or choose from
      // the menu.
      const window = createAppWindow(++lastId, options, { appRoot, openPage, receive, onNotice: () => {} });
      shellWindows.add(window);
      window.on('closed', () => shellWindows.delete(window));
      return window;
    },
    find: (window) => appWindows.get(window),
    // Prefers the focused window, then the first of the program's own, then a shell window. A
    // focused window from another profile has no entry and is passed over.
    anyPage: () => appWindows.get(focused as DesktopWindow) ?? [...appWindows.values(), ...shellWindows][0],
    add,
    tellMenus: () => {
      for (const window of appWindows.values()) window.tellShell({ kind: 'menu', menu: menu().forPages() });
    },
    closeAll: () => {
      // Works on a copy, because destroying a window removes it from these sets during the loop.
      for (const window of [...programWindows, ...shellWindows]) window.destroy();
    },
  };
}

/** Opens empty windows of the browser; each is known by a number in its address. */
function createOpener(appRoot: string, browser: () => Promise<Browser>): () => Promise<BrowserPage> {
  const blank = pageAddress(join(appRoot, 'src/desktop/page/blank.html'));
  // Maps the address of each window still awaited to the function that receives its page.
  const expected = new Map<string, (page: BrowserPage) => void>();
  let attached: Promise<Browser> | null = null;
  let count = 0;

  const attach = async () => {
    const running = await browser();
    const { protocol } = running;
    // Listening starts before attaching is switched on, so that no target is reported unheard.
    protocol.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const take = expected.get(targetInfo.url);
      if (take) return take(createBrowserPage(protocol, targetInfo.targetId, sessionId));
      // New targets are held at their start, and one that nobody waits for would hang without
      // this. Targets that are not pages just run on.
      protocol.session(sessionId).tell('Runtime.runIfWaitingForDebugger');
      // Whatever else opens a window, it is not the program. The developer tools are the user's.
      const isStray = targetInfo.type === 'page' && !targetInfo.url.startsWith('devtools:');
      if (isStray) protocol.tell('Target.closeTarget', { targetId: targetInfo.targetId });
    });
    const everyPage = { autoAttach: true, waitForDebuggerOnStart: true, flatten: true };
    await protocol.send('Target.setAutoAttach', everyPage);
    return running;
  };
  return async () => {
    // The promise is stored before anything is awaited, so windows requested at the same time
    // share one attachment.
    attached ??= attach();
    const running = await attached;
    // The number makes each address unique, ending in ?1, ?2 and so on, so that several windows
    // can open at once without being mixed up.
    const url = `${blank}?${++count}`;
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        // Once the entry is gone, a window that still arrives is treated as a stray page and
        // closed.
        expected.delete(url);
        reject(new Error('The browser did not open a window.'));
      }, openingTimeMs);
      // Has to be registered before the browser is asked, or the new window could be taken for a
      // stray one.
      expected.set(url, (page) => {
        clearTimeout(timer);
        expected.delete(url);
        resolve(page);
      });
      running.openAppWindow(url);
    });
  };
}
