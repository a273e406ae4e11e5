import type { Protocol as Cdp } from 'devtools-protocol/types/protocol.js';
import { createListeners } from '../listeners.ts';
import type { Rectangle } from '../types.ts';
import type { Protocol, ProtocolSession } from './protocol.ts';

interface PageEvents {
  /** The page has another address; a frame inside it does not count. */
  navigated: () => void;
  loaded: () => void;
  closed: () => void;
}

type WindowState = 'normal' | 'minimized' | 'fullscreen';

/** One page of the browser with the window that holds it. */
export interface BrowserPage {
  readonly targetId: string;
  readonly session: ProtocolSession;
  on<Name extends keyof PageEvents>(name: Name, listener: PageEvents[Name]): () => void;
  url(): string;
  isClosed(): boolean;
  /** Lets a new page run. One that navigates before it runs may stop for good. */
  start(): Promise<void>;
  /** Resolves once the page has loaded, or was closed meanwhile; a page that cannot be loaded is an error. */
  navigate(url: string): Promise<void>;
  evaluate<T = unknown>(script: string): Promise<T>;
  /** Where the window stands, and whether it is minimised or fills the screen. */
  bounds(): Promise<Rectangle & { state: WindowState }>;
  setBounds(bounds: Partial<Rectangle>): Promise<void>;
  /** The size of the page itself, without the window's frame. */
  setContentSize(width: number, height: number): Promise<void>;
  setState(state: WindowState): Promise<void>;
  /** In front of other windows, with the focus. */
  activate(): void;
  openDeveloperTools(): void;
  /** Asks the page first, which may want to keep the window. */
  close(): void;
  destroy(): void;
}

const CRASH_PAUSE_MS = 10_000;

export function createBrowserPage(protocol: Protocol, targetId: string, sessionId: string): BrowserPage {
  const session = protocol.session(sessionId);
  const events = createListeners<PageEvents>();
  const window = protocol.send('Browser.getWindowForTarget', { targetId });
  window.catch(() => {});
  let url = '';
  /** The page's documents in order, by their loaders, and the last of them that has loaded. */
  const documents: string[] = [];
  let lastLoaded = -1;
  let lastCrash = 0;
  let isClosed = false;

  const end = () => {
    if (isClosed) return;
    isClosed = true;
    stopListening();
    events.fire('closed');
  };
  const stopListening = protocol.on('Target.detachedFromTarget', (gone) => {
    if (gone.sessionId === sessionId) end();
  });
  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.parentId) return;
    documents.push(frame.loaderId);
    url = frame.unreachableUrl ? '' : frame.url + (frame.urlFragment ?? '');
    events.fire('navigated');
  });
  session.on('Page.navigatedWithinDocument', (change) => {
    if (change.frameId === targetId) url = change.url;
  });
  session.on('Page.loadEventFired', () => {
    lastLoaded = documents.length - 1;
    events.fire('loaded');
  });
  session.on('Inspector.targetCrashed', () => {
    // A page that fails again at once shows the browser's own message, with its button.
    if (Date.now() - lastCrash > CRASH_PAUSE_MS) session.tell('Page.reload');
    lastCrash = Date.now();
  });
  session.tell('Page.enable', {});
  session.tell('Inspector.enable');

  /** A document that is replaced while it loads counts as loaded with its successor. */
  const whenLoaded = (loader: string) =>
    new Promise<void>((resolve) => {
      const check = () => {
        const position = documents.indexOf(loader);
        if (!isClosed && (position < 0 || lastLoaded < position)) return;
        for (const stop of stops) stop();
        resolve();
      };
      const stops = [events.on('loaded', check), events.on('closed', check)];
      check();
    });
  const setWindow = async (bounds: Cdp.Browser.Bounds) => {
    const { windowId } = await window;
    await protocol.send('Browser.setWindowBounds', { windowId, bounds });
  };
  const read = async () => {
    const { windowId } = await window;
    const { bounds } = await protocol.send('Browser.getWindowBounds', { windowId });
    const { left = 0, top = 0, width = 0, height = 0, windowState } = bounds;
    const state: WindowState = windowState === 'minimized' || windowState === 'fullscreen' ? windowState : 'normal';
    return { x: left, y: top, width, height, state };
  };
  /** The window manager takes its time. */
  const untilNormal = async () => {
    for (let tries = 0; tries < 20 && (await read()).state !== 'normal'; tries++) {
      await new Promise((resolve) => setTimeout(resolve, 25));
    }
  };

  return {
    targetId,
    session,
    on: events.on,
    url: () => url,
    isClosed: () => isClosed,
    start: async () => {
      await session.send('Runtime.runIfWaitingForDebugger').catch(() => {});
    },
    navigate: async (address) => {
      const answer = await session.send('Page.navigate', { url: address }).catch((error) => {
        if (!isClosed) throw error;
      });
      if (answer?.errorText) throw new Error(answer.errorText);
      // Without a loader it was a jump within the page.
      if (answer?.loaderId) await whenLoaded(answer.loaderId);
    },
    evaluate: <T>(script: string) => evaluate<T>(session, script),
    bounds: read,
    setBounds: ({ x, y, width, height }) =>
      setWindow({
        ...(x !== undefined && { left: Math.round(x) }),
        ...(y !== undefined && { top: Math.round(y) }),
        ...(width !== undefined && { width: Math.round(width) }),
        ...(height !== undefined && { height: Math.round(height) }),
      }),
    setContentSize: async (width, height) => {
      const { windowId } = await window;
      await protocol.send('Browser.setContentsSize', { windowId, width, height });
    },
    setState: async (state) => {
      // Chromium changes from one special state to another only by way of the normal one.
      if (state !== 'normal' && (await read()).state !== 'normal') {
        await setWindow({ windowState: 'normal' });
        await untilNormal();
      }
      await setWindow({ windowState: state });
    },
    activate: () => protocol.tell('Target.activateTarget', { targetId }),
    openDeveloperTools: () => protocol.tell('Target.openDevTools', { targetId }),
    close: () => session.tell('Page.close'),
    destroy: () => protocol.tell('Target.closeTarget', { targetId }),
  };
}

async function evaluate<T>(session: ProtocolSession, script: string): Promise<T> {
  const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
    expression: script,
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  });
  if (!exceptionDetails) return result.value as T;
  throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
}
