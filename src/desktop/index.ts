import { join } from 'node:path';
import { createApp } from './app.ts';
import { type AppWindows, createAppWindows } from './app-windows.ts';
import { findBrowser } from './browser/find-browser.ts';
import { startBrowser } from './browser/start-browser.ts';
import { createClipboard } from './clipboard.ts';
import { createAppMenu } from './menu.ts';
import { createMessageBoxes } from './message-box.ts';
import { createMessages } from './messages.ts';
import { createOpener } from './opener.ts';
import { createPickers } from './pickers.ts';
import { readDisplays } from './place-window.ts';
import { createPortals } from './portals.ts';
import { createSecureStorage } from './secure-storage.ts';
import { createSession } from './session.ts';
import { createStripWindows } from './strip-window.ts';
import type { Desktop, Display } from './types.ts';

interface DesktopOptions {
  /** The program folder: pages, icons and data files. */
  appRoot: string;
  version: string;
  packaged: boolean;
  name?: string;
  exit?: (code: number) => void;
}

/** The desktop shell on real windows: those of the user's Chromium, Chrome or Edge. */
export function createDesktop(options: DesktopOptions): Desktop {
  const { appRoot, version, packaged, name = 'Ferlane', exit = process.exit } = options;
  const messages = createMessages();
  const shellMessages = createMessages();
  const app = createApp(
    { appRoot, name, version, packaged, exit },
    {
      startBrowser: () =>
        startBrowser({
          program: findBrowser(),
          profile: join(app.folder('sessionData'), 'windows'),
          flags: [...windowFlags(name), ...(packaged ? [] : debugFlags())],
        }),
      closeBrowsers: async () => {
        await Promise.all([portals.closeAll(), app.browserIfStarted()?.then((browser) => browser.close())]);
      },
      onBrowserLost: () => appWindows.closeAll(),
    },
  );
  const session = createSession(app.browser);
  const menu = createAppMenu(
    {
      quit: app.quit,
      about: (window) => {
        const detail = `Version ${version}`;
        void dialogs.messageBox({ message: app.name(), detail, buttons: ['OK'] }, window).catch(() => {});
      },
    },
    () => appWindows.tellMenus(),
  );
  const appWindows = createAppWindows({
    appRoot,
    browser: app.browser,
    messages,
    shellMessages,
    menu: () => menu,
    onNavigate: session.apply,
    onAllClosed: () => app.fire('window-all-closed'),
  });
  const { createShellWindow: createWindow, find: findWindow } = appWindows;
  const portals = createPortals({
    folder: () => join(app.folder('sessionData'), 'portals'),
    add: appWindows.add,
    openStripWindow: createStripWindows({ appRoot, createWindow, messages: shellMessages }),
  });
  const dialogs = {
    ...createPickers(),
    ...createMessageBoxes({
      appRoot,
      appName: app.name,
      createWindow,
      findWindow,
      focused: appWindows.windows.focused,
      messages: shellMessages,
    }),
  };
  return {
    app,
    windows: appWindows.windows,
    messages,
    dialogs,
    menu: { set: menu.set },
    screen: { displays: () => readDisplaysOf(appWindows) },
    clipboard: createClipboard(appWindows),
    opener: createOpener(),
    secureStorage: createSecureStorage(app.name),
    session,
    portals,
  };
}

/** The browser tells them through a page. */
async function readDisplaysOf({ anyPage }: Pick<AppWindows, 'anyPage'>): Promise<Display[]> {
  const page = await anyPage()?.page();
  if (!page) throw new Error('The displays are known once a window is open.');
  return readDisplays(page.session);
}

/**
 * The pages keep no passwords or cookies: their profile needs no keychain, and asks nobody to unlock one. All of them
 * lie on this disk: no address has to be found, and the browser asks nobody about its own.
 */
const windowFlags = (name: string) => [
  `--class=${name}`,
  '--password-store=basic',
  '--use-mock-keychain',
  '--autoplay-policy=no-user-gesture-required',
  '--host-resolver-rules=MAP * ~NOTFOUND',
  // Portals' browsers need it: it brings the lists of revoked certificates.
  '--disable-component-update',
];

/** Lets a test tool attach to the windows of an unpackaged run, and lead them to a strange page on this computer. */
function debugFlags(): string[] {
  const port = process.env.FERLANE_DEBUG_PORT;
  if (!port) return [];
  // The last flag of a name counts.
  return [`--remote-debugging-port=${port}`, '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1'];
}
