import { setTimeout as wait } from 'node:timers/promises';
import type { PortalProfile } from '../../../../desktop/types.ts';
import { ui } from '../../../../shared/ui.ts';
import { isOnDomain, isOnHost } from '../addresses.ts';
import { createManualSignIn } from '../manual-sign-in.ts';
import { createSessionCheck } from '../session-check.ts';
import type { PortalSessions } from '../types.ts';

export interface AdobeHosts {
  /** The contributor portal. */
  portal: string;
  /** Under which the sign-in pages lie as well. */
  domain: string;
  stockDomain: string;
}

/** The portal sends a visitor who is signed out away to other hosts. */
export const isAuthenticatedPage = (url: string, hosts: AdobeHosts): boolean => isOnHost(url, hosts.portal);

const windowSize = { width: 1200, height: 850 };
/** The portal may need a moment to send a visitor away. */
const SETTLE_MS = 2000;
const SIGN_IN_LIMIT_MS = 2 * 60_000;

type AdobeSession = Pick<PortalSessions, 'loginAdobeBrowser' | 'checkAdobeBrowserSession' | 'clearAdobeBrowserSession'>;

/** The user signs in by hand, once; the uploads share the profile. */
export function createAdobeSession(profile: PortalProfile, hosts: AdobeHosts): AdobeSession {
  const isSignedIn = (url: string) => isAuthenticatedPage(url, hosts);
  const { signIn, cancel } = createManualSignIn({
    profile,
    ...windowSize,
    url: () => `https://${hosts.portal}/portfolio`,
    isSignedIn,
    mayOpen: (url) => isOnDomain(url, hosts.domain),
    limitMs: SIGN_IN_LIMIT_MS,
    texts: {
      alreadyOpen: ui('The Adobe sign-in window is already open.'),
      canceled: ui('Adobe sign-in was canceled before completion.'),
      tooLate: ui('Adobe sign-in timed out after two minutes.'),
      notLoaded: (reason) => ui`Could not open Adobe Contributor Portal: ${reason}`,
    },
  });
  return {
    loginAdobeBrowser: signIn,
    checkAdobeBrowserSession: createSessionCheck({
      profile,
      ...windowSize,
      url: () => `https://${hosts.portal}/`,
      judge: async ({ window }) => {
        await wait(SETTLE_MS);
        return { configured: isSignedIn(window.url()) };
      },
      notLoaded: (reason) => ui`Could not check Adobe session: ${reason}`,
    }),
    clearAdobeBrowserSession: async () => {
      cancel();
      await profile.clearStorage();
    },
  };
}
