/*
 * Tests the agency connections through their page handlers, from trying a login to saving,
 * checking, using and removing it. startConnections builds the object under test from an in-memory
 * desktop, a test library and a profile folder made new for each test, and its ask calls the
 * handlers as a page would. Two groups talk to FTPS and SFTP servers started once for the whole
 * run, and are skipped where canServe is false; the other tests bring small servers of their own,
 * replace the portals or expect no connection. The order inside a test matters, because a save is
 * accepted or refused by what was tested before it.
 */
import { generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { type AddressInfo, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Client } from 'basic-ftp';
import ssh2 from 'ssh2';
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { type FileServer, startFileServer } from '../../../../tools/agency-servers/file-server.ts';
import { createMemoryDesktop } from '../../../desktop/memory.fixture.ts';
import type { CustomAgencyLogin, ServerLogin } from '../../../shared/records/agency.ts';
import type { Connect } from '../../integrations/transports/connect.ts';
import { createConnect } from '../../integrations/transports/connect.ts';
import { canServe, startTestServers, type TestServers } from '../../integrations/transports/servers.fixture.ts';
import { openTestLibrary, sampleAsset, type TestLibrary } from '../../persistence/library.fixture.ts';
import { createSecureStorage } from '../../security/secure-storage.ts';
import type { PortalSessions } from '../portals/types.ts';
import { createAgencyConnections } from './agency-connections.ts';

/**
 * The blanks at both ends are part of the password. They show that it is sent and saved as typed,
 * while user name and host are tidied.
 */
const PASSWORD = ' pass word ';
const folder = mkdtempSync(join(tmpdir(), 'ferlane-agencies-'));
/**
 * Stays undefined where canServe is false, which is why the shared helpers reach it with "?.".
 */
let servers: TestServers;
let library: TestLibrary;
let userData = '';

beforeAll(async () => {
  // mkdtempSync makes a folder that only its owner can enter; 0o755 lets other accounts pass
  // through to what lies below.
  chmodSync(folder, 0o755);
  if (canServe) servers = await startTestServers({ password: PASSWORD });
});
beforeEach(() => {
  library = openTestLibrary();
  userData = mkdtempSync(join(folder, 'profile-'));
});
afterEach(() => {
  vi.useRealTimers();
  library.close();
});
afterAll(async () => {
  await servers?.stop();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Stands in for the portal functions a test does not replace, so that an unexpected call to one
 * ends in an error.
 */
const notCalled = () => Promise.reject(new Error('Not expected here.'));

/**
 * Two calls within one test share the library and the profile folder, so the second finds what the
 * first has saved. Without a connect of its own a test uses the shared servers, and fails on
 * connecting if there are none.
 */
function startConnections({ portals = {}, connect }: { portals?: Partial<PortalSessions>; connect?: Connect } = {}) {
  const { app, secureStorage, control } = createMemoryDesktop();
  const log: string[] = [];
  const whenConnected = vi.fn();
  const hideLogin = vi.fn();
  const connections = createAgencyConnections({
    ...createSecureStorage(app, secureStorage),
    userData,
    getDatabase: () => library.library,
    // Keeps event and details as text, so that a test can search the whole log for a password.
    uploadLog: (_level, event, details) => log.push(`${event} ${JSON.stringify(details)}`),
    hideLogin,
    isUploadingTo: async () => false,
    whenConnected,
    connect: connect ?? servers?.connect ?? (() => expect.unreachable()),
    portals: {
      loginAdobeBrowser: notCalled,
      checkAdobeBrowserSession: notCalled,
      clearAdobeBrowserSession: notCalled,
      loginAmazingAerialBrowser: notCalled,
      checkAmazingAerialBrowserSession: notCalled,
      clearAmazingAerialBrowserSession: notCalled,
      testGettyBrowserCredentials: notCalled,
      clearGettyBrowserSession: notCalled,
      ...portals,
    },
  });
  // What the page sends can be anything.
  type Asked = Record<keyof typeof connections.handlers, (...args: unknown[]) => Promise<unknown>>;
  // Passes null where a handler expects its caller, then the arguments. The async wrapper turns an
  // error thrown at once into a rejected promise, which the "rejects" checks need.
  const ask = Object.fromEntries(
    Object.entries(connections.handlers).map(([name, handler]) => [
      name,
      async (...args: unknown[]) => (handler as (...all: unknown[]) => unknown)(null, ...args),
    ]),
  ) as Asked;
  return { ...connections, ask, log, control, hideLogin, whenConnected };
}

/**
 * A function and not a constant, because the port is known only after beforeAll. The blanks around
 * the name and the address form of the host must be gone once saved: "tester" and "localhost".
 */
const ftpsLogin = (changes: Partial<ServerLogin> = {}): ServerLogin => ({
  username: ' tester ',
  password: PASSWORD,
  host: 'ftps://localhost/',
  port: servers.files.ftpPort,
  ...changes,
});

describe.skipIf(!canServe)('a login for an agency’s server', () => {
  test('is saved only as it was tested, encrypted, and given to the uploads', async () => {
    const { ask, uploadCredentialsForAgency, log, hideLogin, whenConnected } = startConnections();
    expect(await ask.getShutterstockCredentialsStatus()).toEqual({ configured: false, secureStorageAvailable: true });
    // ENOENT tells the uploads that nothing is saved, as distinct from a saved login that cannot
    // be read.
    await expect(uploadCredentialsForAgency('Shutterstock')).rejects.toMatchObject({ code: 'ENOENT' });
    const untested = 'Test these credentials successfully before saving them.';
    await expect(ask.saveShutterstockCredentials(ftpsLogin())).rejects.toThrow(untested);

    expect(await ask.testShutterstockCredentials(ftpsLogin())).toEqual({ ok: true });
    // Only the port differs from the tested login, and that is enough to refuse the save.
    await expect(ask.saveShutterstockCredentials(ftpsLogin({ port: 21 }))).rejects.toThrow(untested);
    // A refused save takes the test back.
    await expect(ask.saveShutterstockCredentials(ftpsLogin())).rejects.toThrow(untested);
    await ask.testShutterstockCredentials(ftpsLogin());
    // Neither a passed test nor a refused save announces a connection; the save below does it,
    // once.
    expect(whenConnected).not.toHaveBeenCalled();
    expect(await ask.saveShutterstockCredentials(ftpsLogin())).toEqual({ ok: true, username: 'tester' });
    expect(whenConnected).toHaveBeenCalledOnce();

    const server = { host: 'localhost', port: servers.files.ftpPort };
    const saved = { username: 'tester', password: PASSWORD, ...server };
    expect(await uploadCredentialsForAgency('Shutterstock')).toEqual(saved);
    // Name, password and host are all handed over for hiding, in the form in which they are used
    // and not as typed.
    expect(hideLogin).toHaveBeenCalledWith(['tester', PASSWORD, 'localhost']);
    const status = { configured: true, secureStorageAvailable: true, username: 'tester', ...server };
    expect(await ask.getShutterstockCredentialsStatus()).toEqual(status);
    expect(await ask.checkSavedAgencyConnection('Shutterstock')).toEqual({ state: 'connected' });
    expect(await ask.getAgencyConnectionResults()).toMatchObject({
      Shutterstock: { status: 'connected', connectionType: 'FTPS' },
    });
    // Read as latin1, each byte becomes one character, so a password left in plain text between
    // encrypted bytes would be found. The search uses the password without its outer blanks, so a
    // trimmed copy would be found too.
    const written = readdirSync(userData).map((name) => readFileSync(join(userData, name), 'latin1'));
    expect(written).toHaveLength(1);
    expect([...written, ...log].join()).not.toContain('pass word');

    await ask.clearShutterstockCredentials();
    expect(readdirSync(userData)).toEqual([]);
  });

  test('that can no longer be read is told, and set aside when it is removed or replaced', async () => {
    const { ask, uploadCredentialsForAgency, control } = startConnections();
    const path = join(userData, 'adobe-stock-sftp-credentials.enc');
    // Plain text where an encrypted file belongs: the file exists but cannot be decrypted.
    writeFileSync(path, 'from another computer');
    const error = 'Saved credentials could not be read.';
    expect(await ask.getAdobeCredentialsStatus()).toMatchObject({ configured: false, error });
    expect(await ask.checkSavedAgencyConnection('Adobe Stock')).toMatchObject({ state: 'renew-credentials' });
    // Any code but ENOENT will do here. An unreadable login must not look like one that was never
    // saved.
    await expect(uploadCredentialsForAgency('Adobe Stock')).rejects.not.toMatchObject({ code: 'ENOENT' });

    const login = { ...ftpsLogin(), host: 'sftp://localhost', port: servers.files.sftpPort };
    expect(await ask.testAdobeCredentials(login)).toEqual({ ok: true });
    await ask.saveAdobeCredentials(login);
    // The host key seen while testing is saved with the login, so that later connections can be
    // compared with it.
    expect(await uploadCredentialsForAgency('Adobe Stock')).toMatchObject({ hostKey: servers.files.hostKey });
    // Saving over the unreadable file keeps its old content under another name. The empty default
    // only satisfies the type; with no backup the read below would fail.
    const [backup = ''] = readdirSync(userData).filter((name) => name.includes('unreadable'));
    expect(readFileSync(join(userData, backup), 'utf8')).toBe('from another computer');

    // A locked keychain makes no file unreadable.
    control.keychain = false;
    expect(await ask.getAdobeCredentialsStatus()).toMatchObject({ secureStorageAvailable: false });
    expect(existsSync(path)).toBe(true);
  });

  test('is refused with a text for each fault of the server', async () => {
    const { ask } = startConnections();
    const rejected = 'Shutterstock rejected these credentials. Check your contributor username/email and password.';
    const uncertain = 'The secure FTPS certificate check failed; no credentials were saved.';
    const cases: [Partial<ServerLogin>, string][] = [
      [{ password: PASSWORD.trim() }, rejected],
      [{ host: '127.0.0.1' }, uncertain],
      [{ host: 'nowhere.invalid' }, 'Could not resolve Shutterstock’s FTPS server. Check your internet connection.'],
      [{ port: 1 }, 'Could not reach Shutterstock’s FTPS server. Check your network or firewall.'],
      [{ username: ' ' }, 'Enter both your Shutterstock contributor username and password.'],
      [{ host: 'localhost/photos' }, 'Enter a valid server hostname without a path.'],
      [{ port: 65_536 }, 'Enter a port between 1 and 65535.'],
    ];
    for (const [change, error] of cases) {
      // The expected text is also given as the message, so a failure shows which case of the loop
      // it was.
      expect(await ask.testShutterstockCredentials(ftpsLogin(change)), error).toEqual({ ok: false, error });
    }
    // Signed by itself, and trusted by nobody.
    const untrusting = startConnections({ connect: createConnect() });
    expect(await untrusting.ask.testShutterstockCredentials(ftpsLogin())).toEqual({ ok: false, error: uncertain });
  });

  test('is not sent to a server whose certificate has expired', async () => {
    const own = join(folder, 'expired');
    mkdirSync(own);
    const expired: FileServer = await startFileServer({ folder: own, certificate: { isExpired: true } });
    // Makes the expired certificate its own authority, so that trust is no longer a reason to
    // refuse and the expiry date alone decides.
    const ftpClientFactory = (timeoutMs: number) => {
      const client = new Client(timeoutMs);
      // Bound before it is replaced; otherwise the new useTLS would call itself without end.
      const useTLS = client.useTLS.bind(client);
      client.useTLS = (options) => useTLS({ ...options, ca: expired.certificate.text });
      return client;
    };
    const { ask } = startConnections({ connect: createConnect({ ftpClientFactory }) });
    const error = 'The secure Pond5 FTPS certificate check failed; no credentials were saved.';
    expect(await ask.testPond5Credentials(ftpsLogin({ port: expired.ftpPort }))).toEqual({ ok: false, error });
    // The server's record of what it was asked holds no USER command, so the refusal came before
    // the login was sent.
    expect(readFileSync(join(own, 'asked'), 'utf8')).not.toContain('USER');
    await expired.stop();
  });

  test('is not sent to a server that has another key than when it was saved', async () => {
    const { ask, uploadCredentialsForAgency } = startConnections();
    const login = { ...ftpsLogin(), host: 'localhost', port: servers.files.sftpPort };
    await ask.testAdobeCredentials(login);
    await ask.saveAdobeCredentials(login);
    const { hostKey } = await uploadCredentialsForAgency('Adobe Stock');
    expect(hostKey).toBe(servers.files.hostKey);
    const other = startConnections({
      // Swaps the expected key only when one is passed along, that is, when a saved one is known.
      // The real server then presents a key that does not match these 64 characters. The different
      // spelling "LocalHost" below must still find the saved key.
      connect: (server) => servers.connect({ ...server, ...(server.hostKey && { hostKey: 'ab'.repeat(32) }) }),
    });
    const message =
      'Adobe Stock’s SFTP host key changed. Connection refused for security; verify this with Adobe before continuing.';
    // The keychain of this test is the first one's.
    expect(await other.ask.testAdobeCredentials({ ...login, host: 'LocalHost' })).toEqual({
      ok: false,
      error: message,
    });
    expect(await other.ask.checkSavedAgencyConnection('Adobe Stock')).toEqual({ state: 'check-failed', message });
    // Through the first connections the key still matches, so a wrong password is reported as a
    // rejected login and not as a changed key.
    const rejected = await ask.testAdobeCredentials({ ...login, password: 'wrong' });
    expect(rejected).toMatchObject({ error: expect.stringContaining('rejected this SFTP login') });
  });
});

test('a silent server is given up', async () => {
  // Accepts connections and writes nothing, so both protocols wait in vain for the server's first
  // words. Port 0 lets the system choose a free one.
  const silent: Server = createServer().listen(0, '127.0.0.1');
  await new Promise((resolve) => silent.once('listening', resolve));
  const address = silent.address();
  const login = { username: 'a', password: 'b', host: '127.0.0.1', port: typeof address === 'object' && address?.port };
  const connect = createConnect();
  // Shortens the wait to 200 milliseconds for the test; the rest of the request is passed on
  // unchanged.
  const { ask } = startConnections({ connect: (server) => connect({ ...server, timeoutMs: 200 }) });
  const answers = await Promise.all([ask.testPond5Credentials(login), ask.testAdobeCredentials(login)]);
  expect(answers).toEqual([
    { ok: false, error: 'Could not reach Pond5’s FTPS server. Check your network or firewall.' },
    { ok: false, error: 'Could not reach Adobe Stock’s SFTP server. Check your network or firewall.' },
  ]);
  silent.close();
});

describe.skipIf(!canServe)('an agency of the user’s own', () => {
  // The name "constructor" exists on every plain object in JavaScript. A careless lookup by name
  // would find that inherited member instead of the agency; "toString" is asked for below for the
  // same reason.
  const sftpLogin = (changes: Partial<CustomAgencyLogin> = {}): CustomAgencyLogin => ({
    ...ftpsLogin(),
    name: 'constructor',
    protocol: 'SFTP',
    host: 'localhost',
    port: servers.files.sftpPort,
    folder: '/uploads/',
    ...changes,
  });

  test('keeps what it has received when its login goes, and is removed by itself', async () => {
    const { ask, uploadCredentialsForAgency } = startConnections();
    const missing = { ok: false, error: 'Folder “uploads” is unavailable on this server.' };
    expect(await ask.testCustomAgency(sftpLogin())).toEqual(missing);
    mkdirSync(join(servers.files.folder, 'uploads'));
    // A test that failed gives no right to save, even though the missing folder exists by now.
    await expect(ask.saveCustomAgency(sftpLogin())).rejects.toThrow('Test this connection successfully');
    expect(await ask.testCustomAgency(sftpLogin())).toEqual({ ok: true });
    expect(await ask.saveCustomAgency(sftpLogin())).toEqual({ ok: true, name: 'constructor' });
    expect(library.library.agencyNames).toContain('constructor');
    // "/uploads/" was typed; it is kept without its outer slashes.
    expect(await uploadCredentialsForAgency('constructor')).toMatchObject({
      folder: 'uploads',
      hostKey: servers.files.hostKey,
    });
    await expect(uploadCredentialsForAgency('VideoHive')).rejects.toMatchObject({
      failureCode: 'unsupported',
      message: 'Automated upload is not configured for VideoHive.',
    });
    expect(await ask.checkSavedAgencyConnection('constructor')).toEqual({ state: 'connected' });
    expect(await ask.checkSavedAgencyConnection('toString')).toEqual({ state: 'unsupported' });
    const own = { name: 'constructor', username: 'tester', configured: true, credentialsUnreadable: false };
    expect(await ask.getCustomAgencies()).toContainEqual(expect.objectContaining(own));
    expect(JSON.stringify(await ask.getCustomAgencies())).not.toContain('pass word');

    library.library.registerAssets([sampleAsset()]);
    // Even a failed job counts as a reason to keep the agency. The refused removal must leave the
    // login usable too, which the check after it shows.
    library.addJob('/photos/harbour.jpg', 'constructor', 'failed');
    await expect(ask.removeCustomAgency('constructor')).rejects.toThrow('Remove this agency’s planned');
    expect(await uploadCredentialsForAgency('constructor')).toMatchObject({ username: 'tester' });
    library.db.exec('DELETE FROM upload_jobs');
    // Removes the login alone. The agency's name stays in the library until removeCustomAgency,
    // after which no file may be left either.
    await ask.removeCustomAgencyCredentials('constructor');
    expect(library.library.agencyNames).toContain('constructor');
    await ask.removeCustomAgency('constructor');
    expect(library.library.agencyNames).not.toContain('constructor');
    expect(readdirSync(userData)).toEqual([]);
  });

  test('whose name or login cannot be kept leaves nothing behind', async () => {
    const { ask, control } = startConnections();
    // Tests and saves the same login, so that a refusal comes from the name and not from a missing
    // test.
    const save = async (name: string) => {
      await ask.testCustomAgency(sftpLogin({ name, folder: '' }));
      return ask.saveCustomAgency(sftpLogin({ name, folder: '' }));
    };
    await save('My Agency');
    await expect(save('my agency')).rejects.toThrow('An agency with this name already exists.');
    // "My-Agency" differs from the saved "My Agency" by more than upper and lower case, and is
    // still too close; it gets its own message.
    await expect(save('My-Agency')).rejects.toThrow('An agency with a similar name already exists.');
    await ask.testCustomAgency(sftpLogin({ name: 'Another', folder: '' }));
    // Locked between the test and the save, so the login passes its test but cannot be encrypted.
    // The name must then not be registered either.
    control.keychain = false;
    await expect(ask.saveCustomAgency(sftpLogin({ name: 'Another', folder: '' }))).rejects.toThrow('keychain');
    control.keychain = true;
    expect(library.library.agencyNames).not.toContain('Another');
    const configured = ((await ask.getCustomAgencies()) as { name: string; configured: boolean }[])
      .filter((entry) => entry.configured)
      .map(({ name }) => name);
    expect(configured).toEqual(['My Agency']);
  });
});

test.each([
  [{ name: '-ftp' }, 'Enter an agency name using letters, numbers, spaces, or . _ & / -.'],
  [{ name: 'a'.repeat(81) }, 'Enter an agency name using letters, numbers, spaces, or . _ & / -.'],
  [{ name: 'pond5' }, 'This agency already has a connection card.'],
  [{ protocol: 'HTTP' }, 'Choose FTP, FTPS, or SFTP.'],
  [{ host: '' }, 'Enter a valid server hostname without a path.'],
  [{ password: '' }, 'Enter a username and password.'],
  [{ folder: 'a/../b' }, 'Enter a folder name or path without parent-directory references.'],
  [{ folder: 'a//b' }, 'Enter a folder name or path without parent-directory references.'],
  [
    { name: 'DREAMSTIME', protocol: 'FTPS' },
    'Dreamstime requires FTP to upload.dreamstime.com with media folders selected automatically.',
  ],
])('%j is refused before any connection', async (change, error) => {
  // Connecting would throw an error with another text, so the comparison below fails even if the
  // handler catches it.
  const { ask } = startConnections({ connect: () => expect.unreachable() });
  // Valid as it stands, so the refusal comes from the fields that a row replaces.
  const login = { name: 'New', protocol: 'FTP', host: 'a.example', port: 21, username: 'a', password: 'b', folder: '' };
  expect(await ask.testCustomAgency({ ...login, ...change })).toEqual({ ok: false, error });
});

/** Lets everybody in, and remembers their passwords. */
async function startSshServer(port = 0) {
  const passwords: string[] = [];
  // Each call makes a new key. A second server on the same port is therefore the same address with
  // another identity.
  const { privateKey } = generateKeyPairSync('rsa', {
    modulusLength: 2048,
    publicKeyEncoding: { type: 'pkcs1', format: 'pem' },
    privateKeyEncoding: { type: 'pkcs1', format: 'pem' },
  });
  const server = new ssh2.Server({ hostKeys: [privateKey] }, (client) => {
    client.on('error', () => {});
    client.on('authentication', (request) => {
      // Turns down other methods and names "password" as the one that can go on, so the client has
      // to send it and it can be recorded.
      if (request.method !== 'password') return request.reject(['password']);
      passwords.push(request.password);
      request.accept();
    });
    client.on('session', (accept) => accept().on('sftp', (open) => void open()));
  });
  await new Promise<void>((resolve) => server.listen(port, '127.0.0.1', resolve));
  // Waits until the server has really closed, so that the next one can listen on the same port.
  const close = () => new Promise<void>((resolve) => server.close(() => resolve()));
  return { port: (server.address() as AddressInfo).port, passwords, close };
}

test('whoever stands in between gets no password from a test, unless the user trusts the new host key', async () => {
  const { ask, uploadCredentialsForAgency } = startConnections({ connect: createConnect() });
  const agency = await startSshServer();
  const { port } = agency;
  const login = { protocol: 'SFTP', host: '127.0.0.1', port, username: 'ann', password: 'sesame', folder: '' };
  // Two agencies on one server, so that the test can show below that a newly trusted key counts
  // for both.
  for (const name of ['First', 'Second']) {
    expect(await ask.testCustomAgency({ name, ...login })).toEqual({ ok: true });
    await ask.saveCustomAgency({ name, ...login });
  }
  const { hostKey } = await uploadCredentialsForAgency('First');
  await agency.close();

  const other = await startSshServer(port);
  // A SHA-256 digest has 32 bytes, or 256 bits; at 6 bits a character that makes 43 characters of
  // Base64 once the padding is left off.
  const newFingerprint = expect.stringMatching(/^SHA256:[\w+/]{43}$/);
  const refusal = { ok: false, error: expect.stringContaining('host key changed'), newFingerprint };
  // "Third" was never saved and is refused like "First": the known key belongs to the server's
  // address, not to the agency's name.
  for (const name of ['First', 'Third']) {
    expect(await ask.testCustomAgency({ name, ...login })).toEqual(refusal);
    await expect(ask.saveCustomAgency({ name, ...login })).rejects.toThrow('Test this connection');
  }
  // The key is compared before the login, so the new server, which would accept any password, has
  // received none.
  expect(other.passwords).toEqual([]);

  const shown = (await ask.testCustomAgency({ name: 'First', ...login })) as { newFingerprint: string };
  // Passing back the fingerprint that was shown is the user's consent; the same test without it
  // was refused just before.
  expect(await ask.testCustomAgency({ name: 'First', ...login }, shown.newFingerprint)).toEqual({ ok: true });
  await ask.saveCustomAgency({ name: 'First', ...login });
  // "Second" was neither tested nor saved again, yet it connects, because saving "First" replaced
  // the key for the server they share.
  expect(await ask.checkSavedAgencyConnection('Second')).toEqual({ state: 'connected' });
  expect((await uploadCredentialsForAgency('Second')).hostKey).not.toBe(hostKey);
  await other.close();
});

test('a server that repeats the password brings it before nobody’s eyes', async () => {
  const server = createServer((client) => {
    client.write('220 Welcome\r\n');
    // Answers the PASS command with an error that repeats the whole line, password included, and
    // anything else with 331, which asks for the password.
    client.on('data', (line) => client.write(/^PASS/.test(`${line}`) ? `500 No command: ${line}` : '331 Go on\r\n'));
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const { ask } = startConnections({ connect: createConnect() });
  const login = { name: 'New', protocol: 'FTP', host: '127.0.0.1', port, username: 'ann', folder: '' };
  const answer = await ask.testCustomAgency({ ...login, password: 'open sesame' });
  // The server's own words are kept, so the user can see what went wrong; just the password in
  // them is replaced.
  expect(answer).toEqual({ ok: false, error: '500 No command: PASS [redacted]' });
  server.close();
});

describe('a web site', () => {
  test('stays signed in when a check could not decide', async () => {
    // What the portal's next check will report. The function below reads it when called, so the
    // test can change it on the way.
    let found: { configured: boolean; error?: string } = { configured: true };
    const { ask } = startConnections({
      portals: { loginAdobeBrowser: async () => ({ ok: true }), checkAdobeBrowserSession: async () => found },
    });
    library.library.savePreference('uploads.adobeMethod', 'browser');
    // Not signed in, although the portal would say yes: the status comes from what was recorded
    // here, and no login has been recorded yet.
    expect(await ask.getAdobeBrowserSessionStatus()).toEqual({ configured: false, lastConnection: null });
    expect(await ask.loginAdobeBrowser()).toEqual({ ok: true });
    // With an error the check is undecided, so the recorded login stays. Without one, further
    // down, the same "configured: false" means signed out and ends it.
    found = { configured: false, error: 'No connection.' };
    expect(await ask.checkSavedAgencyConnection('Adobe Stock')).toEqual({
      state: 'check-failed',
      message: 'No connection.',
    });
    expect(await ask.getAdobeBrowserSessionStatus()).toMatchObject({ configured: true });
    found = { configured: false };
    expect(await ask.checkSavedAgencyConnection('Adobe Stock')).toEqual({
      state: 'credentials-required',
      message: 'Sign in to Adobe Stock in Agency settings.',
    });
    // The result is kept under a key of its own for the browser method, apart from the agency's
    // plain name.
    expect(Object.keys((await ask.getAgencyConnectionResults()) as object)).toEqual(['Adobe Stock:Browser']);
    expect(await ask.getAdobeBrowserSessionStatus()).toMatchObject({ configured: false });
  });

  test('of Getty takes a tested login, for uploads also before it is saved', async () => {
    const testGettyBrowserCredentials = vi.fn(async () => ({ ok: true as const }));
    const { ask, uploadCredentialsForAgency } = startConnections({ portals: { testGettyBrowserCredentials } });
    const login = { username: 'me', password: ' x ' };
    expect(await ask.testGettyCredentials(login)).toEqual({ ok: true, saved: false });
    expect(await uploadCredentialsForAgency('Getty Images / iStock')).toEqual(login);
    // Moves the clock six minutes ahead, by which time the tested login has run out for uploads
    // and for saving. Only Date is replaced, so that timers and file access go on as usual.
    vi.useFakeTimers({ now: Date.now() + 6 * 60_000, toFake: ['Date'] });
    await expect(uploadCredentialsForAgency('Getty Images / iStock')).rejects.toMatchObject({ code: 'ENOENT' });
    await expect(ask.saveGettyCredentials(login)).rejects.toThrow('Test this Getty Images login');
    await ask.testGettyCredentials(login);
    await ask.saveGettyCredentials(login);
    // An empty password stands for the saved one, which reaches the portal with its blanks.
    expect(await ask.testGettyCredentials({ username: 'me', password: '' })).toEqual({ ok: true, saved: true });
    expect(testGettyBrowserCredentials).toHaveBeenLastCalledWith('me', ' x ');
  });
});
