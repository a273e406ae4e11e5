import { type BrowserPage, createBrowserPage } from './browser/browser-page.ts';
import type { Protocol, ProtocolSession } from './browser/protocol.ts';
import { createStrips } from './portal-strip.ts';
import { createPortalWindow, type PortalWindow } from './portal-window.ts';
import type { DesktopWindow, PortalProfile } from './types.ts';

export interface PortalPages {
  create: PortalProfile['createPage'];
  /** Does something that needs a page, in a hidden one that exists only for it. */
  withSession(work: (session: ProtocolSession) => Promise<void>): Promise<void>;
  closeAll(): void;
}

/** The pages of one portal's browser. Pages that a site opens by itself are stopped and judged first. */
export async function createPortalPages(
  protocol: Protocol,
  add: (window: DesktopWindow) => void,
  openStripWindow: Parameters<typeof createStrips>[1],
): Promise<PortalPages> {
  /** By target; a pop-up is judged like the window it came from. */
  const windows = new Map<string, PortalWindow>();
  const strips = createStrips(protocol, openStripWindow);
  const openTarget = await createTargetOpener(protocol, {
    onStrip: strips.attached,
    onForeignPage: (sessionId, targetId, openerId) => {
      const opener = windows.get(openerId ?? '');
      judgePopup(protocol, sessionId, targetId, (url) => {
        if (!opener?.mayOpen(url)) return false;
        windows.set(targetId, opener);
        opener.keep(createBrowserPage(protocol, targetId, sessionId));
        return true;
      });
      // A pop-up brings a hidden window up.
      if (opener && !opener.isVisible()) opener.minimize();
    },
  });

  return {
    create: async ({ width, height, isFerlaneWorker = true }) => {
      const page = await openTarget(width, height);
      const window = createPortalWindow(page, isFerlaneWorker);
      windows.set(page.targetId, window);
      window.on('closed', () => {
        for (const [targetId, owner] of windows) if (owner === window) windows.delete(targetId);
      });
      add(window);
      return {
        window,
        navigate: (url) => window.leave(() => page.navigate(url)),
        evaluate: page.evaluate,
        send: page.session.sendRaw,
        on: page.session.onRaw,
        openStrip: () => strips.open(page, window),
      };
    },
    withSession: async (work) => {
      const page = await openTarget(400, 300);
      await work(page.session).finally(page.destroy);
    },
    closeAll: () => {
      for (const window of new Set(windows.values())) window.destroy();
    },
  };
}

interface TargetListeners {
  /** A page that somebody else opened; it is stopped. */
  onForeignPage(sessionId: string, targetId: string, openerId: string | undefined): void;
  onStrip(sessionId: string, targetId: string): void;
}

/** Opens hidden pages, and tells of every page that somebody else opens. */
async function createTargetOpener(
  protocol: Protocol,
  { onForeignPage, onStrip }: TargetListeners,
): Promise<(width: number, height: number) => Promise<BrowserPage>> {
  const sessions = new Map<string, string>();
  const own = new Set<string>();
  /** While a page is being created, its number is not known yet. */
  let creating: Promise<unknown> = Promise.resolve();

  protocol.on('Target.attachedToTarget', async ({ sessionId, targetInfo: { targetId, type, url, openerId } }) => {
    sessions.set(targetId, sessionId);
    const isStrip = url.startsWith('devtools:');
    if (isStrip) onStrip(sessionId, targetId);
    if (type !== 'page' || isStrip) return protocol.session(sessionId).tell('Runtime.runIfWaitingForDebugger');
    await creating;
    if (!own.has(targetId)) onForeignPage(sessionId, targetId, openerId);
  });
  await protocol.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true });

  return async (width, height) => {
    // Without `focus: false` the window would show for a moment.
    const hidden = { newWindow: true, windowState: 'minimized', focus: false } as const;
    const opening = protocol.send('Target.createTarget', { url: 'about:blank', ...hidden, width, height });
    creating = opening.then(({ targetId }) => own.add(targetId)).catch(() => {});
    const { targetId } = await opening;
    const page = createBrowserPage(protocol, targetId, sessions.get(targetId) ?? '');
    await page.start();
    return page;
  };
}

/**
 * Lets the page run to its first request and judges it by that address: a refused request never leaves.
 * The page is closed only after the refusal, since closing it first would let the request out.
 */
function judgePopup(protocol: Protocol, sessionId: string, targetId: string, mayOpen: (url: string) => boolean): void {
  const session = protocol.session(sessionId);
  session.on('Fetch.requestPaused', async ({ requestId, request }) => {
    if (mayOpen(request.url)) {
      session.tell('Fetch.continueRequest', { requestId });
      session.tell('Fetch.disable');
      return;
    }
    await session.send('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' }).catch(() => {});
    protocol.tell('Target.closeTarget', { targetId });
  });
  session.tell('Fetch.enable', { patterns: [{ urlPattern: '*' }] });
  session.tell('Runtime.runIfWaitingForDebugger');
}
