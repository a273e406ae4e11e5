/*
 * Tries a login out in a window of its own and clears what the portal has stored. Tests run one at
 * a time: a second call brings the open window forward and gets an error back. A test first waits
 * for the previous clean-up and empties its profile, and at the end destroys the window and
 * empties the profile again. What goes wrong in a test comes back as a result with a text and is
 * not thrown.
 */
import type { PortalPage, PortalProfile } from '../../../../desktop/types.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import { loadPage } from '../load-page.ts';
import type { GettySignInResult, PortalSessions } from '../types.ts';
import { type GettyHosts, isGettyPage } from './hosts.ts';
import { authenticateGettyWindow, LOGIN_TIMEOUT_MS } from './sign-in.ts';

const failures = {
  alreadyOpen: ui('The Getty sign-in window is already open.'),
  canceled: ui('Getty sign-in was canceled before completion.'),
  tooLate: ui(
    'Getty sign-in was not confirmed within two minutes. Complete any verification in the sign-in window and try again.',
  ),
  notLoaded: (reason: string) => ui`Could not open Getty contributor sign-in: ${reason}`,
};

type GettySession = Pick<PortalSessions, 'testGettyBrowserCredentials' | 'clearGettyBrowserSession'>;

/**
 * Tries a login out. It has a profile of its own, empty each time: the cookies of a running upload would sign a wrong
 * password in.
 */
export function createGettySession(
  profiles: Record<'test' | 'upload', PortalProfile>,
  hosts: GettyHosts,
): GettySession {
  let isTesting = false;
  let open: PortalPage | null = null;
  // The clean-up after the last test. The next test awaits it, so a late clearing cannot take away
  // cookies of the new sign-in.
  let clearing: Promise<unknown> = Promise.resolve();

  const test = async (username: string, password: string): Promise<GettySignInResult> => {
    await clearing;
    await profiles.test.clearStorage();
    const page = await profiles.test.createPage({ width: 1200, height: 850 });
    open = page;
    const { window } = page;
    window.setNavigationRules({
      mayNavigate: () => true,
      mayOpen: (url) => isGettyPage(url, hosts),
      onOpenRequest: () => {},
    });
    // Whichever ending comes first settles the result; later calls change nothing, such as the one
    // from the window's closing after a sign-in.
    return new Promise((resolve) => {
      const fail = (error: string) => resolve({ ok: false, error });
      // Counted from before the page loads, 121 seconds in all, so that a page that never finishes
      // loading also comes to an end.
      const limit = setTimeout(() => fail(failures.tooLate), LOGIN_TIMEOUT_MS + 1000);
      window.on('closed', () => {
        clearTimeout(limit);
        fail(failures.canceled);
      });
      loadPage(page, `https://${hosts.portal}/`).then(
        async () => resolve(await authenticateGettyWindow(page, hosts, { username, password })),
        (error) => fail(failures.notLoaded(errorText(error))),
      );
    });
  };
  return {
    testGettyBrowserCredentials: async (username, password) => {
      if (isTesting) {
        open?.window.focus();
        return { ok: false, error: failures.alreadyOpen };
      }
      // Set before the first `await`, so a second call cannot get past the check above in the
      // meantime.
      isTesting = true;
      try {
        return await test(username, password);
      } catch (error) {
        return { ok: false, error: failures.notLoaded(errorText(error)) };
      } finally {
        // The window goes before the storage is cleared; a page still open could write to it
        // again.
        open?.window.destroy();
        open = null;
        isTesting = false;
        clearing = profiles.test.clearStorage().catch(() => {});
      }
    },
    clearGettyBrowserSession: async () => {
      open?.window.destroy();
      await Promise.all([profiles.upload.clearStorage(), profiles.test.clearStorage()]);
    },
  };
}
