import type { BrowserPage } from './browser/browser-page.ts';
import type { Protocol, ProtocolSession } from './browser/protocol.ts';
import type { PortalWindow } from './portal-window.ts';
import type { StripWindow } from './strip-window.ts';
import type { PortalStrip } from './types.ts';

interface Strips {
  /** The browser has opened a page in the place of developer tools; it does not run yet. */
  attached(sessionId: string, targetId: string): void;
  open(page: BrowserPage, window: PortalWindow): PortalStrip;
}

interface DockedStrip {
  sessionId: string;
  session: ProtocolSession;
  receive?: (message: string) => void;
}

/** The names that `page/docked-strip.ts` knows. */
const binding = 'ferlaneStripTell';
const receiver = 'ferlaneStripTake';

/** The program's own strips inside portal windows. A site can neither see nor cover them. */
export function createStrips(
  protocol: Protocol,
  openWindow: (receive: (message: string) => void) => StripWindow,
): Strips {
  const docked = new Map<string, DockedStrip>();
  let docking = 0;

  const attached: Strips['attached'] = (sessionId, targetId) => {
    const session = protocol.session(sessionId);
    const strip: DockedStrip = { sessionId, session };
    docked.set(targetId, strip);
    session.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name !== binding) return;
      // The user has asked for developer tools in another window of this browser.
      if (!strip.receive && docking === 0) protocol.tell('Target.closeTarget', { targetId });
      strip.receive?.(payload);
    });
    session.tell('Runtime.enable');
    session.tell('Runtime.addBinding', { name: binding });
  };
  const dock = async (page: BrowserPage) => {
    docking++;
    try {
      const { targetId } = await protocol.send('Target.openDevTools', { targetId: page.targetId });
      return docked.get(targetId) ?? null;
    } finally {
      docking--;
    }
  };

  const open: Strips['open'] = (page, window) => {
    const listeners = new Set<(message: string) => void>();
    let strip: DockedStrip | null = null;
    let isDocking = false;
    let latest = '';
    let standIn: StripWindow | null = null;

    const receive = (message: string) => {
      if (message === 'ready') tell();
      else for (const listener of listeners) listener(message);
    };
    const tell = () => {
      standIn?.tell(latest);
      const expression = `globalThis.${receiver}?.(${JSON.stringify(latest)})`;
      strip?.session.tell('Runtime.evaluate', { expression });
    };
    const show = async () => {
      if (isDocking || strip || standIn || !window.isVisible()) return;
      isDocking = true;
      try {
        strip = await dock(page);
        if (strip) strip.receive = receive;
        tell();
      } catch {
        // An older browser, or one whose developer tools are forbidden.
        if (!window.isDestroyed()) standIn = openWindow(receive);
      } finally {
        isDocking = false;
      }
    };
    window.onShown(show);
    // The key for developer tools closes it.
    const stopListening = protocol.on('Target.detachedFromTarget', ({ sessionId }) => {
      if (sessionId !== strip?.sessionId) return;
      strip = null;
      void show();
    });
    window.on('closed', () => {
      stopListening();
      standIn?.close();
    });
    void show();
    return {
      tell: (text) => {
        latest = text;
        tell();
      },
      on: (listener) => {
        listeners.add(listener);
        return () => listeners.delete(listener);
      },
    };
  };
  return { attached, open };
}
