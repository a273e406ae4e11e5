/*
 * Checks which windows the program shows as its session begins, ends or waits for its
 * dictionaries. The windows run on a desktop kept in memory, with a small account service whose
 * session a test switches directly or through change(), which also tells the windows. Tests then
 * compare the titles of the open windows and the last status sent to the login window. Requests
 * from pages go through the desktop's control, as if a window had sent them.
 */
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test, vi } from 'vitest';
import { createMemoryDesktop } from '../../../desktop/memory.fixture.ts';
import type { AccountState } from '../../../shared/records/account.ts';
import { createAccountWindows } from './account-windows.ts';
import type { AccountService, PrepareWorkspace } from './types.ts';

const appRoot = '/program';
const workspacePage = join(appRoot, 'src/renderer/index.html');

/** The program with an account service that a test switches on and off. */
function setUp({ prepareWorkspace = async () => ({ ready: true }) }: { prepareWorkspace?: PrepareWorkspace } = {}) {
  const desktop = createMemoryDesktop({ appRoot });
  const session = { authenticated: false, message: 'Log in to use Ferlane.' };
  const state = (): AccountState => ({ ...session, account: null, busy: false, offline: false });
  const change = (authenticated: boolean, message = '') => {
    Object.assign(session, { authenticated, message });
    // Plays the part of the service's notice. The constant is declared further down, which works
    // because nothing calls this before setUp has finished.
    accountWindows.changed(state());
    return state();
  };
  // Holds just the methods these tests reach, hence the cast. Calling another one would fail.
  const service = {
    status: state,
    isAuthenticated: () => session.authenticated,
    confirmSession: async () => session.authenticated,
    restore: vi.fn(async () => state()),
    refresh: async () => state(),
    // Accepts any input, even an empty address and password, so the tests here say nothing about
    // credentials.
    login: async () => change(true),
    logout: async () => change(false, 'Log in to use Ferlane.'),
  } as unknown as AccountService;
  const onLock = vi.fn();
  const accountWindows = createAccountWindows({
    ...desktop,
    appRoot,
    origin: 'https://ferlane.example',
    service,
    // The bare title "Ferlane" marks the workspace. Titles of the login window go on with a dash,
    // and the tests tell the two apart by that.
    openWorkspace: () => {
      void desktop.windows.create({ width: 1, height: 1, title: 'Ferlane' }).loadPage(workspacePage);
    },
    prepareWorkspace,
    onLock,
    getLanguage: () => 'nl',
  });
  const login = () => {
    // Takes the latest login window, also one that has been closed, so a test can still read what
    // was sent to it.
    const window = desktop.control.windows.findLast(({ title }) => title.startsWith('Ferlane — '));
    if (!window) throw new Error('There is no login window.');
    return window;
  };
  return {
    ...desktop,
    service,
    accountWindows,
    session,
    change,
    onLock,
    login,
    titles: () => desktop.windows.all().map((window) => (window as ReturnType<typeof login>).title),
    shown: () => login().sent.at(-1)?.args[0],
  };
}

/**
 * Waits one turn of the timers, in which pending promises run on. Needed because start() returns
 * while the preparation is still going.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

test('With a saved session the workspace opens after its preparation, and the login window goes', async () => {
  const program = setUp({
    prepareWorkspace: async ({ report }) => {
      report({ label: 'Language model', percent: 40 });
      // A preparation that returns nothing counts as ready, and the workspace opens.
      return undefined;
    },
  });
  // Set directly, without a notice, as a session that exists before the program starts.
  program.session.authenticated = true;
  await program.accountWindows.start();
  await settled();
  expect(program.titles()).toEqual(['Ferlane']);
  expect(program.control.hasQuit).toBe(false);
  // Searches all statuses sent, because the one with the progress need not be the last.
  expect(program.login().sent.map(({ args: [status] }) => status)).toContainEqual(
    expect.objectContaining({
      loading: true,
      stage: 'dictionaries',
      detail: { label: 'Language model', percent: 40 },
      language: 'nl',
    }),
  );
});

test('Signed out, the form shows; closing it quits', async () => {
  const program = setUp();
  await program.accountWindows.start();
  expect(program.shown()).toMatchObject({ loading: false, stage: 'session', message: 'Log in to use Ferlane.' });
  // With no workspace open, closing the form ends the program. In the test above the login window
  // went away without that, as the workspace had taken over.
  program.login().close();
  expect(program.control.hasQuit).toBe(true);
});

test('The end of a session stops the work, shows the login window and closes every other', async () => {
  const program = setUp();
  program.session.authenticated = true;
  await program.accountWindows.start();
  await settled();
  // A hidden worker window is open beside the workspace. It must go too, or work would continue
  // without a session.
  program.windows.create({ width: 1, height: 1, title: 'Worker', isFerlaneWorker: true, show: false });
  program.change(false, 'Please log in again.');
  expect(program.onLock).toHaveBeenCalledOnce();
  expect(program.titles()).toEqual(['Ferlane — Log in']);
  expect(program.shown()).toMatchObject({ message: 'Please log in again.' });
  expect(program.control.hasQuit).toBe(false);

  // A session that comes back opens the workspace again without a new start.
  program.change(true);
  await settled();
  expect(program.titles()).toEqual(['Ferlane']);
  // The program may take a while to quit, and asks the server all the time.
  program.app.quit();
  // While the program is quitting, the end of a session must not bring up a new login window.
  program.change(false, 'Please log in again.');
  expect(program.titles()).toEqual(['Ferlane']);
});

test('Without the dictionaries the workspace stays closed until a new try or another account', async () => {
  // Used up one by one: the start fails with a reason, the retry fails without one, and the new
  // sign-in succeeds.
  const outcomes = [{ ready: false, error: 'network' }, { ready: false }, { ready: true }];
  const program = setUp({ prepareWorkspace: async () => outcomes.shift() });
  program.session.authenticated = true;
  await program.accountWindows.start();
  await settled();
  expect(program.shown()).toMatchObject({ loading: true, stage: 'dictionaries-failed', detail: { error: 'network' } });

  expect(await program.control.request(program.login(), 'retryDictionaries')).toBe(true);
  await settled();
  // This outcome named no error, so the general "error" is shown in its place.
  expect(program.shown()).toMatchObject({ stage: 'dictionaries-failed', detail: { error: 'error' } });

  // The answer to the page is the bare account state. The stage reaches it through the status sent
  // to the window, checked in the next line.
  expect(await program.control.request(program.login(), 'logout')).not.toHaveProperty('stage');
  expect(program.shown()).toMatchObject({ loading: false, stage: 'session', detail: null });
  // The sign-in starts the third preparation, the one that is ready.
  await program.control.request(program.login(), 'login', { email: '', password: '' });
  await settled();
  expect(program.titles()).toEqual(['Ferlane']);
});

test('A session lost during the preparation, or a window closed meanwhile, opens no workspace', async () => {
  for (const leave of ['session', 'window']) {
    // Replaced by the real resolver when the preparation is called, so the test decides when it
    // ends.
    let finish = (_: undefined) => {};
    const program = setUp({
      prepareWorkspace: () =>
        new Promise((resolve) => {
          finish = resolve;
        }),
    });
    program.session.authenticated = true;
    await program.accountWindows.start();
    if (leave === 'session') program.change(false, 'Please log in again.');
    else program.login().close();
    // The preparation succeeds, but too late: the session or the window is gone, and its result
    // must not open anything.
    finish(undefined);
    await settled();
    // The login window is still the same one: its title keeps saying "Loading…", while its last
    // status already shows the form. With the window closed, none may appear.
    expect(program.titles()).toEqual(leave === 'session' ? ['Ferlane — Loading…'] : []);
    if (leave === 'session') expect(program.shown()).toMatchObject({ loading: false, message: 'Please log in again.' });
  }
});

test('Asked for without a window, the program opens the workspace or the login window, once', async () => {
  const program = setUp();
  program.session.authenticated = true;
  await program.accountWindows.start();
  await settled();
  program.windows.all()[0]?.close();
  // Two requests at the same moment must lead to one workspace, although both find no window open.
  await Promise.all([program.accountWindows.activate(), program.accountWindows.activate()]);
  expect(program.titles()).toEqual(['Ferlane']);
  program.windows.all()[0]?.close();
  // Changed without a notice, so activate has to ask for the session itself instead of relying on
  // what it knew before.
  program.session.authenticated = false;
  await program.accountWindows.activate();
  expect(program.titles()).toEqual(['Ferlane — Log in']);
});

test('Account requests are served to the program’s own pages only, sign-in to the login page only', async () => {
  const program = setUp();
  await program.accountWindows.start();
  const { control } = program;
  const window = program.login();
  // Builds the sender of a request: the same window each time, with the page and the kind of frame
  // chosen by the test.
  const from = (file: string, isMainFrame = true) => ({ window, isMainFrame, url: pathToFileURL(file).href });
  const updatePage = join(appRoot, 'src/renderer/updates/index.html');

  expect(await control.request(from(workspacePage), 'getAccountStatus')).toMatchObject({ stage: 'session' });
  await expect(control.request(from(workspacePage, false), 'getAccountStatus')).rejects.toThrow(
    'Invalid account request.',
  );
  // This page lies in the program's folder as well, but that alone does not give it access to the
  // account.
  await expect(control.request(from(updatePage), 'status')).rejects.toThrow('Invalid account request.');
  // The workspace page may ask for the status, as above, but may not send a sign-in.
  await expect(control.request(from(workspacePage), 'login', {})).rejects.toThrow('Use the login window.');
  // Every plain object inherits "toString", so looking up the link by name without care would find
  // something. Just the named links may pass.
  await expect(control.request(window, 'website', 'toString')).rejects.toThrow('Invalid account link.');
  await control.request(window, 'retry');
  // Once for the start and once for the retry.
  expect(program.service.restore).toHaveBeenCalledTimes(2);
  // The page sends the name of a link, and the address is put together on this side from the
  // origin.
  await control.request(window, 'website', 'register');
  expect(control.opened.links).toEqual(['https://ferlane.example/account-2/?ferlane_register=1#register']);
});
