/*
 * Switches the login window between its form and its loading view, according to the account status
 * it is given. The module binds its elements and listeners as it is imported, so the markup and
 * the bridge must be there first. Statuses reach `render` in two ways: pushed through `onChange`,
 * or as the answer to a request that `follow` waits for. Requests handed to `ignore` show nothing
 * of their own and leave the display to the pushed statuses.
 */
import type { AccountPage, LoginApi } from '../../shared/bridge/login.ts';
import type { AccountStatus } from '../../shared/records/account.ts';
import { ui } from '../../shared/ui.ts';
import { translateFieldErrors } from '../runtime/field-errors.ts';
import { byId, createPageTexts } from '../runtime/page-texts.ts';

declare global {
  interface Window {
    ferlaneAccount: LoginApi;
  }
}

/**
 * Keyed by the error code in a failed status; `loadingText` has a general sentence for codes not
 * listed here.
 */
const preparationErrors: Record<string, string> = {
  network: ui('The dictionaries could not be downloaded. Check your internet connection and try again.'),
  unauthorized: ui('Your account could not download the dictionaries. Log in again or try later.'),
  'disk-space': ui('There is not enough free disk space for the dictionaries (about 250 MB are needed).'),
  'not-found': ui('The dictionaries are not available yet. Please try again later.'),
  'rate-limited': ui('Too many requests. Wait a few minutes and try again.'),
  disabled: ui('Dictionary downloads are not set up in this version of Ferlane.'),
  verify: ui('The downloaded dictionaries could not be verified. Please try again later.'),
};

const account = window.ferlaneAccount;
const texts = createPageTexts();
translateFieldErrors();
const title = document.querySelector('title') ?? document.head.appendChild(document.createElement('title'));
const loadingView = byId('loading-view', HTMLElement);
const loadingStatus = byId('loading-status', HTMLElement);
const spinner = byId('spinner', HTMLElement);
const tryAgain = byId('try-again', HTMLButtonElement);
const signOut = byId('sign-out', HTMLButtonElement);
const loginView = byId('login-view', HTMLElement);
const form = byId('login-form', HTMLFormElement);
const email = byId('email', HTMLInputElement);
const password = byId('password', HTMLInputElement);
const logIn = byId('log-in', HTMLButtonElement);
const retry = byId('retry', HTMLButtonElement);
const message = byId('message', HTMLElement);

form.addEventListener('submit', (event) => {
  event.preventDefault();
  if (!form.reportValidity()) return;
  // Only the address is trimmed, since spaces can belong to a password.
  const credentials = { email: email.value.trim(), password: password.value };
  password.value = '';
  const answer = account.login(credentials);
  // Must come after the call to `login`. It relies on the bridge having copied the object during
  // that call; otherwise an empty password would be sent.
  credentials.password = '';
  message.classList.remove('failed');
  void follow(answer).then(() => {
    // If the form is still showing after the answer, the login did not succeed, and the message is
    // marked as a failure.
    message.classList.toggle('failed', !loginView.hidden);
    // Works only because `follow` has enabled the field again by now: a disabled field cannot take
    // the focus.
    password.focus();
  });
});
retry.addEventListener('click', () => follow(account.retry()));
tryAgain.addEventListener('click', () => ignore(account.retryDictionaries()));
signOut.addEventListener('click', () => ignore(account.logout()));
for (const link of document.querySelectorAll<HTMLElement>('[data-website]')) {
  link.addEventListener('click', () => openWebsite(link.dataset.website as AccountPage));
}

/**
 * Subscribes before asking for the current status, so a change in between is not missed.
 */
const unsubscribe = account.onChange(render);
window.addEventListener('pagehide', () => {
  password.value = '';
  unsubscribe();
});
void follow(account.status());

function render(status: AccountStatus): void {
  texts.setLanguage(status.language);
  // A signed-in account counts as starting even when `loading` is not set, so the form does not
  // come back after a successful login.
  const isStarting = status.loading === true || status.authenticated;
  // Read before the views are switched. The focus moves to the address only when the form appears,
  // so a later status does not pull the cursor out of the password field.
  const wasStarting = loginView.hidden;
  loadingView.hidden = !isStarting;
  loginView.hidden = isStarting;
  texts.show(title, isStarting ? ui('Loading application…') : ui('Ferlane — Log in'));
  renderLoading(status);
  texts.show(message, status.message);
  setBusy(status.busy);
  if (wasStarting && !isStarting) email.focus();
}

function renderLoading({ stage, detail }: AccountStatus): void {
  const hasFailed = stage === 'dictionaries-failed';
  spinner.hidden = hasFailed;
  tryAgain.hidden = !hasFailed;
  signOut.hidden = !hasFailed;
  // The detail holds either progress or an error. Only the label goes through the translation; the
  // number is added after it, as in 'Language model · 7%'.
  if (detail && 'label' in detail && stage === 'dictionaries')
    texts.show(loadingStatus, (translate) => `${translate(detail.label)} · ${detail.percent}%`);
  else texts.show(loadingStatus, loadingText(stage, detail));
}

function loadingText(stage: AccountStatus['stage'], detail: AccountStatus['detail']): string {
  if (stage === 'dictionaries-failed') {
    const code = detail && 'error' in detail ? detail.error : '';
    // A code such as 'odd' has no entry, and neither has the empty one used when no error was
    // given; both end in the general sentence.
    return preparationErrors[code] ?? ui('The dictionaries could not be installed. Please try again.');
  }
  if (stage === 'dictionaries') return ui('Downloading dictionaries…');
  // A status without a stage also ends here, as 'Loading data…'.
  return stage === 'session' ? ui('Checking login session…') : ui('Loading data…');
}

function setBusy(isBusy: boolean): void {
  for (const control of [logIn, retry, email, password]) control.disabled = isBusy;
  texts.show(logIn, isBusy ? ui('Logging in…') : ui('Log in'));
}

/** Shows what a request answers; the buttons wait for it. */
async function follow(answer: Promise<AccountStatus>): Promise<void> {
  // Blocks both buttons at once, without waiting for a status that says busy.
  logIn.disabled = true;
  retry.disabled = true;
  try {
    render(await answer);
  } catch {
    texts.show(message, ui('Unable to complete login. Please retry.'));
  }
  // Reached after success and failure alike, and whatever the answer's own `busy` says. As a
  // failed request is caught above, the submit listener's `then` runs in that case too.
  setBusy(false);
}

async function openWebsite(destination: AccountPage): Promise<void> {
  try {
    await account.website(destination);
  } catch {
    texts.show(message, ui('Unable to open the website. Please try again.'));
  }
}

/** The change notices show what follows, also when the request itself failed. */
function ignore(answer: Promise<unknown>): void {
  // Without this handler a failed request would surface as an unhandled rejection.
  answer.catch(() => {});
}
