/*
 * Holds one session with the server and decides from it whether the program may work, online or
 * offline. The token, the last confirmed account and the time of that confirmation live in
 * variables shared by all methods, and the state shown outside is worked out from them at each
 * question. A restore or a sign-in supplies the token, a check confirms it, and requests that need
 * the server first pass through requireOnline. Sign-ins and sign-outs can overtake a running
 * request, so code that continues after waiting asks whether its generation is still the present
 * one before it changes anything.
 */
import type { AccountRecord, AccountState } from '../../../shared/records/account.ts';
import { OFFLINE_MESSAGE } from '../../../shared/translation/login-strings.ts';
import { ui } from '../../../shared/ui.ts';
import { errorText, isRecord } from '../../../shared/values.ts';
import { settledWithin } from '../../platform/settled-within.ts';
import { createAccountClient } from './account-client.ts';
import { AccountError, failureOf } from './account-error.ts';
import { isUnexpired, validateAccount } from './account-record.ts';
import { readCredentials } from './credentials.ts';
import { createSessionFiles } from './session-files.ts';
import type { AccountService } from './types.ts';

/** A confirmation by the server counts this long. */
const CONFIRMED_MS = 5 * 60_000;
/** A server that keeps silent for longer must not hold up the work: it counts as out of reach. */
export const PATIENCE_MS = 3000;
const SIGNED_OUT = 'Log in to use Ferlane.';

/**
 * The action is put into the route as it is, so only these names may pass.
 */
const generationActions = ['submit', 'get', 'list', 'ack', 'timings', 'limits', 'batch', 'batch-timings', 'heartbeat'];

interface Dependencies {
  /** Ferlane's server, for example "https://ferlane.example". */
  origin: string;
  sessionPath: string;
  /**
   * A rejection stops a sign-in before anything is sent.
   */
  encryptSecurely(text: string): Promise<Buffer>;
  /**
   * A rejection leaves the saved file in place, so that a later restore can try again.
   */
  decryptSecurely(data: Buffer): Promise<string>;
  onChange?(state: AccountState): void;
  fetchImpl?: typeof fetch;
  now?(): number;
}

export function createAccountService(dependencies: Dependencies): AccountService {
  const { origin, encryptSecurely, onChange = () => {}, fetchImpl = fetch, now = Date.now } = dependencies;
  const client = createAccountClient({ origin, fetchImpl });
  const files = createSessionFiles(dependencies);

  // Can be set while the account is null: a locked session keeps its token, and a later refresh
  // may unlock it.
  let token: string | null = null;
  let account: AccountRecord | null = null;
  // Milliseconds, and 0 as long as nothing is confirmed, which is far too old to count as fresh.
  let verifiedAt = 0;
  // Set when a check fails in passing or stays silent. The account then stays usable until it
  // expires, without a fresh confirmation.
  let isUnreachable = false;
  let message = SIGNED_OUT;
  let isLoggingIn = false;
  // The check now running, or null. Callers join it, and restore reads it to see whether the
  // server is still silent.
  let refreshing: Promise<AccountState> | null = null;
  // Every sign-in and sign-out begins a new generation; what an older one still brings is dropped.
  let generation = 0;

  const isValid = () => token !== null && account !== null && isUnexpired(account, now());
  // The end is excluded: after 299,999 ms a confirmation still counts, after 300,000 ms it no
  // longer does.
  const isFresh = () => now() - verifiedAt < CONFIRMED_MS;
  const isOnline = () => isValid() && !isUnreachable && isFresh();
  // Confirmed six minutes ago, a session is not authenticated while the server counts as
  // reachable, since it should be asked again. Marked unreachable, the same session is
  // authenticated but not online.
  const isAuthenticated = () => isValid() && (isUnreachable || isFresh());
  const status = (): AccountState => {
    const authenticated = isAuthenticated();
    return {
      authenticated,
      account: authenticated ? account : null,
      message,
      busy: isLoggingIn,
      offline: authenticated && !isOnline(),
    };
  };

  /** True for as long as nobody has signed in or out since. */
  const thisGeneration = () => {
    // Started in generation 4, the returned function answers true until a sign-in or sign-out
    // makes it 5.
    const started = generation;
    return () => generation === started;
  };
  const say = (text: string) => {
    message = text;
    onChange(status());
  };
  // Changes the state without telling anybody. Callers report it themselves, a sign-in only once
  // it is no longer busy.
  const adopt = (confirmed: AccountRecord) => {
    account = confirmed;
    verifiedAt = now();
    isUnreachable = false;
    message = '';
  };
  // Takes the account away but leaves the token and the files. Whoever ends the session for good
  // clears those as well.
  const lock = (text: string) => {
    account = null;
    verifiedAt = 0;
    isUnreachable = false;
    say(text);
  };
  const goOffline = () => {
    isUnreachable = true;
    say(OFFLINE_MESSAGE);
  };
  const saveSnapshot = async (isCurrent: () => boolean) => {
    if (account) await files.writeSnapshot({ account, verifiedAt }, isCurrent);
  };
  // A failed request is ignored, so signing out also works without a connection.
  const endOnServer = (ended: string) => client.post('logout', { token: ended }).catch(() => {});

  async function restore(): Promise<AccountState> {
    // A session is held already, or about to come.
    if (token || isLoggingIn) return refresh();
    const isCurrent = thisGeneration();
    try {
      const saved = await files.readToken();
      if (!isCurrent()) return status();
      token = requireToken(saved);
    } catch (error) {
      if (!isCurrent()) return status();
      token = null;
      // No file means that nobody is signed in. Any other failure, such as a locked keychain or
      // damaged content, keeps the file and says so.
      const isMissing = error instanceof Error && 'code' in error && error.code === 'ENOENT';
      lock(
        isMissing ? SIGNED_OUT : 'Unable to unlock your saved session. Log in again or unlock your device keychain.',
      );
      return status();
    }
    const check = refresh();
    // The limit ends the waiting, not the check, which may still confirm or end the session later.
    await settledWithin([check], PATIENCE_MS);
    const isSilent = () => isCurrent() && refreshing !== null;
    if (isSilent()) await recallAccount(isSilent);
    // Asked again because reading the snapshot took time, in which the answer may have come or
    // somebody may have signed out.
    if (isSilent() && isValid()) goOffline();
    // Whoever has a valid snapshot gets in offline after three seconds. Without one there is
    // nothing to rely on, so the start waits for the check itself.
    return isAuthenticated() ? status() : check;
  }

  async function refresh(): Promise<AccountState> {
    if (!token) return status();
    // Two callers at once cause one request. The field is cleared on failure too, or no later
    // check could ever start.
    refreshing ??= checkSession(token).finally(() => {
      refreshing = null;
    });
    return refreshing;
  }

  async function checkSession(held: string): Promise<AccountState> {
    const isCurrent = thisGeneration();
    let confirmed: AccountRecord;
    try {
      confirmed = validateAccount(await client.post('session', { token: held }), now());
    } catch (error) {
      if (isCurrent()) await settleFailedCheck(error, isCurrent);
      return status();
    }
    if (!isCurrent()) return status();
    adopt(confirmed);
    // Told before the snapshot is written, so that a slow disk does not delay the windows.
    onChange(status());
    await saveSnapshot(isCurrent);
    return status();
  }

  async function settleFailedCheck(error: unknown, isCurrent: () => boolean): Promise<void> {
    const failure = failureOf(error);
    // Passing failures go on offline, a 401 ends the session with its files, and the rest, such as
    // a 403 for a suspended account, locks it but keeps the token.
    if (failure.transient) {
      await continueOffline(isCurrent);
    } else if (failure.status === 401) {
      token = null;
      // Asked for before anybody is told, so that it comes before whatever a new sign-in writes.
      const removal = files.remove().catch(() => {});
      lock(errorText(error));
      await removal;
    } else {
      lock(errorText(error));
    }
  }

  /** The account that the server confirmed last, also before a restart. */
  async function recallAccount(isCurrent: () => boolean): Promise<void> {
    // What is in memory is at least as recent as the snapshot, so the disk is not read.
    if (account) return;
    const snapshot = await files.readSnapshot(now());
    // The old confirmation time comes along, so recalling an account does not make it look freshly
    // confirmed.
    if (snapshot && isCurrent()) ({ account, verifiedAt } = snapshot);
  }

  async function continueOffline(isCurrent: () => boolean): Promise<void> {
    await recallAccount(isCurrent);
    if (!isCurrent()) return;
    if (isValid()) goOffline();
    else lock('Ferlane needs an internet connection. Connect and try again.');
  }

  async function login(input: { email: string; password: string }): Promise<AccountState> {
    if (isLoggingIn) return status();
    const credentials = readCredentials(input);
    if (!credentials) {
      say('Enter your email address and password.');
      return status();
    }
    // Set before the first wait, so that a second sign-in returns at once and does not run beside
    // this one.
    isLoggingIn = true;
    if (token) await logout();
    // Needed without an earlier session too: a restore still reading the file must not put its old
    // token over the new one.
    generation++;
    const isCurrent = thisGeneration();
    say('Logging in…');
    try {
      await signIn(credentials, isCurrent);
    } catch (error) {
      // After a sign-out in the meantime its own message stands, and this failure is not shown.
      if (isCurrent()) {
        message = failureOf(error).safeForLogin
          ? errorText(error)
          : 'Unable to log in. Check your connection and device keychain, then retry.';
      }
    }
    isLoggingIn = false;
    onChange(status());
    return status();
  }

  async function signIn(credentials: { email: string; password: string }, isCurrent: () => boolean): Promise<void> {
    // A keychain that cannot keep the session stops the sign-in before the password leaves the machine.
    await encryptSecurely('Ferlane');
    const answer = await client.post('login', { body: credentials });
    if (!isRecord(answer)) throw new Error('The answer is no record.');
    // Before this line there is no usable token to end. After it, each way out that does not keep
    // the session ends it on the server.
    const issued = requireToken(answer.session_token);
    let isKept = false;
    try {
      const confirmed = validateAccount(answer.account, now());
      // The file comes first, so a session that cannot be saved is not taken into memory either.
      // The generation is asked again after writing.
      if (isCurrent()) await files.writeToken(issued, isCurrent);
      if (isCurrent()) {
        token = issued;
        isKept = true;
        adopt(confirmed);
        await saveSnapshot(isCurrent);
      }
    } finally {
      if (!isKept) await endOnServer(issued);
    }
  }

  async function logout(): Promise<AccountState> {
    const ended = token;
    // All of this happens before the first wait, so no request can pick up the token and no
    // running check can bring the account back.
    generation++;
    token = null;
    const removal = files.remove();
    lock(SIGNED_OUT);
    const isCurrent = thisGeneration();
    await removal.catch(() => {
      if (isCurrent()) say('Signed out, but the saved session could not be removed. Check device storage permissions.');
    });
    // Comes last, so the session is gone locally however long the server takes.
    if (ended) await endOnServer(ended);
    return status();
  }

  /** The token for a request that needs the server, or a failure that says what is missing. */
  const requireOnline = (action: string): string => {
    if (token && isOnline()) return token;
    // An account and a token that merely lack a fresh confirmation also count as offline. After a
    // lock the account is null, and the text asks for a log-in instead.
    const isOffline = isUnreachable || (account !== null && token !== null);
    throw new AccountError(
      isOffline ? ui`You are offline. Reconnect to the internet before ${action}.` : ui`Log in before ${action}.`,
      { unsent: true, transient: isOffline },
    );
  };

  return {
    status,
    isAuthenticated,
    confirmSession: async () => {
      // Without an account, as after a sign-out, there is nothing to confirm and no request is
      // made.
      if (!isAuthenticated() && account) await settledWithin([refresh()], PATIENCE_MS);
      // The check did not settle in time or left the session unconfirmed. A valid account then
      // works on offline instead of waiting.
      if (!isAuthenticated() && isValid()) goOffline();
      return isAuthenticated();
    },
    isOnline,
    restore,
    refresh,
    login,
    logout,
    reportUploadResult: async (body) => {
      await client.post('upload-result', { body, token: requireOnline(ui('reporting upload results')) });
    },
    sendBugReport: async (body) => {
      const held = requireOnline(ui('sending a bug report'));
      const isCurrent = thisGeneration();
      try {
        // The await matters: a bare return would let the rejection pass by the catch below.
        return await client.post('bug-report', { body, token: held });
      } catch (error) {
        // A failure without a status, such as a lost connection, becomes 0 and does not lock.
        // Neither does a refusal of a session that has been replaced since.
        if (isCurrent() && [401, 403].includes(failureOf(error).status ?? 0)) lock(errorText(error));
        throw error;
      }
    },
    generationRequest: async (action, body = {}, { signal } = {}) => {
      if (!generationActions.includes(action)) throw new AccountError('Invalid generation action.');
      // After a long pause the confirmation is stale although the server may be there, so it is
      // asked once before the request is refused.
      if (!isOnline()) await refresh();
      const held = requireOnline(ui('generating metadata'));
      const isCurrent = thisGeneration();
      const answer = await client.post(`ai/${action}`, { body, token: held, signal });
      // The answer belongs to a session that has ended and must not reach the one that followed.
      if (!isCurrent()) throw new AccountError(ui('Session changed. Reconnect to your generation job.'));
      return answer;
    },
    authorizedGet: async (route, options) =>
      client.download(route, requireOnline(ui('downloading dictionaries')), options),
  };
}

/**
 * Accepts exactly 64 lower-case hex digits, both from the file and from the server. The error
 * leaves the value out, so that it cannot end up in a log.
 */
function requireToken(value: unknown): string {
  if (typeof value !== 'string' || !/^[0-9a-f]{64}$/.test(value)) throw new Error('This is no session token.');
  return value;
}
