import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { pageAddress } from './address.ts';
import type { BrowserPage } from './browser/browser-page.ts';
import { createMainWire, type MainWire } from './main-wire.ts';
import type { ShellSettings } from './page/shell-settings.ts';
import type { WindowOptions } from './types.ts';
import type { PageMessage, ShellMessage } from './wire.ts';

interface WindowContentOptions {
  appRoot: string;
  options: Pick<WindowOptions, 'title' | 'icon' | 'preload' | 'backgroundColor'>;
  /** Opens an empty window of the browser, stopped before its page runs. */
  openPage(): Promise<BrowserPage>;
  onOpened(page: BrowserPage): void;
  receive(message: PageMessage, answer: (texts: Iterable<string>) => void): void;
  /** Whether the page may go to an address other than its own. */
  mayNavigate(url: string): boolean;
  /** Whether the page loads unseen. */
  isVeiled(): boolean;
}

/** One page of the program in its window: its address, the scripts it gets, and the wire to it. */
interface WindowContent {
  load(file: string, query?: Record<string, string>): Promise<void>;
  /** Null before the first page was asked for. */
  page(): Promise<BrowserPage> | null;
  url(): string;
  /** Whether the window shows the page that the program loaded, and not another one. */
  isProgramPage(): boolean;
  tell(message: ShellMessage): void;
}

/** Random, so that no page knows the names by heart. */
const secret = Math.random().toString(36).slice(2);
const binding = `ferlaneTell${secret}`;
const receiver = `ferlaneTake${secret}`;

export function createWindowContent(contentOptions: WindowContentOptions): WindowContent {
  const { appRoot, options, openPage, onOpened, receive, mayNavigate, isVeiled } = contentOptions;
  let address = '';
  let opening: Promise<BrowserPage> | null = null;
  let page: BrowserPage | null = null;
  let wire: MainWire | null = null;
  let script = '';

  const isProgramPage = () => page !== null && isSameFile(page.url(), address);
  /** Everything is sent at once, without waiting for answers, so that the page never waits. */
  const open = async () => {
    page = await openPage();
    const { session, targetId } = page;
    wire = createMainWire({ session, frameId: targetId, binding, receiver, isProgramPage, receive });
    guardNavigation(page, (url) => isSameFile(url, address) || mayNavigate(url));
    session.tell('Emulation.setDefaultBackgroundColorOverride', { color: readColor(options.backgroundColor) });
    onOpened(page);
    return page;
  };
  const installScript = async ({ session }: BrowserPage, file: string) => {
    if (script) session.tell('Page.removeScriptToEvaluateOnNewDocument', { identifier: script });
    const source = pageScript(appRoot, contentOptions.options, file, isVeiled());
    const { identifier } = await session.send('Page.addScriptToEvaluateOnNewDocument', { source });
    script = identifier;
  };

  return {
    page: () => opening,
    isProgramPage,
    tell: (message) => wire?.send(message),
    load: async (file, query) => {
      address = pageAddress(file, query);
      opening ??= open();
      const opened = await opening;
      if (opened.isClosed()) return;
      installScript(opened, file).catch(() => {});
      await opened.start();
      await opened.navigate(address);
    },
    url: () => {
      const now = page?.url() ?? '';
      // The program's own spelling of the path, with the query that the page has now.
      return isProgramPage() ? address.replace(/[?#].*$/, '') + (/[?#].*$/.exec(now)?.[0] ?? '') : now;
    },
  };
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
function pageScript(
  appRoot: string,
  { title, icon, preload }: WindowContentOptions['options'],
  file: string,
  isVeiled: boolean,
): string {
  const settings: ShellSettings = {
    path: decodeURIComponent(pathToFileURL(file).pathname),
    binding,
    receiver,
    title,
    icon: icon ? pathToFileURL(icon).href : '',
    isVeiled,
    isMac: process.platform === 'darwin',
  };
  return `((desktopShell) => {
${readFileSync(join(appRoot, 'src/desktop/page/shell.page.js'), 'utf8')}
if (desktopShell.link) ((desktopLink) => {
${preload ? readFileSync(preload, 'utf8') : ''}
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
