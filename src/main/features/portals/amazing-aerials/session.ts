/*
 * Looks after the user's session in one browser profile: signing in by hand, checking the session
 * and clearing it. The address of the page alone decides: a path under /account means signed in,
 * one under /sign-in means not. Addresses are built from `hosts` when they are asked for, and an
 * empty `site` stops both sign-in and check before they start.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { PortalProfile } from '../../../../desktop/types.ts';
import { ui } from '../../../../shared/ui.ts';
import { isOnDomain, isOnHost } from '../addresses.ts';
import { createManualSignIn } from '../manual-sign-in.ts';
import { createSessionCheck } from '../session-check.ts';
import type { PortalSessions } from '../types.ts';

export interface AmazingAerialHosts {
  site: string;
  domain: string;
  /** Where the site lets the user sign in with another account. */
  signInHost: string;
  signInDomain: string;
}

const windowSize = { width: 1100, height: 850 };
const SIGN_IN_LIMIT_MS = 10 * 60_000;
const CHECK_LIMIT_MS = 12_000;
const CHECK_EVERY_MS = 400;
/** The site may show the account for a moment before it asks for the sign-in. */
const SETTLE_MS = 2000;

export const uploadUrl = ({ site }: AmazingAerialHosts) => `https://${site}/account/uploads`;
export const isSignInPage = (url: string, hosts: AmazingAerialHosts) => isPage(url, hosts, '/sign-in');
const isAccountPage = (url: string, hosts: AmazingAerialHosts) => isPage(url, hosts, '/account');

/**
 * Host and path must both match, so a sign-in page on another host is neither kind. The path is
 * compared by its beginning: /account/uploads counts as an account page.
 */
const isPage = (url: string, { site }: AmazingAerialHosts, path: string) =>
  isOnHost(url, site) && new URL(url).pathname.startsWith(path);

const NO_SITE = ui('Enter the address of the AmazingAerials website first.');

type AmazingAerialSession = Pick<
  PortalSessions,
  'loginAmazingAerialBrowser' | 'checkAmazingAerialBrowserSession' | 'clearAmazingAerialBrowserSession'
>;

/** The user signs in by hand, once; the uploads share the profile. An empty `site` is not known yet. */
export function createAmazingAerialSession(profile: PortalProfile, hosts: AmazingAerialHosts): AmazingAerialSession {
  const { signIn, cancel } = createManualSignIn({
    profile,
    ...windowSize,
    // The upload page is named as the place to go on to, and its path is one that `isSignedIn`
    // accepts. It is encoded because it is a whole address inside a query.
    url: () => `https://${hosts.site}/sign-in?redirect_url=${encodeURIComponent(uploadUrl(hosts))}`,
    isSignedIn: (url) => isAccountPage(url, hosts),
    mayOpen: (url) => isOnHost(url, hosts.signInHost) || isOnDomain(url, hosts.signInDomain, hosts.domain),
    limitMs: SIGN_IN_LIMIT_MS,
    texts: {
      alreadyOpen: ui('The AmazingAerials sign-in window is already open.'),
      canceled: ui('AmazingAerials sign-in was canceled before completion.'),
      tooLate: ui('AmazingAerials sign-in timed out after ten minutes.'),
      notLoaded: (reason) => ui`Could not open the AmazingAerials website: ${reason}`,
    },
  });
  const check = createSessionCheck({
    profile,
    ...windowSize,
    url: () => uploadUrl(hosts),
    // Looks at the address up to 30 times, 400 ms apart, and gives up with an error after that.
    judge: async ({ window }) => {
      // Time in which the computer slept, or was too busy for anybody to look, does not count.
      for (let passed = 0; passed < CHECK_LIMIT_MS; passed += CHECK_EVERY_MS) {
        // Being asked to sign in is a clear answer, so it counts from the first look and carries
        // no error.
        if (isSignInPage(window.url(), hosts)) return { configured: false };
        // An account page counts only from the sixth look on, when 2000 ms of waits have passed.
        if (passed >= SETTLE_MS && isAccountPage(window.url(), hosts)) return { configured: true };
        await wait(CHECK_EVERY_MS);
      }
      return { configured: false, error: ui('Could not confirm the AmazingAerials session in time.') };
    },
    notLoaded: (reason) => ui`Could not check the AmazingAerials session: ${reason}`,
  });
  return {
    // Without a site this rejects, while the check below answers with the same text as its
    // `error`.
    async loginAmazingAerialBrowser() {
      if (!hosts.site) throw new Error(NO_SITE);
      return signIn();
    },
    checkAmazingAerialBrowserSession: async () => (hosts.site ? check() : { configured: false, error: NO_SITE }),
    clearAmazingAerialBrowserSession: async () => {
      // An open sign-in is ended first, or it could store a new session after the clearing.
      cancel();
      await profile.clearStorage();
    },
  };
}
