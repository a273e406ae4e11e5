/*
 * Builds the card for an agency that is reached through a signed-in browser session instead of a
 * typed password. Each button runs its action through one wrapper, which disables it meanwhile and
 * turns a rejection into a message. All texts go through show, which also decides whether signing
 * in or signing out is offered. The owner calls refresh to load the stored state; after that the
 * buttons keep the card and the shared connections up to date.
 */
import type { BrowserSessionStatus, ConnectionTest } from '../../../../shared/records/agency.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText } from '../../../../shared/values.ts';
import type { WorkspaceContext } from '../../../runtime/context.ts';
import { element } from '../../../runtime/elements.ts';
import type { Connections } from './agency-connections.ts';
import { type CardState, createStatusLine, type MakeCard } from './connection-card.ts';
import { actionButton, actions } from './connection-form.ts';
import type { ConnectionCard } from './credential-card.ts';

/** An agency whose web site keeps the user signed in. */
interface SessionCardOptions {
  agency: string;
  id: string;
  title: string;
  help: string;
  signIn: string;
  texts: {
    waiting: string;
    checking: string;
    notOpened: string;
    notChecked: string;
    cleared: string;
  };
  getStatus(): Promise<BrowserSessionStatus>;
  login(): Promise<ConnectionTest>;
  check(): Promise<BrowserSessionStatus>;
  clear(): Promise<unknown>;
  /** Runs before a session that is there is shown. */
  whenSignedIn?(): Promise<void>;
  /** Stands above the buttons. */
  before?: Node[];
}

const SIGN_IN_REQUIRED = ui('Sign in required');
const SIGNED_IN = ui('Signed in');
const SUCCESS_MS = 2000;

/** Signs in and out in a window of the agency's own. */
export function createSessionCard(
  { bindings }: Pick<WorkspaceContext, 'bindings'>,
  connections: Connections,
  makeCard: MakeCard,
  options: SessionCardOptions,
): ConnectionCard {
  // The empty default lets the code below await whenSignedIn without asking whether it was given.
  const { agency, texts, whenSignedIn = async () => {} } = options;
  const status = createStatusLine(ui('Checking session…'));
  // The handler may name its own button, because it runs on a click, long after the constant is
  // set.
  const signIn = actionButton(options.signIn, () => void during(signIn, texts.notOpened, runLogin));
  const check = actionButton(ui('Check session'), () => void during(check, texts.notChecked, runCheck));
  const signOut = actionButton(ui('Sign out'), () => void during(signOut, ui('Could not sign out'), runLogout));

  // The saved state offers signing out, and all others, including waiting and errors, offer
  // signing in. The two buttons are thus never visible together.
  function show(text: string, state: CardState = ''): void {
    status.show(text, state);
    signOut.hidden = state !== 'saved';
    signIn.hidden = state === 'saved';
  }

  /** One run of a button at a time; a failure without words gets these. */
  async function during(button: HTMLButtonElement, failure: string, run: () => Promise<void>): Promise<void> {
    button.disabled = true;
    try {
      await run();
    } catch (error) {
      show(errorText(error) || failure, 'error');
    }
    // Reached after a failure too, since the catch above ends the error there.
    button.disabled = false;
  }

  async function runLogin(): Promise<void> {
    show(texts.waiting, 'checking');
    const answer = await options.login();
    // A login that was not completed comes back as an answer without ok; a rejected call goes to
    // the wrapper instead.
    if (answer.ok) {
      // Awaited before the session is shown: if it fails, the card shows that error and
      // connections is not told of a success.
      await whenSignedIn();
      show(SIGNED_IN, 'saved');
      connections.connected(agency);
      bindings.showMoveToast(ui('Login successful'), SUCCESS_MS, 'login-success-toast');
    } else {
      show(answer.error || ui('Sign-in incomplete'), 'error');
      connections.refresh();
    }
  }

  async function runCheck(): Promise<void> {
    show(texts.checking, 'checking');
    const { configured, error } = await options.check();
    if (configured) await whenSignedIn();
    // An error goes before configured, so a session that exists but could not be confirmed is not
    // shown as signed in.
    if (error) show(error, 'error');
    else if (configured) show(SIGNED_IN, 'saved');
    else show(SIGN_IN_REQUIRED);
    connections.refresh();
  }

  async function runLogout(): Promise<void> {
    await options.clear();
    show(SIGN_IN_REQUIRED);
    connections.changed(agency);
    bindings.showMoveToast(texts.cleared);
  }

  // Handles its own failures, as it does not run through a button. It reads what is stored without
  // testing it, so the text asks the user to check, and connections is not refreshed.
  async function refresh(): Promise<void> {
    try {
      const { configured, error } = await options.getStatus();
      if (configured) await whenSignedIn();
      if (error) show(error, 'error');
      else if (configured) show(ui('Session saved · check to verify'), 'saved');
      else show(SIGN_IN_REQUIRED);
    } catch (error) {
      show(errorText(error) || texts.notChecked, 'error');
    }
  }

  // Sets the buttons as well as the text: signing out stays hidden until a session is known.
  show(ui('Checking session…'));
  const { id, title, help, before = [] } = options;
  const controls = element('div', { className: 'connection-form' }, ...before, actions(signIn, check, signOut));
  return { card: makeCard({ id, agency, title, status }, element('p', {}, help), controls), refresh };
}
