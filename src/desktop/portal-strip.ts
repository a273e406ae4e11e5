import type { BrowserPage } from './browser/browser-page.ts';
import type { Protocol, ProtocolSession } from './browser/protocol.ts';
import type { PortalWindow } from './portal-window.ts';
import type { PortalStrip } from './types.ts';

interface Strips {
  /** The browser has opened a page in the place of developer tools; it does not run yet. */
  attached(session: ProtocolSession, targetId: string): void;
  open(page: BrowserPage, window: PortalWindow): PortalStrip;
}

interface DockedStrip {
  session: ProtocolSession;
  receive?: (message: string) => void;
}

/** The names that `page/docked-strip.ts` knows. */
const binding = 'ferlaneStripTell';
const receiver = 'ferlaneStripTake';

/** The program's own strips inside portal windows. A site can neither see nor cover them. */
export function createStrips(protocol: Protocol): Strips {
  const docked = new Map<string, DockedStrip>();
  let docking = 0;

  const attached: Strips['attached'] = (session, targetId) => {
    const strip: DockedStrip = { session };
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
      return { targetId, strip: docked.get(targetId) };
    } finally {
      docking--;
    }
  };

  const open: Strips['open'] = (page, window) => {
    const listeners = new Set<(message: string) => void>();
    let session: ProtocolSession | null = null;
    let targetId = '';
    let isDocking = false;
    let latest = '';

    const tell = () => {
      const expression = `globalThis.${receiver}?.(${JSON.stringify(latest)})`;
      session?.tell('Runtime.evaluate', { expression });
    };
    const show = async () => {
      if (isDocking || session || !window.isVisible()) return;
      isDocking = true;
      try {
        const opened = await dock(page);
        if (!opened.strip) return;
        targetId = opened.targetId;
        session = opened.strip.session;
        opened.strip.receive = (message) => {
          if (message === 'ready') tell();
          else for (const listener of listeners) listener(message);
        };
        tell();
      } catch {
        // Developer tools are forbidden on this computer, or the window has gone.
      } finally {
        isDocking = false;
      }
    };
    window.onShown(show);
    // The key for developer tools closes it.
    const stopListening = protocol.on('Target.targetDestroyed', (gone) => {
      if (gone.targetId !== targetId) return;
      docked.delete(targetId);
      session = null;
      void show();
    });
    window.on('closed', stopListening);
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
