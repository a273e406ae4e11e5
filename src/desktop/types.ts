import type { MessageBoxOptions } from './message-box-options.ts';

export type { MessageBoxOptions };

/**
 * The desktop shell as the program sees it. The program receives one `Desktop` and knows nothing of
 * what stands behind it: real windows (`createDesktop`) or an in-memory double (`createMemoryDesktop`).
 */
export interface Desktop {
  app: DesktopApp;
  windows: DesktopWindows;
  messages: DesktopMessages;
  dialogs: DesktopDialogs;
  menu: { set(template: MenuTemplate[]): void };
  screen: { displays(): Promise<Display[]> };
  clipboard: { writeText(text: string): Promise<void> };
  opener: DesktopOpener;
  secureStorage: DesktopSecureStorage;
  /** The pages' own browser profile. */
  session: DesktopSession;
  portals: DesktopPortals;
}

export type AppFolder = 'appData' | 'userData' | 'sessionData' | 'temp' | 'exe';

export interface AppEvents {
  /** The dock icon was clicked (macOS). */
  activate: () => void;
  /** The program was started again; that launch has already ended. */
  'second-instance': () => void;
  /** Between the login and the workspace window there may be none for a moment: that does not count. */
  'window-all-closed': () => void;
  /** The windows' browser has crashed or was killed, after it had worked for a while; the program ends. */
  'browser-lost': () => void;
  /** `cancel` keeps the program running; call `quit` again when ready. */
  'before-quit': (event: { cancel(): void }) => void;
}

export interface DesktopApp {
  name(): string;
  setName(name: string): void;
  version(): string;
  /** Version of the browser engine behind the windows; empty before it runs. */
  shellVersion(): string;
  isPackaged(): boolean;
  /** The program folder: pages, icons and data files lie in it at fixed places. */
  appRoot(): string;
  folder(name: AppFolder): string;
  setFolder(name: 'userData' | 'sessionData', path: string): void;
  /** The operating system's locale, for example "de-DE". */
  locale(): string;
  /** False: another instance runs for this profile; it has been told. */
  requestSingleInstanceLock(): boolean;
  /** Starts the browser on first call; nothing before it opens a window. */
  whenReady(): Promise<void>;
  on<Name extends keyof AppEvents>(name: Name, listener: AppEvents[Name]): () => void;
  /** Brings the program in front of others (macOS). */
  focus(): void;
  setDockIcon(file: string): void;
  quit(): void;
}

export interface WindowOptions {
  width: number;
  height: number;
  minWidth?: number;
  minHeight?: number;
  x?: number;
  y?: number;
  title: string;
  icon?: string;
  backgroundColor?: string;
  resizable?: boolean;
  fullScreen?: boolean;
  /** False: hidden until `show`. */
  show?: boolean;
  /** A script of ours that builds the page's bridge object; without it the page has none. */
  preload?: string;
  parent?: DesktopWindow;
  /** A hidden window for work at an agency's web portal: never one of the program's own windows. */
  isFerlaneWorker?: boolean;
}

export interface WindowEvents {
  closed: () => void;
  /** The page has loaded, after each navigation. */
  loaded: () => void;
}

export interface NavigationRules {
  /** Whether the window may go to this address by itself. */
  mayNavigate(url: string): boolean;
  /** Called for every window the page wants to open; it is never opened. */
  onOpenRequest(url: string): void;
  /** Portal pages only: whether a pop-up may open after all, in the same profile. */
  mayOpen?(url: string): boolean;
}

export interface DesktopWindow {
  readonly id: number;
  readonly isFerlaneWorker: boolean;
  /** Page file in the program folder (absolute path) with an optional query. */
  loadPage(file: string, query?: Record<string, string>): Promise<void>;
  /** The address now shown, with its query; empty before the first page. */
  url(): string;
  /** Tells the page something; a closed window ignores it. */
  send(name: string, ...args: unknown[]): void;
  on<Name extends keyof WindowEvents>(name: Name, listener: WindowEvents[Name]): () => void;
  setNavigationRules(rules: NavigationRules): void;
  show(): void;
  hide(): void;
  focus(): void;
  minimize(): void;
  restore(): void;
  isMinimized(): boolean;
  isVisible(): boolean;
  isFullScreen(): boolean;
  setFullScreen(on: boolean): void;
  setTitle(title: string): void;
  bounds(): Promise<Rectangle>;
  /** Asks the page first (unsaved work); `destroy` does not. */
  close(): void;
  destroy(): void;
  isDestroyed(): boolean;
  /** Runs a script in the page and answers its value. */
  evaluate<T = unknown>(script: string): Promise<T>;
}

export interface DesktopWindows {
  create(options: WindowOptions): DesktopWindow;
  /** Every open window, the workers among them. */
  all(): DesktopWindow[];
  focused(): DesktopWindow | null;
  /** Resolves when no window has had a key for some seconds: whatever comes up by itself would take the next ones. */
  whenKeysRest(): Promise<void>;
}

/** Who sent a message; told by the browser, never by the message itself. */
export interface MessageSender {
  window: DesktopWindow;
  /** False for a frame inside the page, and for a frame that no longer exists. */
  isMainFrame: boolean;
  /** The frame's address with its query. */
  url: string;
}

export interface DesktopMessages {
  /** One handler a name; a second one is refused with an error. An error thrown reaches the page with its message and own fields. */
  handle(name: string, handler: (sender: MessageSender, ...args: unknown[]) => unknown): void;
  on(name: string, listener: (sender: MessageSender, ...args: unknown[]) => void): void;
}

export interface FileFilter {
  name: string;
  extensions: string[];
}

export interface DesktopDialogs {
  openFolder(options?: { title?: string; defaultPath?: string }): Promise<string | null>;
  openFile(options?: { title?: string; defaultPath?: string; filters?: FileFilter[] }): Promise<string | null>;
  saveFile(options?: { title?: string; defaultPath?: string; filters?: FileFilter[] }): Promise<string | null>;
  messageBox(
    options: MessageBoxOptions,
    parent?: DesktopWindow | null,
  ): Promise<{ response: number; checkboxChecked: boolean }>;
  /** Works before any other window exists; also prints to standard error. */
  errorBox(title: string, content: string): Promise<void>;
}

export type MenuRole =
  | 'about'
  | 'quit'
  | 'close'
  | 'undo'
  | 'redo'
  | 'cut'
  | 'copy'
  | 'paste'
  | 'reload'
  | 'toggleDevTools'
  | 'togglefullscreen';

export type MenuEntry =
  { type: 'separator' } | { type?: 'item'; label: string; role?: MenuRole; accelerator?: string; click?: () => void };

export interface MenuTemplate {
  label: string;
  entries: MenuEntry[];
}

export interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface Display {
  id: number;
  primary: boolean;
  bounds: Rectangle;
  /** Without task bars and docks. */
  workArea: Rectangle;
}

export interface DesktopOpener {
  /** Opens a web address in the user's own browser; anything but http, https and mailto is refused. */
  openExternal(url: string): Promise<void>;
  /** Opens a file with the program the system has for it. */
  openPath(path: string): Promise<void>;
}

/** Encryption bound to the user's keychain. Locked or missing counts as unavailable; there is no fallback. */
export interface DesktopSecureStorage {
  isAvailable(): Promise<boolean>;
  /** Linux: the name of the store behind it, for example "secret-service"; "basic_text" would be no protection. */
  backend(): Promise<string>;
  encrypt(text: string): Promise<Buffer>;
  decrypt(data: Buffer): Promise<string>;
}

export interface DesktopSession {
  /** Answers whether a page may have a permission ("clipboard-write", "notifications" …). */
  setPermissionRule(rule: (permission: string, url: string) => boolean): void;
}

/** Browser profiles for agencies' web portals, each kept apart and kept over restarts. */
export interface DesktopPortals {
  /** Its browser starts with its first page, and ends soon after the last one. */
  open(profile: string, options?: PortalOptions): PortalProfile;
}

export interface PortalOptions {
  /** The folder of the page for `openStrip`, there named `devtools_app.html`. Only the first call of a profile counts. */
  stripFolder?: string;
}

export interface PortalProfile {
  /**
   * Opened hidden and empty, so that its rules are set before a site runs; `show` brings it to the user with its
   * sign-in intact.
   */
  createPage(options: { width: number; height: number; isFerlaneWorker?: boolean }): Promise<PortalPage>;
  clearCookies(): Promise<void>;
  /** Cookies, every other storage, and the cache. */
  clearStorage(): Promise<void>;
  close(): Promise<void>;
}

export interface PortalPage {
  /** The same page as one of the program's windows. */
  readonly window: DesktopWindow;
  /** Resolves once the page has loaded; a page that wants to keep the user does not keep the program. */
  navigate(url: string): Promise<void>;
  evaluate<T = unknown>(script: string): Promise<T>;
  /** A command of the browser's protocol, for uploads, key presses and mouse presses. */
  send(method: string, params?: Record<string, unknown>): Promise<unknown>;
  on(event: string, listener: (params: Record<string, unknown>) => void): () => void;
  /** From now on the profile's strip stands above the site whenever the window is shown. */
  openStrip(): PortalStrip;
}

/** A page of the program inside a portal's window. */
export interface PortalStrip {
  /** The latest text is told again whenever the strip is opened anew. */
  tell(text: string): void;
  on(listener: (message: string) => void): () => void;
}
