/*
 * Builds the account section of the settings once and then rewrites its texts from each account
 * status. Statuses come from `onAccountChanged` or as the answer to a request, and `run` wraps
 * each request with a blocked button, a busy mark and an error text. The last status is kept in
 * `shown`, so that a change of language can draw it again without asking the server. Without the
 * panel element nothing is built and nothing is subscribed.
 */
import type { AccountRecord, AccountStatus } from '../../../shared/records/account.ts';
import { translateAccountText } from '../../../shared/translation/account-texts.ts';
import { ui } from '../../../shared/ui.ts';
import { isRecord } from '../../../shared/values.ts';
import type { WorkspaceContext } from '../../runtime/context.ts';
import { element, setText } from '../../runtime/elements.ts';
import { whenLanguageChanges } from '../../runtime/page-language.ts';
import { creditText } from '../inspector/credits/credit-balance.ts';
import { utcDay } from './pool-expiry.ts';

/** Who is signed in, the credits, and what can be done with the account. */
export function initialize({ api }: WorkspaceContext): void {
  const panel = document.getElementById('settings-panel-account');
  if (!panel) return;
  const avatar = element('span', { className: 'account-avatar', translate: 'no', 'aria-hidden': 'true' }, 'FL');
  const email = element('strong', { className: 'account-email', translate: 'no' });
  const balance = element('strong', { translate: 'no' }, '—');
  const monthly = creditPool(ui('Monthly credits used'));
  // Hidden from screen readers because the same two figures stand beside it as text. It stays
  // invisible until a status brings usable figures.
  const used = element('progress', { hidden: true, 'aria-hidden': 'true' });
  monthly.node.append(used);
  const packages = creditPool(ui('Package credits'));
  const connection = element('span', { className: 'account-connection' }, ui('Connected to Ferlane'));
  const feedback = element('p', { className: 'setting-status', role: 'status', 'aria-live': 'polite' });
  let shown: AccountStatus | null = null;

  function render(status: AccountStatus): void {
    shown = status;
    // The page may not have set a language yet; an empty one falls back to English.
    const language = document.documentElement.lang || 'en';
    const translate = (text: string) => translateAccountText(text, language);
    const { account, authenticated, message } = status;
    // A status that claims a login but has no account takes this way too, since everything below
    // reads the account.
    if (!authenticated || !account) {
      setText(feedback, translate(message || 'Log in to view your account.'));
      return;
    }
    const { credits } = account;
    // A missing or blank date means that the credits do not expire, and `never` says so. A text
    // that `utcDay` turns into nothing becomes 'Expires' with 'date unavailable' instead.
    const expiry = (expiresAt: unknown, never: string) =>
      translate(
        typeof expiresAt === 'string' && expiresAt.trim()
          ? `Expires ${utcDay(expiresAt, language) || translate('date unavailable')}`
          : never,
      );
    setText(email, account.email);
    setText(avatar, account.email.slice(0, 2).toUpperCase());
    setText(balance, creditText(credits.wallet.available_units, language));
    setText(monthly.amount, usedText(credits.monthly, language));
    setText(monthly.expiry, expiry(credits.monthly.expires_at, 'No monthly expiry scheduled'));
    setText(packages.amount, creditText(credits.package.available_units, language));
    setText(packages.expiry, expiry(credits.package.expires_at, 'Never expire'));
    // Clears any earlier notice. Whoever wants to show one along with a status has to set it after
    // `render`.
    setText(feedback, '');
    connection.hidden = status.offline;
    // A progress bar needs a maximum above zero, so a total of 0 hides it just as unknown figures
    // do.
    used.hidden = !isKnown(credits.monthly) || credits.monthly.total_units <= 0;
    // With 75 of 300 units used, the bar is a quarter full.
    if (!used.hidden) Object.assign(used, { max: credits.monthly.total_units, value: credits.monthly.used_units });
  }

  /** Shows the account that the request answers, and `success` if it came from the server. */
  async function run(button: HTMLButtonElement, request: () => Promise<unknown>, success = ''): Promise<void> {
    // Keeps a second click from starting the same request again; the other buttons stay usable.
    button.disabled = true;
    panel?.setAttribute('aria-busy', 'true');
    try {
      const answer = await request();
      // An answer that is no status leaves the panel as it is, so requests that return something
      // else can go through here too.
      if (isAccountStatus(answer)) {
        render(answer);
        if (success && answer.authenticated) {
          // An offline answer did not come from the server, so its own message is shown rather
          // than a claim of success. This has to follow `render`, which empties the line.
          const outcome = answer.offline ? answer.message : success;
          setText(feedback, translateAccountText(outcome, document.documentElement.lang));
        }
      }
    } catch {
      // Only the notice changes; the figures drawn before stay visible.
      const failure = ui('Unable to update your account. Please retry.');
      setText(feedback, translateAccountText(failure, document.documentElement.lang));
    }
    // Runs after success and failure alike, because the catch above lets no failed request
    // through. That is also why the callers can drop the promise.
    button.disabled = false;
    panel?.removeAttribute('aria-busy');
  }

  const manage = element('button', { type: 'button', className: 'button' }, ui('Manage account'), sign('↗'));
  const refresh = element('button', { type: 'button', className: 'button quiet' }, sign('↻'), ui('Refresh account'));
  const signOut = element('button', { type: 'button', className: 'button quiet' }, ui('Sign out'), sign('→'));
  manage.addEventListener('click', () => void run(manage, api.manageAccount));
  // The only request with a success text: the user asked for fresh figures and should learn that
  // they arrived even if none changed.
  refresh.addEventListener('click', () => void run(refresh, api.refreshAccount, ui('Account is up to date.')));
  signOut.addEventListener('click', () => void run(signOut, api.logoutAccount));

  panel.append(
    element(
      'div',
      { className: 'account-identity', role: 'group', 'aria-label': ui('Account details') },
      avatar,
      element('div', {}, element('span', { className: 'section-caption' }, ui('SIGNED IN AS')), email),
      connection,
    ),
    element(
      'div',
      { className: 'account-credits', role: 'group', 'aria-label': ui('Available credits') },
      element('span', { className: 'section-caption' }, ui('YOUR CREDIT BALANCE'), ' ', sign('★')),
      element('p', { className: 'account-balance' }, balance, ' ', ui('credits available')),
      element('p', { className: 'account-hint' }, ui('Ready for your next creative project.')),
      element('div', { className: 'account-pools' }, monthly.node, packages.node),
    ),
    element('div', { className: 'account-actions' }, manage, refresh, signOut),
    feedback,
    element('p', { className: 'caption' }, ui('Account details update automatically. Dates are shown in UTC.')),
  );

  // Subscribes before the first request goes out, so a change in the meantime is not missed.
  api.onAccountChanged(render);
  // The first status borrows the refresh button, which therefore stays disabled until the answer
  // is in.
  void run(refresh, api.getAccountStatus);
  // Before the first status there is nothing to draw again, and the language change is passed
  // over.
  whenLanguageChanges(() => shown && render(shown));
}

/**
 * Returns the node to place in the panel along with the two parts that `render` rewrites. The dash
 * stands until the first status arrives.
 */
function creditPool(label: string) {
  const amount = element('strong', { translate: 'no' }, '—');
  const expiry = element('span', { className: 'caption' });
  return { node: element('div', {}, element('span', {}, label), amount, expiry), amount, expiry };
}

function usedText(monthly: AccountRecord['credits']['monthly'], language: string): string {
  // One unknown figure is enough for the dash: half a pair such as '75 / ' would say nothing.
  if (!isKnown(monthly)) return '—';
  return `${creditText(monthly.used_units, language)} / ${creditText(monthly.total_units, language)}`;
}

/**
 * Refuses null, texts, fractions and NaN, whatever the record's type promises. Both the text and
 * the bar depend on this check.
 */
const isKnown = ({ used_units, total_units }: AccountRecord['credits']['monthly']) =>
  Number.isSafeInteger(used_units) && Number.isSafeInteger(total_units);

/**
 * Looks only for the key, not at its value: a signed-out status must pass as well.
 */
const isAccountStatus = (answer: unknown): answer is AccountStatus => isRecord(answer) && 'authenticated' in answer;

/**
 * The signs are decoration next to a label, so screen readers skip them.
 */
const sign = (text: string) => element('span', { 'aria-hidden': 'true' }, text);
