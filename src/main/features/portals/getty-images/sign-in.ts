/*
 * Signs in on a page that is already loaded, by looking at it again and again. Each round inspects
 * the page, or assumes a blank state while it is on a foreign domain, and then decides whether to
 * fill in the form, show the window to a person, or end. Once filling reports success the form is
 * not sent again. Being signed in has to hold over several rounds, so a page that looks so just in
 * passing does not count.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { PortalPage } from '../../../../desktop/types.ts';
import { ui } from '../../../../shared/ui.ts';
import type { GettyLogin, GettySignInResult } from '../types.ts';
import { type GettyHosts, isGettyPage } from './hosts.ts';
import { inPage } from './page-scripts.ts';

interface GettyLoginState {
  /** The page looks like the signed-in portal. */
  authenticated: boolean;
  /** The sign-in form shows an error. */
  loginError: boolean;
  /** A one-time code is asked for. */
  needsUser: boolean;
}

interface Options {
  timeoutMs?: number;
  /** Decides in place of the page's looks. */
  isAuthenticated?: () => Promise<boolean>;
}

export const LOGIN_TIMEOUT_MS = 2 * 60_000;
/**
 * How long it may go on without being signed in before a person gets to see the window, even when
 * no code is asked for.
 */
const NEEDS_USER_MS = 15_000;
const LOOK_EVERY_MS = 700;
/**
 * With looks 700 ms apart, the fourth in a row, at about 2100 ms, is the first to reach this.
 */
const STABLE_MS = 1800;

const failures = {
  closed: ui('Getty sign-in window was closed.'),
  rejected: ui('Getty Images rejected this login. Check the username and password.'),
  tooLate: ui(
    'Getty sign-in was not confirmed within two minutes. Complete any verification in the open browser and try again.',
  ),
};

/**
 * Counts as signed in only without a visible password, name or code field, and with two cards or
 * six links in the main part; the numbers keep out an empty or half-loaded page, such as one with
 * a card and five links. Errors count only inside the form with the password, so notices elsewhere
 * on the page do not reject a login.
 */
const inspection = inPage(`
  const isShown = (selector, root) => all(selector, root).some(hasBox);
  const fields = all('input').filter(hasBox);
  const hasPassword = isShown('input[type="password"]');
  // A field may have several hints, as in "username webauthn".
  const hasHint = (field, hint) => field.autocomplete.split(' ').includes(hint);
  const hasIdentity = fields.some((field) => hasHint(field, 'username') || field.type === 'email');
  const needsUser = fields.some(
    (field) => hasHint(field, 'one-time-code') || /otp|verification/i.test(field.name + ' ' + field.id),
  );
  const form = all('form').find((one) => isShown('input[type="password"]', one));
  const errors = '[role="alert"], [aria-live="assertive"], [aria-invalid="true"], [class*="error" i]';
  const main = document.querySelector('main, [role="main"]') ?? document.body;
  const cards = all('article, [class*="card" i], [class*="tile" i]', main).filter(hasBox).length;
  const links = all('a[href]', main).filter(hasBox).length;
  return {
    authenticated: !hasPassword && !hasIdentity && !needsUser && (cards >= 2 || links >= 6),
    loginError: !!form && isShown(errors, form),
    needsUser,
  };
`);

/**
 * Goes through the form as a person would, so that the page's own script notices the change. The page can have gone to
 * another site since it was looked at: only the comparison itself cannot be forged there.
 */
const filling = (login: GettyLogin, url: string) =>
  inPage(`
  if (location.origin !== ${JSON.stringify(new URL(url).origin)}) return false;
  const login = ${JSON.stringify({ username: login.username, password: login.password })};
  const isUsable = (element) => hasBox(element) && !element.disabled;
  const formOf = (element) => element.form ?? element.closest('form');
  const password = all('input[type="password"]').find(isUsable);
  if (!password) return false;
  const isName = (field) => field !== password && ['text', 'email', 'tel'].includes(field.type) && isUsable(field);
  const username = all('input', formOf(password) ?? document).find(isName);
  if (!username) return false;
  const set = (field, value) => {
    Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set.call(field, value);
    for (const name of ['input', 'change', 'blur']) field.dispatchEvent(new Event(name, { bubbles: true }));
  };
  set(username, login.username);
  set(password, login.password);
  const form = formOf(password) ?? formOf(username);
  const button = form && all('button, input', form).find((one) => one.type === 'submit' && isUsable(one));
  for (const submit of [() => form.requestSubmit(button), () => button.click(), () => form.submit()]) {
    try {
      submit();
      return true;
    } catch {}
  }
  return false;
`);

/**
 * Stands for a page that cannot be inspected, because it is on a foreign domain or its script
 * failed, as can happen while it navigates.
 */
const nothing: GettyLoginState = { authenticated: false, loginError: false, needsUser: false };

/**
 * Signs in through the portal's own form, once, and waits until it has held for a while. The window is shown only when
 * a person has to act. Never fails.
 */
export async function authenticateGettyWindow(
  page: PortalPage,
  hosts: GettyHosts,
  login: GettyLogin,
  { timeoutMs = LOGIN_TIMEOUT_MS, isAuthenticated }: Options = {},
): Promise<GettySignInResult> {
  const { window } = page;
  const startedAt = Date.now();
  // Asked anew right before the form is filled, since the page can have moved on after the
  // inspection.
  const isOurs = () => !window.isDestroyed() && isGettyPage(window.url(), hosts);
  let hasSubmitted = false;
  let sawError = false;
  let wasShown = false;
  // When the current stretch of being signed in began; 0 means there is none.
  let signedInSince = 0;

  while (Date.now() - startedAt <= timeoutMs) {
    if (window.isDestroyed()) return { ok: false, error: failures.closed };
    const state = isOurs() ? await page.evaluate<GettyLoginState>(inspection).catch(() => nothing) : nothing;
    sawError ||= state.loginError;
    // A check that fails counts as not signed in, so the rounds go on.
    const isSignedIn = isAuthenticated ? await isAuthenticated().catch(() => false) : state.authenticated;
    if (isSignedIn) {
      signedInSince ||= Date.now();
      if (Date.now() - signedInSince >= STABLE_MS) {
        // A window that this call did not show is left as it is.
        if (wasShown) window.hide();
        return { ok: true };
      }
    } else {
      // A single look that is not signed in starts the count over.
      signedInSince = 0;
      if (sawError && hasSubmitted) return { ok: false, error: failures.rejected };
      // Stays false when there is no usable form yet or the script fails, so the next round tries
      // again.
      if (!hasSubmitted && isOurs())
        hasSubmitted = await page.evaluate<boolean>(filling(login, window.url())).catch(() => false);
      // A request for a code shows the window at once, otherwise the 15 seconds do. It is shown
      // one time, so it does not come forward again in each round.
      if (!wasShown && (state.needsUser || Date.now() - startedAt >= NEEDS_USER_MS)) {
        window.show();
        wasShown = true;
      }
    }
    await wait(LOOK_EVERY_MS);
  }
  return { ok: false, error: failures.tooLate };
}
