/*
 * Runs the account service against a local server that is started anew for each test, with a
 * session file in a temporary folder and a desktop kept in memory. A test signs in, steers the
 * server's answer for one route, moves the clock, and then reads the returned state, the requests
 * the server counted and the files on disk. Calling start() again plays a restart: the new service
 * shares nothing with the old one but the files, the clock, the server and the keychain. Gates
 * hold an answer back, so that a sign-in, a sign-out or a timeout can overtake it.
 */
import { existsSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { demoAccount, type LocalServer, startLocalServer } from '../../../../tools/local-server/local-server.ts';
import { createMemoryDesktop } from '../../../desktop/memory.fixture.ts';
import type { AccountState } from '../../../shared/records/account.ts';
import { createAccountService } from './account-service.ts';

const MINUTES = 60_000;

let folder: string;
let sessionPath: string;
let server: LocalServer;
let warnings: string[];
/**
 * The service reads its time from here, so a test lets minutes or weeks pass by adding to it.
 * Timers do not follow this clock.
 */
let clock: number;
let notices: AccountState[];
/**
 * One desktop serves all tests, which is why the keychain is switched on again before each of
 * them.
 */
const desktop = createMemoryDesktop();

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'ferlane-account-'));
  // The folder "profile" is not made here, so the first save has to create it.
  sessionPath = join(folder, 'profile', 'ferlane-session.enc');
  server = await startLocalServer();
  clock = Date.now();
  notices = [];
  warnings = [];
  desktop.control.keychain = true;
  // Keeps the output quiet and collects the text of each warning, so that a test can search it for
  // secrets.
  vi.spyOn(console, 'warn').mockImplementation((...parts) => warnings.push(parts.join(' ')));
});

afterEach(async () => {
  // The test for working offline has closed the server itself by now, so closing must bear a
  // second call.
  await server.close();
  rmSync(folder, { recursive: true });
  vi.restoreAllMocks();
});

/** A program start on the same profile. */
const start = (origin = server.origin) =>
  createAccountService({
    origin,
    sessionPath,
    encryptSecurely: desktop.secureStorage.encrypt,
    decryptSecurely: desktop.secureStorage.decrypt,
    onChange: (state) => notices.push(state),
    now: () => clock,
  });

const signedIn = async () => {
  const service = start();
  expect(await service.login(demoAccount)).toMatchObject({ authenticated: true, message: '' });
  return service;
};

/**
 * Counts from the start of the test, because the list of requests belongs to the server made for
 * it.
 */
const asked = (route: string) => server.requests.filter((request) => request.route === route).length;

/** A promise that the test fulfils itself. */
function gate() {
  // The executor of a promise runs at once, so "open" is already the real resolver when it is
  // returned.
  let open = () => {};
  const opened = new Promise<void>((resolve) => {
    open = resolve;
  });
  return { opened, open };
}

test('A sign-in is kept encrypted, for the owner only, and the next start is signed in at once', async () => {
  await signedIn();
  // The mask drops the file type from the mode: 0o100600 & 0o777 gives 0o600, reading and writing
  // for the owner alone.
  expect(statSync(sessionPath).mode & 0o777).toBe(0o600);
  // Latin-1 turns each byte into one character, so a token of 64 hex digits stored in plain text
  // could not hide behind a decoding error.
  expect(readFileSync(sessionPath).toString('latin1')).not.toMatch(/[0-9a-f]{64}/);

  // This service starts with an empty memory: whatever it knows comes from the files and from the
  // check with the server.
  const next = start();
  expect(await next.restore()).toMatchObject({ authenticated: true, offline: false });
  expect(next.status().account?.email).toBe(demoAccount.email);
});

// A missing session file is the normal first start, not a failure. Without a token there is
// nothing to check, hence no request.
test('A first start asks nobody and says to log in', async () => {
  expect(await start().restore()).toMatchObject({ authenticated: false, message: 'Log in to use Ferlane.' });
  expect(server.requests).toEqual([]);
});

test.each([
  ['someone', 'Email or password is incorrect.'],
  ['suspended', 'Your account is suspended. Please contact Ferlane.'],
  ['limited', 'Too many attempts. Please wait ten minutes and try again.'],
  ['disabled', 'Desktop login is not enabled yet.'],
])('The server refuses the account "%s": %s', async (name, message) => {
  const service = start();
  // The part before the @ selects the refusal. Each text differs from the general login failure,
  // so it also shows that these refusals count as safe to display.
  const state = await service.login({ email: `${name}@ferlane.example`, password: 'x' });
  expect(state).toMatchObject({ authenticated: false, busy: false, message });
  expect(existsSync(sessionPath)).toBe(false);
});

test.each([
  ['no @', 'demo.ferlane.example', 'x'],
  ['no dot in the domain', 'demo@ferlane', 'x'],
  ['two @', 'de@mo@ferlane.example', 'x'],
  ['255 characters', `${'a'.repeat(239)}@ferlane.example`, 'x'],
  ['no password', demoAccount.email, ''],
  ['a password of 4,097 characters', demoAccount.email, 'x'.repeat(4097)],
])('Nothing is sent for an address or password that cannot be one: %s', async (_case, email, password) => {
  expect(await start().login({ email, password })).toMatchObject({ message: 'Enter your email address and password.' });
  expect(server.requests).toEqual([]);
});

const CANNOT_LOG_IN = 'Unable to log in. Check your connection and device keychain, then retry.';

test('A locked keychain stops the sign-in before the password leaves the computer', async () => {
  // The sign-in first encrypts a trial text. With the keychain off that step rejects, and the
  // request with the password is not reached.
  desktop.control.keychain = false;
  expect(await start().login(demoAccount)).toMatchObject({ message: CANNOT_LOG_IN });
  expect(server.requests).toEqual([]);
});

test.each([
  ['no answer', { cutAfter: 0 }],
  ['nonsense', { body: '<html>' }],
  ['a session that is none', { body: '{"session_token":"short","account":{}}' }],
  ['another address', { redirect: '/elsewhere' }],
])('A sign-in answered with %s fails and loses nothing', async (_case, behaviour) => {
  // The four answers fail at different points: no reply, a reply that is no JSON, a token that is
  // not 64 hex digits, and a redirect. All end in the same general message.
  server.steer('login', behaviour);
  const service = start();
  expect(await service.login(demoAccount)).toMatchObject({ authenticated: false, message: CANNOT_LOG_IN });
  // Takes back the steering. The same service must then sign in, which shows that the failure left
  // no state behind that blocks a new try.
  server.behave();
  expect(await service.login(demoAccount)).toMatchObject({ authenticated: true });
  // A warning may contain no mail address, token or server address. Without any warnings the loop
  // passes as well.
  for (const warning of warnings) expect(warning).not.toMatch(/@|ferlane-demo|[0-9a-f]{64}|127\.0\.0\.1/);
});

test('A session whose account is not in order is ended on the server again', async () => {
  // The token has the right form, so the sign-in gets past it and fails on the incomplete account.
  // By then the server has opened a session that nobody will use, and the service must end it.
  const token = 'a'.repeat(64);
  server.steer('login', { body: JSON.stringify({ session_token: token, account: { account_id: 'demo' } }) });
  expect(await start().login(demoAccount)).toMatchObject({ message: CANNOT_LOG_IN });
  expect(asked('logout')).toBe(1);
});

test('Without the server the program goes on offline until the session expires, also after a restart', async () => {
  const service = await signedIn();
  await server.close();
  // The account confirmed at sign-in is still in memory and has not expired, so a failed check
  // turns into working offline.
  expect(await service.refresh()).toMatchObject({ authenticated: true, offline: true });
  await expect(service.authorizedGet('dictionaries/manifest')).rejects.toThrow(
    'You are offline. Reconnect to the internet before downloading dictionaries.',
  );

  // After the restart the account has to come from the snapshot on disk, as the server is still
  // closed.
  const next = start();
  expect(await next.restore()).toMatchObject({ authenticated: true, offline: true });
  // 31 days are past the expiry of the demo account. The next line sees this without a new check,
  // because validity is worked out from the clock at each question.
  clock += 31 * 24 * 60 * MINUTES;
  expect(next.isAuthenticated()).toBe(false);
  expect(await start().restore()).toMatchObject({
    authenticated: false,
    message: 'Ferlane needs an internet connection. Connect and try again.',
  });
});

test('An overloaded server never ends a session; nonsense and a suspension lock but keep it', async () => {
  const service = await signedIn();
  // A 502 is a passing failure, so it is treated like a lost connection and the account stays
  // usable.
  server.steer('session', { status: 502, body: '<html>' });
  expect(await service.refresh()).toMatchObject({ authenticated: true, offline: true });
  // A 404 is neither passing nor a refusal of the session: the account is locked, while the token
  // stays for the next try.
  server.steer('session', { status: 404, body: '<html>' });
  expect(await service.refresh()).toMatchObject({
    authenticated: false,
    message: 'Ferlane returned an invalid response. Please retry.',
  });
  server.steer('session', { status: 403, code: 'account_suspended' });
  expect(await service.refresh()).toMatchObject({ message: 'Your account is suspended. Please contact Ferlane.' });
  // Nobody logs in again before this last refresh. It succeeds because the token outlived both
  // locks.
  server.behave();
  expect(await service.refresh()).toMatchObject({ authenticated: true, offline: false });
});

test('A session that the server no longer knows is removed', async () => {
  const service = await signedIn();
  // The check is now answered with 401, the one status on which a check drops the token and
  // deletes both files.
  server.expireSessions();
  expect(await service.refresh()).toMatchObject({ authenticated: false, message: 'Please log in again.' });
  expect(existsSync(sessionPath)).toBe(false);
  expect(existsSync(`${sessionPath}.account`)).toBe(false);
});

test('A late refusal of an old session leaves the new one alone', async () => {
  const service = await signedIn();
  // The gate keeps both refusals on the way until the new sign-in is complete.
  const { opened, open } = gate();
  server.steer('session', { status: 401, code: 'invalid_session', waitFor: opened });
  server.steer('bug-report', { status: 401, code: 'invalid_session', waitFor: opened });
  const refreshed = service.refresh();
  const reported = service.sendBugReport({ message: 'Hello' });
  // As a session is held, this signs out first. Both steps begin a new generation, so the two
  // requests above now belong to an old one.
  await service.login(demoAccount);
  open();
  await refreshed;
  // The caller still hears of the refusal, but it must not lock the session that has taken over.
  await expect(reported).rejects.toMatchObject({ status: 401, code: 'invalid_session' });
  expect(service.status()).toMatchObject({ authenticated: true, message: '' });
  server.behave();
  // A late removal of the files would go unnoticed in memory, so a fresh start checks the disk
  // too.
  expect(await start().restore()).toMatchObject({ authenticated: true });
});

test('A refused bug report of the present session locks it', async () => {
  const service = await signedIn();
  server.expireSessions();
  await expect(service.sendBugReport({ message: 'Hello' })).rejects.toThrow('Please log in again.');
  // The refusal reaches the caller as an error and the windows as a changed state.
  expect(service.status()).toMatchObject({ authenticated: false, message: 'Please log in again.' });
});

test('After the computer slept, all who ask share one check of the session, also of one that has run out', async () => {
  const service = await signedIn();
  // Six minutes are longer than the five for which a confirmation counts, so the session needs a
  // new check although it has not expired.
  clock += 6 * MINUTES;
  expect(service.isAuthenticated()).toBe(false);
  expect(await Promise.all([service.confirmSession(), service.confirmSession()])).toEqual([true, true]);
  expect(asked('session')).toBe(1);
  clock += 31 * 24 * 60 * MINUTES;
  // Both callers share the second check, which cannot revive an expired session. After the
  // sign-out below no account is held, so the third question sends nothing and the count stays at
  // 2.
  expect(await Promise.all([service.confirmSession(), service.confirmSession()])).toEqual([false, false]);
  await service.logout();
  expect(await service.confirmSession()).toBe(false);
  expect(asked('session')).toBe(2);
});

test('A server that keeps silent after the computer slept does not hold up the work', async () => {
  const service = await signedIn();
  const { opened, open } = gate();
  server.steer('session', { waitFor: opened });
  clock += 6 * MINUTES;
  // Replaces setTimeout alone, since the request to the local server still needs the real event
  // loop. It must come before confirmSession, which sets its timer at once.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  const confirmed = service.confirmSession();
  await vi.advanceTimersByTimeAsync(3000);
  vi.useRealTimers();
  expect([await confirmed, service.isAuthenticated(), service.isOnline()]).toEqual([true, true, false]);
  // The check was not cancelled by the timeout. Its late answer brings the service back online.
  open();
  expect(await service.refresh()).toMatchObject({ authenticated: true, offline: false });
});

test('A server that keeps silent at the start keeps out only whom it never let in, and may still end the session', async () => {
  await signedIn();
  const { opened, open } = gate();
  server.steer('session', { status: 401, code: 'invalid_session', waitFor: opened });
  // The pending promise is returned inside an object: returned bare, the async function would wait
  // for it, and the second case below would hang before its gate opens.
  const restoredAfterSilence = async () => {
    const service = start();
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    const restored = service.restore();
    // The token is read from disk before the timer is set. Advancing the time earlier would move
    // nothing, and the start would then wait for good.
    await vi.waitFor(() => expect(vi.getTimerCount()).toBe(1));
    await vi.advanceTimersByTimeAsync(3000);
    vi.useRealTimers();
    return { service, restored };
  };
  const { service, restored } = await restoredAfterSilence();
  expect(await restored).toMatchObject({ authenticated: true, offline: true });
  // Without the snapshot no earlier confirmation is known, so the next start has to wait for the
  // server's word instead of going offline.
  rmSync(`${sessionPath}.account`);
  const unknown = await restoredAfterSilence();
  open();
  expect(await unknown.restored).toMatchObject({ authenticated: false, message: 'Please log in again.' });
  // The first service was let in offline, but its check was still running and the released 401
  // ends its session too.
  expect(await service.refresh()).toMatchObject({ authenticated: false });
});

test('A sign-out during a check wins, and removes what was saved', async () => {
  const service = await signedIn();
  const { opened, open } = gate();
  server.steer('session', { waitFor: opened });
  const refreshed = service.refresh();
  await service.logout();
  // The answer arrives after the sign-out and confirms the account, yet it must neither sign in
  // again nor write a snapshot.
  open();
  expect(await refreshed).toMatchObject({ authenticated: false, message: 'Log in to use Ferlane.' });
  expect(existsSync(sessionPath)).toBe(false);
});

test('A saved session that cannot be read is kept for a later try', async () => {
  await signedIn();
  const locked = 'Unable to unlock your saved session. Log in again or unlock your device keychain.';
  const service = start();
  desktop.control.keychain = false;
  expect(await service.restore()).toMatchObject({ authenticated: false, message: locked });
  // The failed try left no token in memory, so the same service reads the file once more and now
  // succeeds.
  desktop.control.keychain = true;
  expect(await service.restore()).toMatchObject({ authenticated: true, message: '' });
  // A damaged file looks the same to the service as a locked keychain, so it is kept as well.
  writeFileSync(sessionPath, 'damaged');
  expect(await start().restore()).toMatchObject({ authenticated: false, message: locked });
  expect(existsSync(sessionPath)).toBe(true);
});

test('Generation requests pass on the server’s reason and refuse unknown actions', async () => {
  const service = await signedIn();
  expect(await service.generationRequest('heartbeat')).toEqual({});
  server.steer('ai/submit', { status: 503, code: 'generation_unconfigured' });
  await expect(service.generationRequest('submit')).rejects.toMatchObject({
    message: 'Metadata generation is not configured yet.',
    code: 'generation_unconfigured',
    status: 503,
    transient: true,
  });
  // The action becomes part of the route, and "ai/../logout" could lead to another one. The list
  // of known actions stops it before a request is made.
  await expect(service.generationRequest('../logout')).rejects.toThrow('Invalid generation action.');
  await service.logout();
  await expect(service.generationRequest('heartbeat')).rejects.toThrow('Log in before generating metadata.');
});

test('Every change is told, with the sign-in shown as running', async () => {
  await signedIn();
  // Without an earlier session there is no sign-out to report. The second notice comes after the
  // busy mark is cleared, and adopting the account sends none of its own.
  expect(notices.map(({ message, busy, authenticated }) => [message, busy, authenticated])).toEqual([
    ['Logging in…', true, false],
    ['', false, true],
  ]);
});
