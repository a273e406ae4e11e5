/*
 * Builds a whole desktop in memory, whose calls leave their traces in one shared `control` object
 * that also holds what the next calls will answer. Requests of a pretended page run through the
 * real page link, are joined again from their slices and go to the real message handling, and the
 * answers return the same way. Windows, also those behind portal pages, are kept in one list and
 * share one focus. Nothing reaches the real screen, clipboard or keychain.
 */
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createListeners } from './listeners.ts';
import { createMemoryWindow, type MemoryWindow } from './memory-window.fixture.ts';
import { createMessages } from './messages.ts';
import { createPageLink } from './page/page-link.ts';
import type {
  AppEvents,
  AppFolder,
  Desktop,
  DesktopApp,
  Display,
  MenuTemplate,
  MessageBoxOptions,
  MessageSender,
  PortalPage,
  PortalProfile,
} from './types.ts';
import { createJoiner } from './wire.ts';

export type { MemoryWindow } from './memory-window.fixture.ts';

interface MemoryDesktopOptions {
  appRoot?: string;
  version?: string;
  packaged?: boolean;
  locale?: string;
  folders?: Partial<Record<AppFolder, string>>;
  displays?: Display[];
}

/** Who a pretended message comes from; by default the window's main frame at its own address. */
type PretendedSender = { window: MemoryWindow } & Partial<MessageSender>;

/** What a test does to the pretended desktop, and what it sees of it. */
interface MemoryControl {
  /** The windows as the program opened them, closed ones included. */
  windows: MemoryWindow[];
  /** A page asks the main process; the answer or error crosses as it would in the real program. */
  request(sender: PretendedSender | MemoryWindow, name: string, ...args: unknown[]): Promise<unknown>;
  /** A page tells the main process something. */
  notify(sender: PretendedSender | MemoryWindow, name: string, ...args: unknown[]): void;
  /**
   * `before-quit` is left out because it needs a way to cancel; `quit` of the app fires it.
   */
  fire(name: Exclude<keyof AppEvents, 'before-quit'>): void;
  /** What the next dialogs answer, in order; without an answer a dialog is cancelled. */
  answers: {
    openFolder: string[];
    openFile: string[];
    saveFile: string[];
    messageBox: { response: number; checkboxChecked?: boolean }[];
  };
  /**
   * Each box is recorded before its answer is looked up, so unanswered ones are here too.
   */
  messageBoxes: MessageBoxOptions[];
  errorBoxes: { title: string; content: string }[];
  menu: MenuTemplate[];
  opened: { links: string[]; paths: string[] };
  clipboard: string;
  /** Set to false: a keychain that is locked or missing. */
  keychain: boolean;
  /** Set to false: another instance holds the lock. */
  firstInstance: boolean;
  hasQuit: boolean;
  /**
   * The rule as the program set it; nothing here applies it, so a test calls it itself.
   */
  permissionRule: ((permission: string, url: string) => boolean) | null;
  portalPages: MemoryPortalPage[];
}

/**
 * A portal page whose commands are recorded and whose side of the protocol is played by the test.
 * Its `window` is also in the list of all windows.
 */
interface MemoryPortalPage extends PortalPage {
  readonly window: MemoryWindow;
  readonly profile: string;
  commands: { method: string; params: Record<string, unknown> }[];
  /** Answers `send` and `evaluate`; set it to play the page. */
  respond: (request: { method: string; params: Record<string, unknown> } | { script: string }) => unknown;
  /** Fires a protocol event of the page. */
  fire(event: string, params: Record<string, unknown>): void;
  /** What the strip was told, in order. */
  stripTexts: string[];
  /** The user does something in the strip. */
  notifyStrip(message: string): void;
}

/** A desktop without windows, for unit tests: the program's calls are kept, a test plays user and pages. */
export function createMemoryDesktop(options: MemoryDesktopOptions = {}): Desktop & { control: MemoryControl } {
  // The program's side reads these fields at each call, so a test can change them midway, for
  // example lock the keychain between two encryptions.
  const control: MemoryControl = {
    windows: [],
    request: (from, name, ...args) => linkOf(from).request(name, args),
    notify: (from, name, ...args) => linkOf(from).notify(name, args),
    fire: (name) => events.fire(name),
    answers: { openFolder: [], openFile: [], saveFile: [], messageBox: [] },
    messageBoxes: [],
    errorBoxes: [],
    menu: [],
    opened: { links: [], paths: [] },
    clipboard: '',
    keychain: true,
    firstInstance: true,
    hasQuit: false,
    permissionRule: null,
    portalPages: [],
  };
  const events = createListeners<AppEvents>();
  const messages = createMessages();
  /** The page's real end of the wire, joined to the main process's without a browser between them. */
  const linkOf = (from: PretendedSender | MemoryWindow) => {
    // Each call gets a joiner and link of its own, so slices of two requests under way at once
    // cannot mix.
    const join = createJoiner();
    const wire = createPageLink((text) => {
      // The first character tells whether this slice is the last; the joiner answers null until it
      // is.
      const whole = join(text.slice(1), text.startsWith('1'));
      if (whole === null) return;
      // The sender is worked out now, so it carries the address the window has at this moment.
      messages.receive(sender(from), JSON.parse(whole), (texts) => {
        // Answers are handed over whole, each text marked as the last slice of its message.
        for (const text of texts) wire.receive(text, true);
      });
    });
    return wire.link;
  };
  const focus = { window: 0 };
  // Closed windows stay in `control.windows` for the test to look at; the program sees only the
  // others.
  const open = () => control.windows.filter((window) => !window.isDestroyed());

  const addWindow = (...[windowOptions]: Parameters<Desktop['windows']['create']>): MemoryWindow => {
    // Since closed windows stay in the list, ids are not used again: after three windows the next
    // is 4, even if the second was closed. Counting from 1 keeps 0 free for "no focus".
    const window = createMemoryWindow(control.windows.length + 1, windowOptions, focus);
    control.windows.push(window);
    // The closing window already counts as destroyed here, so an empty list means it was the last.
    // An open portal page's window, though hidden, holds the event back.
    window.on('closed', () => {
      if (open().length === 0) events.fire('window-all-closed');
    });
    return window;
  };

  return {
    control,
    app: createMemoryApp(options, control, events),
    windows: {
      create: addWindow,
      all: open,
      // Answers null when the focus holds 0, as no window has that id.
      focused: () => open().find((window) => window.id === focus.window) ?? null,
      whenKeysRest: async () => {},
    },
    messages,
    dialogs: {
      openFolder: async () => control.answers.openFolder.shift() ?? null,
      openFile: async () => control.answers.openFile.shift() ?? null,
      saveFile: async () => control.answers.saveFile.shift() ?? null,
      messageBox: async (box) => {
        control.messageBoxes.push(box);
        // Takes the prepared answers from the front. Without one, a box with `cancelId` 1 answers
        // 1, and a box without `cancelId` answers 0.
        const { response, checkboxChecked } = control.answers.messageBox.shift() ?? { response: box.cancelId ?? 0 };
        // The test's choice comes first, then the box's own initial state, then unchecked.
        return { response, checkboxChecked: checkboxChecked ?? box.checkboxChecked ?? false };
      },
      errorBox: async (title, content) => {
        control.errorBoxes.push({ title, content });
      },
    },
    menu: {
      set: (template) => {
        control.menu = template;
      },
    },
    screen: { displays: async () => options.displays ?? [oneDisplay] },
    clipboard: {
      writeText: async (text) => {
        control.clipboard = text;
      },
    },
    opener: {
      openExternal: async (url) => {
        control.opened.links.push(url);
      },
      openPath: async (path) => {
        control.opened.paths.push(path);
      },
    },
    secureStorage: createMemoryStorage(control),
    session: {
      setPermissionRule: (rule) => {
        control.permissionRule = rule;
      },
    },
    portals: {
      open: (profile) => createMemoryProfile(profile, control, addWindow),
    },
  };
}

const oneDisplay: Display = {
  id: 1,
  primary: true,
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  workArea: { x: 0, y: 0, width: 1920, height: 1040 },
};

function sender(from: PretendedSender | MemoryWindow): MessageSender {
  // Only a window has `loadPage`, which tells it from a sender that wraps one.
  const given: PretendedSender = 'loadPage' in from ? { window: from } : from;
  // What the test gives comes last and wins, so it can play an inner frame with `isMainFrame:
  // false` or a foreign address.
  return { isMainFrame: true, url: given.window.url(), ...given };
}

/**
 * The app's own facts: name, versions, folders and quitting. Folders are computed once, so a later
 * `setName` moves none of them.
 */
function createMemoryApp(
  options: MemoryDesktopOptions,
  control: MemoryControl,
  events: ReturnType<typeof createListeners<AppEvents>>,
): DesktopApp {
  let name = 'Ferlane';
  const root = options.folders?.appData ?? join(tmpdir(), 'ferlane-memory');
  const userData = join(root, name);
  // Given folders override the defaults one by one. With only `appData` given, `userData` and
  // `sessionData` lie in its `Ferlane` subfolder; with only `userData` given, `sessionData` still
  // keeps its default.
  const folders = { appData: root, userData, sessionData: userData, temp: tmpdir(), exe: root, ...options.folders };
  return {
    name: () => name,
    setName: (newName) => {
      name = newName;
    },
    version: () => options.version ?? '1.0.0',
    shellVersion: () => '1',
    isPackaged: () => options.packaged ?? false,
    appRoot: () => options.appRoot ?? join(root, 'program'),
    folder: (which) => folders[which],
    setFolder: (which, path) => {
      folders[which] = path;
    },
    locale: () => options.locale ?? 'en-US',
    // Read at each call, so a test must clear `firstInstance` before the program asks.
    requestSingleInstanceLock: () => control.firstInstance,
    whenReady: async () => {},
    on: events.on,
    focus: () => {},
    setDockIcon: () => {},
    quit: () => {
      let cancelled = false;
      // Listeners run synchronously inside `fire`, so a cancellation counts only if it is made
      // before they return.
      events.fire('before-quit', { cancel: () => (cancelled = true) });
      // Once true it stays true, even if a later quit is cancelled.
      control.hasQuit ||= !cancelled;
    },
  };
}

function createMemoryStorage(control: MemoryControl): Desktop['secureStorage'] {
  // XOR with the same byte undoes itself, so one function serves both ways: 0x73 becomes 0x29, and
  // 0x29 becomes 0x73 again.
  const flip = (data: Buffer) => Buffer.from(data.map((byte) => byte ^ 0x5a));
  const needKeychain = () => {
    if (!control.keychain) throw new Error('The keychain is locked.');
  };
  return {
    isAvailable: async () => control.keychain,
    backend: async () => 'memory',
    encrypt: async (text) => {
      needKeychain();
      // The prefix lets `decrypt` recognise its own data; the XOR makes the stored bytes differ
      // from the plain text, so a test can notice text that was kept unencrypted.
      return flip(Buffer.from(`sealed:${text}`));
    },
    decrypt: async (data) => {
      needKeychain();
      const text = flip(data).toString();
      if (!text.startsWith('sealed:')) throw new Error('These data were not encrypted with this key.');
      return text.slice('sealed:'.length);
    },
  };
}

/**
 * A profile is only a name here: its pages are looked up in the shared list, so opening the same
 * name twice gives access to the same pages.
 */
function createMemoryProfile(
  profile: string,
  control: MemoryControl,
  addWindow: (options: Parameters<Desktop['windows']['create']>[0]) => MemoryWindow,
): PortalProfile {
  const pages = () => control.portalPages.filter((page) => page.profile === profile);
  return {
    createPage: async ({ isFerlaneWorker = true, ...size }) => {
      // Opened hidden, so a portal page does not take the focus from the program's window.
      const window = addWindow({ ...size, title: '', show: false, isFerlaneWorker });
      const page = createMemoryPage(profile, window);
      control.portalPages.push(page);
      return page;
    },
    clearCookies: async () => {},
    clearStorage: async () => {},
    close: async () => {
      // Destroys the windows but leaves the pages in `control.portalPages`, where their commands
      // can still be read.
      for (const page of pages()) page.window.destroy();
    },
  };
}

/**
 * Joins the two sides of one page: what the program registers with `on` is called by the test's
 * `fire`, and what it sends goes to `respond`.
 */
function createMemoryPage(profile: string, window: MemoryWindow): MemoryPortalPage {
  const listeners = new Map<string, Set<(params: Record<string, unknown>) => void>>();
  const stripListeners = new Set<(message: string) => void>();
  const page: MemoryPortalPage = {
    profile,
    window,
    commands: [],
    respond: () => undefined,
    fire: (event, params) => {
      for (const listener of listeners.get(event) ?? []) listener(params);
    },
    stripTexts: [],
    notifyStrip: (message) => {
      for (const listener of stripListeners) listener(message);
    },
    navigate: async (url) => window.setUrl(url),
    evaluate: async <T>(script: string) => page.respond({ script }) as T,
    send: async (method, params = {}) => {
      // Recorded before `respond` runs, so a command whose answer throws is kept as well.
      page.commands.push({ method, params });
      return page.respond({ method, params });
    },
    on: (event, listener) => {
      // A set holds the same function once, so adding it twice calls it once and either remover
      // takes it away.
      const all = listeners.get(event) ?? new Set();
      listeners.set(event, all.add(listener));
      return () => all.delete(listener);
    },
    // Strips opened from one page share their texts and listeners.
    openStrip: () => ({
      tell: (text) => void page.stripTexts.push(text),
      on: (listener) => {
        stripListeners.add(listener);
        return () => stripListeners.delete(listener);
      },
    }),
  };
  return page;
}
