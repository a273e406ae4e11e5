/*
 * Plays a desktop window in memory by keeping its state in a few plain fields. Methods change that
 * state at once, and loading or closing fires the matching event synchronously, before the call
 * returns. Which window has the focus is not part of that state: it lives in an object shared
 * between windows, so focusing one takes the focus from another without a message between them.
 */
import { pageAddress } from './address.ts';
import { createListeners } from './listeners.ts';
import type { DesktopWindow, NavigationRules, Rectangle, WindowEvents, WindowOptions } from './types.ts';

/** A pretended window: what the program did to it can be read, what a user or page does can be played. */
export interface MemoryWindow extends DesktopWindow {
  readonly options: WindowOptions;
  /** What the program told the page, in order. */
  readonly sent: { name: string; args: unknown[] }[];
  readonly title: string;
  readonly isFocused: boolean;
  readonly rules: NavigationRules | null;
  /** The page went to another address and has loaded. */
  setUrl(url: string): void;
  /** Answers `evaluate`. */
  respond: (script: string) => unknown;
}

/** `focus` is shared by all windows: it holds the id of the focused one, 0 for none. */
export function createMemoryWindow(id: number, options: WindowOptions, focus: { window: number }): MemoryWindow {
  const events = createListeners<WindowEvents>();
  const bounds: Rectangle = { x: options.x ?? 0, y: options.y ?? 0, width: options.width, height: options.height };
  const state = {
    url: '',
    title: options.title,
    visible: options.show !== false,
    minimized: false,
    fullScreen: options.fullScreen ?? false,
    destroyed: false,
    rules: null as NavigationRules | null,
  };
  // Gives the focus up only if this window holds it; otherwise hiding one window would take it
  // from another.
  const blur = () => {
    if (focus.window === id) focus.window = 0;
  };
  const destroy = () => {
    if (state.destroyed) return;
    // The state changes before `closed` fires, so a listener that counts open windows no longer
    // finds this one. The check above makes the event fire once, however often the window is
    // closed.
    Object.assign(state, { destroyed: true, visible: false });
    blur();
    events.fire('closed');
  };
  const setUrl = (url: string) => {
    state.url = url;
    events.fire('loaded');
  };
  const window: MemoryWindow = {
    id,
    options,
    sent: [],
    respond: () => undefined,
    isFerlaneWorker: options.isFerlaneWorker ?? false,
    get title() {
      return state.title;
    },
    get isFocused() {
      return focus.window === id;
    },
    get rules() {
      return state.rules;
    },
    setUrl,
    // `loaded` has already fired when the promise settles, so listeners must be added before this
    // call.
    loadPage: async (file, query) => setUrl(pageAddress(file, query)),
    url: () => state.url,
    send: (name, ...args) => {
      // What is sent after closing is dropped without an error.
      if (!state.destroyed) window.sent.push({ name, args });
    },
    on: events.on,
    setNavigationRules: (rules) => {
      state.rules = rules;
    },
    show: () => {
      Object.assign(state, { visible: true, minimized: false });
      focus.window = id;
    },
    hide: () => {
      state.visible = false;
      blur();
    },
    // Moves the focus only; a hidden or minimized window stays so.
    focus: () => {
      focus.window = id;
    },
    minimize: () => {
      state.minimized = true;
      blur();
    },
    // Unlike `show`, this does not take the focus back that `minimize` gave up.
    restore: () => {
      state.minimized = false;
    },
    isMinimized: () => state.minimized,
    isVisible: () => state.visible,
    isFullScreen: () => state.fullScreen,
    setFullScreen: (on) => {
      state.fullScreen = on;
    },
    setTitle: (title) => {
      state.title = title;
    },
    // A copy, so that callers cannot change the window's own rectangle.
    bounds: async () => ({ ...bounds }),
    close: destroy,
    destroy,
    isDestroyed: () => state.destroyed,
    // Looks `respond` up at each call, so a test may replace it at any time.
    evaluate: async <T>(script: string) => window.respond(script) as T,
  };
  // A window opened without `show: false` takes the focus at once, as the newest one.
  if (options.show !== false) focus.window = id;
  return window;
}
