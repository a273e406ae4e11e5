/*
 * Checks the way into the program: signing in, a second launch, a server that fails or refuses, a
 * keychain that cannot be used and updates offered before the login. The computer brings its own
 * account server, which the tests steer, and whose requests they count. The first two tests start
 * from a signed-in workspace; the others open a computer themselves and keep it in a shared
 * variable for the hook to close.
 */
import { afterEach, expect, test } from 'vitest';
import { type Computer, LOGIN, openComputer, shareWorkspace, signIn } from './support/signed-in.ts';

const openWorkspace = shareWorkspace();
let computer: Computer;
afterEach(() => computer?.close());

test('a user signs in once, and a second launch only brings the window forward', async () => {
  // This local name hides the shared variable, so the hook does not close the computer that came
  // with the workspace.
  const { computer, ...first } = await openWorkspace();
  // Not attached to, because this launch is expected to end by itself with 0 while the first one
  // keeps its page.
  const second = await computer.start({ attach: false });
  expect(await second.ended).toBe(0);
  expect(first.page.isClosed()).toBe(false);
  await first.program.stop();
  const { program, page } = await computer.openWorkspace();
  // Counted over all three launches: the last one is signed in without a new login request.
  expect(computer.server.requests.filter(({ route }) => route === 'login')).toHaveLength(1);
  expect(await page.evaluate('ferlane.getAccountStatus().then((status) => status.authenticated)')).toBe(true);
  // Address, password and any run of 64 hexadecimal digits have to stay out of the output.
  expect(program.output()).not.toMatch(/demo@|ferlane-demo|[0-9a-f]{64}/);
});

test('offline the work goes on; a refused session brings the login window back', async () => {
  const { computer, program, page } = await openWorkspace();
  // A 503 says that the server is unwell, not that the session is refused, so the user stays
  // signed in and counts as offline.
  computer.server.steer('session', { status: 503 });
  const refresh = 'ferlane.refreshAccount().then(({ authenticated, offline }) => ({ authenticated, offline }))';
  expect(await page.evaluate(refresh)).toEqual({ authenticated: true, offline: true });
  expect(await page.evaluate('ferlane.getAddedFolders()')).toEqual([]);
  computer.server.behave();
  computer.server.expireSessions();
  // The refusal closes this page, possibly before the call returns, so its failure is ignored and
  // the login window is awaited instead.
  await page.evaluate('ferlane.refreshAccount()').catch(() => {});
  const login = await program.page(LOGIN);
  await login.waitForSelector('input[type=email]');
  await expect.poll(() => page.isClosed()).toBe(true);
  await program.stop();
});

test('each refusal has its message, and the typed address stays', async () => {
  computer = await openComputer();
  const program = await computer.start();
  const page = await program.page(LOGIN);
  // The default password is a wrong one. The button is enabled again once the attempt is over, and
  // only then is the message read.
  const attempt = async (email: string, password = 'x') => {
    await signIn(page, { email, password });
    await page.waitForSelector('#log-in:not([disabled])');
    return page.innerText('#message');
  };
  expect(await attempt('demo@ferlane.example')).toBe('Email or password is incorrect.');
  expect(await attempt('suspended@ferlane.example')).toContain('suspended');
  // An HTML page stands in for the answer that the login expects. The right password makes sure
  // that the message is about this and not about the credentials.
  computer.server.steer('login', { body: '<html>busy</html>' }, 1);
  expect(await attempt('demo@ferlane.example', 'ferlane-demo')).not.toContain('Loading');
  expect(await page.inputValue('input[type=email]')).toBe('demo@ferlane.example');
  await computer.server.close();
  expect(await attempt('demo@ferlane.example', 'ferlane-demo')).toMatch(/server|connect|internet/i);
});

test.each(['none', 'locked'] as const)('keychain %s: no session is kept, and the user is told', async (keychain) => {
  computer = await openComputer();
  const program = await computer.start({ keychain });
  const page = await program.page(LOGIN);
  await signIn(page);
  // Either word will do; if neither appears in the message, the wait times out and the test fails.
  await page.waitForFunction(() => /keychain|secure/i.test(document.querySelector('#message')?.textContent ?? ''));
});

test('an optional update can be put off, a required one stops the start', async () => {
  const installer = Buffer.alloc(1000, 1);
  computer = await openComputer({ update: { version: '99.0.0', installer } });
  const program = await computer.start();
  const offer = await program.page('updates/index.html');
  await offer.click('#later');
  await program.page(LOGIN);
  await program.stop();
  // Closed by hand, since the variable is about to be overwritten and the hook would reach only
  // the second computer.
  await computer.close();

  // The minimum version turns the same update into a required one: the button for later is hidden,
  // and quitting is a regular end with 0.
  computer = await openComputer({ update: { version: '99.0.0', minimumVersion: '98.0.0', installer } });
  const stopped = await computer.start();
  const requirement = await stopped.page('updates/index.html');
  await requirement.waitForSelector('#download:visible');
  expect(await requirement.isVisible('#later')).toBe(false);
  // Quitting can take the page away before the click has reported back, so only the exit code
  // decides.
  await requirement.click('#quit').catch(() => {});
  expect(await stopped.ended).toBe(0);
});
