import type { PortalPage, PortalProfile } from '../../../../desktop/types.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import type { Ending } from '../ending.ts';
import { type GettyLogin, type GettyUploadItem, PortalError } from '../types.ts';
import { type GettyHosts, isGettyPage } from './hosts.ts';
import { waitFor } from './page-operations.ts';
import { exists, inPage, marked } from './page-scripts.ts';
import { type PageTraffic, watchTraffic } from './page-traffic.ts';
import { authenticateGettyWindow } from './sign-in.ts';

const MANUAL_SIGN_IN_MS = 10 * 60_000;

/** The batch list, or the page of one batch: only who is signed in sees them. */
const isSignedIn = exists(marked('create-batch-button'), marked('batch-detail-content'));

interface UploadPage {
  page: PortalPage;
  traffic: PageTraffic;
}

/** The page with what ends the batch that is at work on it. */
export interface UploadRun extends UploadPage {
  ending: Ending;
}

interface UploadWindow {
  /** The open window's page, or a new one, which begins without the portal's cookies. */
  open(): Promise<UploadPage>;
  /** Does what needs the portal, and tells the user whether it lets the program in. */
  connect<T>(item: GettyUploadItem, work: () => Promise<T>): Promise<T>;
  /** Signs in where that is needed, and accepts the portal's terms. */
  ensureSignedIn(page: PortalPage, login: GettyLogin | null | undefined): Promise<void>;
  close(): void;
}

interface Dependencies {
  profile: PortalProfile;
  hosts: GettyHosts;
  onClosed(): void;
  /** A part of a file has gone out. */
  onPart(traffic: PageTraffic): void;
}

/** The one window that all batches use. */
export function createUploadWindow({ profile, hosts, onClosed, onPart }: Dependencies): UploadWindow {
  let active: UploadPage | null = null;
  /** The window as it is now has been let in. */
  let connected: UploadPage | null = null;
  let clearing: Promise<unknown> = Promise.resolve();

  const clearCookies = () => {
    clearing = profile.clearCookies().catch(() => {});
    return clearing;
  };
  const open = async () => {
    await clearing;
    if (active) return active;
    await clearCookies();
    const page = await profile.createPage({ width: 1400, height: 950 });
    const opened = { page, traffic: watchTraffic(page, () => onPart(opened.traffic)) };
    active = opened;
    page.window.setNavigationRules({
      mayNavigate: () => true,
      mayOpen: (url) => isGettyPage(url.replace(/^http:/, 'https:'), hosts),
      onOpenRequest: () => {},
    });
    page.window.on('closed', () => {
      if (active === opened) active = null;
      if (connected === opened) connected = null;
      onClosed();
      void clearCookies();
    });
    return opened;
  };

  const signInByHand = async (page: PortalPage) => {
    page.window.show();
    await waitFor(page, isSignedIn, {
      timeoutMs: MANUAL_SIGN_IN_MS,
      everyMs: 800,
      message: ui('Getty sign-in was not confirmed. Complete sign-in in the open browser and retry.'),
    }).catch((error) => {
      throw new PortalError(errorText(error), 'credentials');
    });
  };
  const signIn = async (page: PortalPage, login: GettyLogin) => {
    const answer = await authenticateGettyWindow(page, hosts, login, {
      isAuthenticated: () => page.evaluate(isSignedIn),
    });
    if (!answer.ok) throw new PortalError(answer.error, 'credentials');
  };
  return {
    open,
    connect: async ({ onConnectionStatus }, work) => {
      const isNew = !connected;
      if (isNew) onConnectionStatus('checking');
      try {
        const result = await work();
        connected = active;
        if (isNew) onConnectionStatus('connected');
        return result;
      } catch (error) {
        const isRefused = error instanceof PortalError && error.failureCode === 'credentials';
        if (isNew || isRefused) onConnectionStatus('check-failed', errorText(error));
        if (isRefused) connected = null;
        throw error;
      }
    },
    ensureSignedIn: async (page, login) => {
      if (!(await page.evaluate<boolean>(isSignedIn))) {
        if (login?.username && login.password) await signIn(page, login);
        else await signInByHand(page);
      }
      await waitFor(page, isSignedIn, {
        timeoutMs: 45_000,
        message: ui('Getty Images did not open the contributor batch page.'),
      });
      await acceptUploadRequirements(page);
    },
    close: () => active?.page.window.destroy(),
  };
}

/** The portal speaks the user's language: its terms are known by their links alone. */
const findRequirements = `
  const dialog = all('[role="dialog"][aria-modal="true"]').find(
    (one) =>
      isRendered(one) &&
      one.querySelector('a[href*="/company/privacy-policy"]') &&
      one.querySelector('a[href*="/company/terms"]'),
  );
`;

/** Answers whether there was anything to accept. */
export async function acceptUploadRequirements(page: PortalPage): Promise<boolean> {
  const wasFound = await waitFor<boolean>(page, inPage(`${findRequirements} return !!dialog;`), {
    timeoutMs: 2500,
    everyMs: 250,
  }).catch((error) => {
    if (page.window.isDestroyed()) throw error;
    return false;
  });
  if (!wasFound) return false;
  const hasAccepted = await page.evaluate<boolean>(
    inPage(`
      ${findRequirements}
      const button = dialog && all('button', dialog).findLast((one) => isRendered(one) && !one.disabled);
      button?.click();
      return !!button;
    `),
  );
  if (!hasAccepted) throw new PortalError(ui('Getty upload requirements could not be accepted.'));
  await waitFor(page, inPage(`${findRequirements} return !dialog;`), {
    everyMs: 300,
    message: ui('Getty upload requirements dialog did not close after acceptance.'),
  });
  return true;
}
