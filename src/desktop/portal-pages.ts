import { type BrowserPage, createBrowserPage } from './browser/browser-page.ts';
import type { Protocol, ProtocolSession } from './browser/protocol.ts';
import { createPortalWindow, type PortalWindow } from './portal-window.ts';
import type { DesktopWindow, PortalPage, PortalProfile } from './types.ts';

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
): Promise<PortalPages> {
  const windows = new Map<string, PortalWindow>();
  const openTarget = await createTargetOpener(protocol, (session, targetId, openerId) => {
    const opener = windows.get(openerId ?? '');
    judgePopup(protocol, session, targetId, (url) => opener?.mayOpen(url) ?? false);
    // A pop-up brings a hidden window up.
    if (opener && !opener.isVisible()) opener.minimize();
  });

  const create: PortalPages['create'] = async ({ url, width, height }) => {
    const page = await openTarget(width, height);
    const window = createPortalWindow(page);
    windows.set(page.targetId, window);
    window.on('closed', () => windows.delete(page.targetId));
    add(window);
    const portalPage = toPortalPage(page, window);
    await portalPage.navigate(url).catch((error) => {
      window.destroy();
      throw error;
    });
    return portalPage;
  };
  return {
    create,
    withSession: async (work) => {
      const page = await openTarget(400, 300);
      await work(page.session).finally(page.destroy);
    },
    closeAll: () => {
      for (const window of [...windows.values()]) window.destroy();
    },
  };
}

/** Opens hidden pages, and tells of every page that somebody else opens. */
async function createTargetOpener(
  protocol: Protocol,
  onForeignPage: (session: ProtocolSession, targetId: string, openerId: string | undefined) => void,
): Promise<(width: number, height: number) => Promise<BrowserPage>> {
  const sessions = new Map<string, string>();
  const own = new Set<string>();
  /** While a page is being created, its number is not known yet. */
  let creating: Promise<unknown> = Promise.resolve();

  protocol.on('Target.attachedToTarget', async ({ sessionId, targetInfo: { targetId, type, openerId } }) => {
    sessions.set(targetId, sessionId);
    const session = protocol.session(sessionId);
    if (type !== 'page') return session.tell('Runtime.runIfWaitingForDebugger');
    await creating;
    if (!own.has(targetId)) onForeignPage(session, targetId, openerId);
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
function judgePopup(
  protocol: Protocol,
  session: ProtocolSession,
  targetId: string,
  mayOpen: (url: string) => boolean,
): void {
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

function toPortalPage(page: BrowserPage, window: PortalWindow): PortalPage {
  return {
    window,
    navigate: page.navigate,
    evaluate: page.evaluate,
    send: page.session.sendRaw,
    on: page.session.onRaw,
    answerFileChooser: async (choose) => {
      page.session.on('Page.fileChooserOpened', ({ backendNodeId }) => {
        if (backendNodeId) page.session.tell('DOM.setFileInputFiles', { files: choose(), backendNodeId });
      });
      await page.session.send('Page.setInterceptFileChooserDialog', { enabled: true });
    },
  };
}
