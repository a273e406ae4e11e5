import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { pageAddress } from './address.ts';
import type { BrowserPage } from './browser/browser-page.ts';
import { createListeners } from './listeners.ts';
import type { ShellSettings } from './page/shell-settings.ts';
import { createMainWire, type MainWire } from './page-wire.ts';
import { placeWindow } from './place-window.ts';
import type { DesktopWindow, MessageSender, NavigationRules, WindowEvents, WindowOptions } from './types.ts';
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

export interface AppWindowDependencies {
  appRoot: string;
  /** Opens an empty window of the browser, stopped before its page runs. */
  openPage(): Promise<BrowserPage>;
  receive(sender: MessageSender, message: PageMessage, answer: (text: string) => void): void;
  onNotice(window: AppWindow, notice: WindowNotice): void;
  /** Called with each address before it loads. */
  onNavigate(url: string): void;
}

/** Random, so that no page knows the names by heart. */
const secret = Math.random().toString(36).slice(2);
const binding = `ferlaneTell${secret}`;
const receiver = `ferlaneTake${secret}`;

export function createAppWindow(id: number, options: WindowOptions, dependencies: AppWindowDependencies): AppWindow {
  const { appRoot, openPage, receive, onNotice, onNavigate } = dependencies;
  const events = createListeners<WindowEvents & { focus: () => void }>();
  const state = { isVisible: options.show !== false, isMinimized: false, isFullScreen: options.fullScreen ?? false };
  let rules: NavigationRules | null = null;
  let address = '';
  let opening: Promise<BrowserPage> | null = null;
  let page: BrowserPage | null = null;
  let wire: MainWire | null = null;
  let script = '';
  let isDestroyed = false;

  const isProgramPage = () => page !== null && isSameFile(page.url(), address);
  /** The address as the program wrote it, with the query that the page has now. */
  const url = () => {
    const now = page?.url() ?? '';
    return isProgramPage() ? address.replace(/[?#].*$/, '') + (/[?#].*$/.exec(now)?.[0] ?? '') : now;
  };
  const end = () => {
    if (isDestroyed) return;
    isDestroyed = true;
    events.fire('closed');
  };
  const take = (message: PageMessage, answer: (text: string) => void) => {
    if (isDestroyed) return;
    if (message.kind === 'window') takeNotice(message.event);
    else if (options.preload) receive({ window, isMainFrame: true, url: url() }, message, answer);
  };
  const takeNotice = (notice: WindowNotice) => {
    if (notice.type === 'hidden' || notice.type === 'shown') state.isMinimized = notice.type === 'hidden';
    else if (notice.type === 'fullscreen') state.isFullScreen = notice.on;
    else if (notice.type === 'started' && state.isVisible) tellShell({ kind: 'veil', on: false });
    else if (notice.type === 'focus') events.fire('focus');
    else if (notice.type === 'open') rules?.onOpenRequest(notice.url);
    else if (notice.type === 'resized' && !state.isFullScreen) keepSize(notice);
    onNotice(window, notice);
  };
  const keepSize = ({ width, height }: { width: number; height: number }) => {
    const isFixed = options.resizable === false;
    const { minWidth = 0, minHeight = 0 } = isFixed ? { minWidth: options.width, minHeight: options.height } : options;
    const wanted = {
      width: isFixed ? minWidth : Math.max(width, minWidth),
      height: isFixed ? minHeight : Math.max(height, minHeight),
    };
    if (wanted.width !== width || wanted.height !== height) withPage((opened) => opened.setBounds(wanted));
  };

  /** The first page gets its window; everything is sent at once, so that the page never waits. */
  const open = async () => {
    const opened = await openPage();
    page = opened;
    opened.on('closed', end);
    opened.on('loaded', () => {
      if (isProgramPage()) events.fire('loaded');
    });
    if (isDestroyed) opened.destroy();
    const { session, targetId } = opened;
    wire = createMainWire({ session, frameId: targetId, binding, receiver, isProgramPage, receive: take });
    guardNavigation(opened, (to) => to === address || isSameFile(to, address) || (rules?.mayNavigate(to) ?? false));
    session.tell('Emulation.setDefaultBackgroundColorOverride', { color: readColor(options.backgroundColor) });
    placeWindow(opened, options).catch(() => {});
    return opened;
  };
  const installScript = async ({ session }: BrowserPage, file: string) => {
    const previous = script;
    const source = pageScript(appRoot, options, file, !state.isVisible);
    if (previous) session.tell('Page.removeScriptToEvaluateOnNewDocument', { identifier: previous });
    const { identifier } = await session.send('Page.addScriptToEvaluateOnNewDocument', { source });
    script = identifier;
  };
  const withPage: AppWindow['withPage'] = (work) => {
    if (isDestroyed) return;
    opening?.then((opened) => (opened.isClosed() ? null : work(opened))).catch(() => {});
  };
  const tellShell = (message: ShellMessage) => wire?.send(message);

  const window: AppWindow = {
    id,
    isFerlaneWorker: options.isFerlaneWorker ?? false,
    withPage,
    page: () => opening,
    tellShell,
    onFocus: (listener) => events.on('focus', listener),
    loadPage: async (file, query) => {
      address = pageAddress(file, query);
      onNavigate(address);
      const isFirst = opening === null;
      opening ??= open();
      const opened = await opening;
      if (isDestroyed) return;
      installScript(opened, file).catch(() => {});
      if (isFirst) opened.session.tell('Runtime.runIfWaitingForDebugger');
      await opened.navigate(address);
    },
    url,
    send: (name, ...args) => {
      if (!isDestroyed && options.preload) tellShell({ kind: 'notice', name, args: packArguments(args) });
    },
    on: events.on,
    setNavigationRules: (next) => {
      rules = next;
    },
    show: () => {
      state.isVisible = true;
      tellShell({ kind: 'veil', on: false });
      window.focus();
    },
    hide: () => {
      state.isVisible = false;
      window.minimize();
    },
    focus: () =>
      withPage(async (opened) => {
        if ((await opened.bounds()).state === 'minimized') await opened.setState('normal');
        opened.activate();
      }),
    minimize: () => {
      state.isMinimized = true;
      withPage((opened) => opened.setState('minimized'));
    },
    restore: () => {
      state.isMinimized = false;
      withPage((opened) => opened.setState('normal'));
    },
    isMinimized: () => state.isMinimized,
    isVisible: () => state.isVisible && !isDestroyed,
    isFullScreen: () => state.isFullScreen,
    setFullScreen: (on) => {
      state.isFullScreen = on;
      withPage((opened) => opened.setState(on ? 'fullscreen' : 'normal'));
    },
    setTitle: (title) => withPage((opened) => opened.evaluate(`document.title = ${JSON.stringify(title)}`)),
    bounds: async () => {
      const { state: _, ...bounds } = (await (await opening)?.bounds()) ?? { x: 0, y: 0, ...options, state: 'normal' };
      return { x: bounds.x ?? 0, y: bounds.y ?? 0, width: bounds.width, height: bounds.height };
    },
    close: () => {
      if (page) page.close();
      else window.destroy();
    },
    destroy: () => {
      page?.destroy();
      end();
    },
    isDestroyed: () => isDestroyed,
    evaluate: async <T>(expression: string) => {
      const opened = await opening;
      if (!opened || isDestroyed) throw new Error('The window has no page.');
      return opened.evaluate<T>(expression);
    },
  };
  options.parent?.on('closed', () => window.destroy());
  return window;
}

/** Stops the main frame on its way to an address where it may not go; it then stays where it is. */
function guardNavigation({ session, targetId }: BrowserPage, mayGo: (url: string) => boolean): void {
  session.on('Fetch.requestPaused', ({ requestId, frameId, request }) => {
    if (frameId !== targetId || mayGo(request.url)) session.tell('Fetch.continueRequest', { requestId });
    else session.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
  });
  session.tell('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] });
}

/** The shell's script, and within its reach the program's own one, which builds the page's bridge object. */
function pageScript(appRoot: string, options: WindowOptions, file: string, isVeiled: boolean): string {
  const settings: ShellSettings = {
    path: decodeURIComponent(pathToFileURL(file).pathname),
    binding,
    receiver,
    title: options.title,
    icon: options.icon ? pathToFileURL(options.icon).href : '',
    isVeiled,
    isMac: process.platform === 'darwin',
  };
  const shell = readFileSync(join(appRoot, 'src/desktop/page/shell.page.js'), 'utf8');
  const preload = options.preload ? readFileSync(options.preload, 'utf8') : '';
  return `((desktopShell) => {
${shell}
if (desktopShell.link) ((desktopLink) => {
${preload}
})(desktopShell.link);
})(${JSON.stringify(settings)});`;
}

function isSameFile(url: string, other: string): boolean {
  try {
    return fileURLToPath(url) === fileURLToPath(other);
  } catch {
    return false;
  }
}

function readColor(hex = '#ffffff') {
  const value = Number.parseInt(hex.slice(1), 16);
  return { r: value >> 16, g: (value >> 8) & 255, b: value & 255, a: 1 };
}
