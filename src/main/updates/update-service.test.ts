import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type LocalServer, startLocalServer } from '../../../tools/local-server/local-server.ts';
import type { PublishedUpdate } from '../../../tools/local-server/publishing.ts';
import { createMemoryDesktop } from '../../desktop/memory.fixture.ts';
import { updateConfig, updateSource } from './update-config.ts';
import { createUpdateGate } from './update-gate.ts';
import { createUpdateService } from './update-service.ts';

const installer = Buffer.from('installer '.repeat(20_000));
const appRoot = '/program';

let directory: string;
let server: LocalServer;

beforeEach(() => {
  directory = join(mkdtempSync(join(tmpdir(), 'ferlane-updates-')), 'updates');
});

afterEach(async () => {
  await server?.close();
  rmSync(join(directory, '..'), { recursive: true });
});

/** An unpackaged run of version 1.0.0, with what the server offers. */
async function setUp(update?: Partial<PublishedUpdate>, options: { platform?: string } = {}) {
  server = await startLocalServer(update ? { update: { version: '2.0.0', installer, ...update } } : {});
  const desktop = createMemoryDesktop({ appRoot });
  const service = createUpdateService({
    ...updateSource({ isPackaged: false, version: '1.0.0' }, updateConfig(server.environment)),
    directory,
    opener: desktop.opener,
    quit: desktop.app.quit,
    platform: 'linux',
    arch: 'x64',
    logger: { warn: () => {} },
    ...options,
  });
  const gate = createUpdateGate({ ...desktop, appRoot, service, getLanguage: () => 'de' });
  const page = () => {
    const window = desktop.control.windows.at(-1);
    if (!window) throw new Error('There is no update window.');
    return window;
  };
  const ask = (name: string) => desktop.control.request(page(), name);
  return { ...desktop, service, gate, page, ask };
}

const settled = () => new Promise((resolve) => setTimeout(resolve));

test.each([
  ['nothing newer', undefined, 'current'],
  ['the running version', { version: '1.0.0' }, 'current'],
  ['a newer version', {}, 'available'],
  ['a newer oldest version', { minimumVersion: '1.0.1' }, 'required'],
])('With %s on the server the check says "%s"', async (_case, update, status) => {
  const { service } = await setUp(update);
  expect(await service.check()).toEqual({ status });
});

test('A check that fails never stands in the way', async () => {
  const { service, gate, control } = await setUp({ minimumVersion: '1.0.1' });
  const reason = async (behaviour: Parameters<LocalServer['steer']>[1]) => {
    server.steer('/updates/latest.json', behaviour);
    const answer = await service.check();
    return 'reason' in answer && answer.reason;
  };
  expect(await reason({ status: 500 })).toBe('network');
  expect(await reason({ body: 'x'.repeat(256 * 1024 + 1) })).toBe('invalid-manifest');
  expect(await reason({ body: '{}' })).toBe('invalid-manifest');
  expect(await reason({ cutAfter: 0 })).toBe('network');
  expect(await gate.run()).toEqual({ blocked: false });
  expect(control.windows).toEqual([]);
});

test('An address that leads to plain http elsewhere is not used', async () => {
  const { service } = await setUp({});
  const redirected = Object.defineProperty(new Response('{}'), 'url', { value: 'http://elsewhere.example/' });
  vi.spyOn(globalThis, 'fetch').mockResolvedValueOnce(redirected);
  expect(await service.check()).toEqual({ status: 'unavailable', reason: 'insecure-url' });
});

test('Without an installer for this system even a required update does not block', async () => {
  const { service } = await setUp({ minimumVersion: '2.0.0' }, { platform: 'freebsd' });
  expect(await service.check()).toEqual({ status: 'unavailable', reason: 'no-artifact' });
});

test('The installer is downloaded once, verified, made executable and shown', async () => {
  const { service, control } = await setUp({ notes: 'Faster.' });
  await service.check();
  const first = service.startDownload();
  expect(await service.startDownload()).toMatchObject({ phase: 'downloading' });
  expect(await first).toMatchObject({ phase: 'ready', received: installer.length, notes: 'Faster.' });
  const file = join(directory, 'Ferlane-2.0.0-linux-x64.AppImage');
  expect(readFileSync(file).equals(installer)).toBe(true);
  expect(statSync(file).mode & 0o111).toBe(0o111);
  expect(server.requests.filter(({ route }) => route === '/updates/installer')).toHaveLength(1);

  expect(await service.install()).toMatchObject({ phase: 'installed', installMessage: 'update-show-file' });
  expect(control.opened.paths).toEqual([directory]);
});

test.each([
  ['one byte too long', { extraBytes: 1 }, 'bad-download'],
  ['with one changed byte', { wrongByte: 7 }, 'bad-download'],
  ['cut off', { cutAfter: 5000 }, 'network'],
])('An installer %s is refused and leaves nothing; a new try works', async (_case, behaviour, error) => {
  const { service } = await setUp({});
  await service.check();
  server.steer('/updates/installer', behaviour, 1);
  expect(await service.startDownload()).toMatchObject({ phase: 'error', error });
  expect(readdirSync(directory)).toEqual([]);
  expect(await service.startDownload()).toMatchObject({ phase: 'ready', error: '' });
});

test('An installer that cannot be started keeps the program running and may be tried again', async () => {
  const { service, control } = await setUp({}, { platform: 'win32' });
  await service.check();
  await service.startDownload();
  // What was downloaded is no program.
  expect(await service.install()).toMatchObject({ phase: 'error', error: 'install-failed' });
  expect(await service.install()).toMatchObject({ phase: 'error', error: 'install-failed' });
  expect(control.hasQuit).toBe(false);
});

test('A packaged program keeps its own key and version, and looks at its own address', () => {
  const overrides = { FERLANE_UPDATE_PUBLIC_KEY: 'other', FERLANE_UPDATE_CURRENT_VERSION: '9.0.0' };
  for (const environment of [overrides, { ...overrides, FERLANE_UPDATE_URL: 'http://localhost/' }]) {
    const packaged = updateSource({ isPackaged: true, version: '1.0.0' }, updateConfig(environment));
    expect(packaged).toMatchObject({ currentVersion: '1.0.0', allowLocalhost: false });
    expect(packaged.manifestUrl).toMatch(/^https:/);
    expect(packaged.publicKey).toContain('BEGIN PUBLIC KEY');
  }
  const config = updateConfig(overrides);
  expect(updateSource({ isPackaged: false, version: '1.0.0' }, config)).toMatchObject({
    currentVersion: '1.0.0',
    manifestUrl: '',
  });
});

test('A required update stops start-up, and closing its window quits', async () => {
  const { gate, page, ask, control } = await setUp({ minimumVersion: '2.0.0' });
  expect(await gate.run()).toEqual({ blocked: true });
  expect(await ask('state')).toMatchObject({ phase: 'available', required: true, language: 'de' });
  expect(await ask('later')).toBe(false);
  page().close();
  expect(control.hasQuit).toBe(true);
});

test.each(['later', 'close'])('An optional update can be put off: %s', async (way) => {
  const { gate, page, ask, windows } = await setUp({});
  const run = gate.run();
  await vi.waitFor(() => page());
  if (way === 'later') expect(await ask('later')).toBe(true);
  else page().close();
  expect(await run).toEqual({ blocked: false });
  expect(windows.all()).toEqual([]);
});

test('Quitting from an optional update does not go on with start-up', async () => {
  const { gate, page, ask, control } = await setUp({});
  const ended = vi.fn();
  void gate.run().then(ended);
  await vi.waitFor(() => page());
  await ask('quit');
  expect(control.hasQuit).toBe(true);
  page().destroy();
  await settled();
  expect(ended).not.toHaveBeenCalled();
});

test('Only the update page is served', async () => {
  const { gate, page, control } = await setUp({ minimumVersion: '2.0.0' });
  await gate.run();
  const refused = 'Invalid update request.';
  await expect(control.request({ window: page(), isMainFrame: false }, 'quit')).rejects.toThrow(refused);
  await expect(control.request({ window: page(), url: 'https://ferlane.example/' }, 'quit')).rejects.toThrow(refused);
  expect(existsSync(directory)).toBe(false);
});
