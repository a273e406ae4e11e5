/*
 * Runs the dictionary sync from manifest to installed folder against a local HTTP server and a
 * store in a temporary folder. Folder, server and session are made anew before each test and in
 * that order, because the server publishes files from the folder and signing in needs the server's
 * address. The tests bend the server's answers with steer, run the sync helper, and then compare
 * its result, the requests the server saw and the files on disk.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type LocalServer, startLocalServer } from '../../../tools/local-server/local-server.ts';
import { createPublisher } from '../../../tools/local-server/publishing.ts';
import { resolveDictionaryPaths } from './dictionary-paths.ts';
import { createDictionaryStore, type DictionaryStore } from './dictionary-store.ts';
import { createDictionarySync, type DictionaryProgress } from './dictionary-sync.ts';
import type { DictionaryRequest } from './download-file.ts';

let folder: string;
let server: LocalServer;
let store: DictionaryStore;
let request: DictionaryRequest;

const slots = { model: 'model.onnx', 'keyword-embeddings': 'keyword-embeddings-mpnet.sqlite' };
/**
 * All characters are ASCII, so the length is also the size in bytes: 5 * 20,000 = 100,000 for
 * model and 18 * 20,000 = 360,000 for keyword-embeddings. Both lie well above the 30,000 bytes
 * after which some tests cut the connection.
 */
const content = (slot: string) => slot.repeat(20_000);

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'ferlane-dictionaries-'));
  store = createDictionaryStore({ directory: join(folder, 'dictionaries') });
  server = await startLocalServer({ dictionaries: source() });
  request = await signIn();
});

afterEach(async () => {
  // The server goes first, since the files it publishes lie in the folder that is removed next.
  await server.close();
  rmSync(folder, { recursive: true });
});

/** What the server publishes. */
function source(change = '') {
  // A change is appended to both files under the same paths, so '!' makes each one byte longer and
  // gives it another checksum.
  return Object.fromEntries(
    Object.entries(slots).map(([slot, path]) => {
      const file = join(folder, path);
      writeFileSync(file, content(slot) + change);
      return [slot, { [path]: file }];
    }),
  );
}

async function signIn(): Promise<DictionaryRequest> {
  const { origin } = server;
  const routes = `${origin}/wp-json/ferlane/v1/desktop/`;
  const body = JSON.stringify({ email: 'demo@ferlane.example', password: 'ferlane-demo' });
  const answer = await (await fetch(`${routes}login`, { method: 'POST', body })).json();
  // Authorization comes after the caller's headers and so wins over them, while a Range header
  // from the download passes through untouched.
  return async (route, { query, headers, signal } = {}) =>
    fetch(`${routes}${route}?${new URLSearchParams(query)}`, {
      headers: { ...headers, Authorization: `Bearer ${answer.session_token}` },
      ...(signal && { signal }),
    });
}

/**
 * Options replace single dependencies of the sync; the rest stay real. The error codes are also
 * returned as a plain list, so that tests can compare them without the messages.
 */
async function sync(options: Partial<Parameters<typeof createDictionarySync>[0]> = {}) {
  const progress: DictionaryProgress[] = [];
  const publicKey = server.environment.FERLANE_DICTIONARY_PUBLIC_KEY ?? '';
  const logger = { warn: () => {} };
  const result = await createDictionarySync({ store, request, publicKey, logger, ...options }).sync({
    onProgress: (report) => progress.push(report),
  });
  return { ...result, codes: result.errors.map(({ code }) => code), progress };
}

const fileRequests = () => server.requests.filter(({ route }) => route === 'dictionaries/file');

test('New dictionaries are installed in place of the old, and asked for only when they change', async () => {
  const first = await sync();
  expect(first).toMatchObject({ status: 'ok', changed: ['model', 'keyword-embeddings'], codes: [] });
  expect(first.progress.at(-1)).toMatchObject({ label: 'Keyword embeddings', percent: 100 });
  const path = store.filePath('model', 'model.onnx');
  expect(path && readFileSync(path, 'utf8')).toBe(content('model'));
  expect(store.filePath('model', 'other')).toBeNull();

  // Emptied in place, so that the requests counted below belong to the second run alone.
  server.requests.length = 0;
  expect(await sync()).toMatchObject({ status: 'ok', changed: [] });
  expect(fileRequests()).toEqual([]);

  server.publish(source('!'));
  expect(await sync()).toMatchObject({ status: 'ok', changed: ['model', 'keyword-embeddings'] });
  // One entry is left because prune removed the first version once the second was committed.
  expect(readdirSync(join(store.directory, 'model'))).toHaveLength(1);
});

test('A download cut off half-way goes on where it stopped, after the files that were finished', async () => {
  // The steering holds for one request, which is the model's, as slots are installed one after the
  // other. A network error does not end the run, so keyword-embeddings still gets installed.
  server.steer('dictionaries/file', { cutAfter: 30_000 }, 1);
  expect(await sync()).toMatchObject({ status: 'partial', changed: ['keyword-embeddings'], codes: ['network'] });
  // A part waiting in the staging folder does not count as installed.
  expect(store.slotDirectory('model')).toBeNull();

  const second = await sync();
  expect(second).toMatchObject({ status: 'ok', changed: ['model'] });
  // What had not reached the disk when the connection broke comes again.
  const kept = second.progress[0]?.doneBytes ?? 0;
  expect(kept).toBeGreaterThan(0);
  // Only the model was still due, so the last file request is the resumed one. Its offset equals
  // the first progress report, because kept bytes are reported before new ones arrive.
  expect(fileRequests().at(-1)?.range).toBe(`bytes=${kept}-`);
  expect(second.progress.at(-1)?.percent).toBe(100);
});

test('A server that ignores the range sends the whole file, which replaces the part', async () => {
  // Two cuts leave a part for both slots, so both ask for a range in the next run.
  server.steer('dictionaries/file', { cutAfter: 30_000 }, 2);
  await sync();
  server.steer('dictionaries/file', { ignoreRange: true });
  expect(await sync()).toMatchObject({ status: 'ok', changed: ['model', 'keyword-embeddings'] });
});

test('One changed byte is refused; a clean second try installs, a damaged one does not', async () => {
  // Only the first answer is damaged: the model fails its checksum, is fetched again within the
  // same run and installs.
  server.steer('dictionaries/file', { wrongByte: 5 }, 1);
  const recovered = await sync();
  expect(recovered).toMatchObject({ status: 'ok', changed: ['model', 'keyword-embeddings'] });
  expect(recovered.progress.at(-1)?.percent).toBe(100);

  server.publish(source('!'));
  // Without a count the damage hits both tries of both slots, yet each slot reports a single
  // error.
  server.steer('dictionaries/file', { wrongByte: 5 });
  expect(await sync()).toMatchObject({ status: 'partial', changed: [], codes: ['bad-download', 'bad-download'] });
  // The version from the first run stays in place, since a failed download never reaches the
  // commit.
  expect(existsSync(store.filePath('model', 'model.onnx') ?? '')).toBe(true);
});

// Two codes mean that the run went on to the second slot, one code that it stopped at the first.
// Status 206 counts as a network error here because no part exists and so no range was asked for.
test.each([
  ['one byte more than announced', { extraBytes: 1 }, ['bad-download', 'bad-download']],
  ['a part that nobody asked for', { status: 206 }, ['network', 'network']],
  ['a refusal of the account, which ends the run', { status: 403 }, ['unauthorized']],
  ['too many requests, which ends the run', { status: 429 }, ['rate-limited']],
])('Refused: %s', async (_case, behaviour, codes) => {
  server.steer('dictionaries/file', behaviour);
  expect(await sync()).toMatchObject({ status: 'partial', changed: [], codes });
});

test('Nothing is downloaded for a manifest that is missing, nonsense or signed by another key', async () => {
  const { publicKey } = createPublisher();
  expect(await sync({ publicKey })).toMatchObject({ status: 'failed', codes: ['bad-signature'] });
  // An empty key ends the run before the manifest is requested, and that is not an error.
  expect(await sync({ publicKey: '' })).toMatchObject({ status: 'disabled', codes: [] });
  server.steer('dictionaries/manifest', { status: 404 });
  expect(await sync()).toMatchObject({ status: 'failed', codes: ['not-found'] });
  server.steer('dictionaries/manifest', { body: '<html>' });
  expect(await sync()).toMatchObject({ status: 'failed', codes: ['invalid-manifest'] });
  // The answer starts well and breaks while its body is read, which counts as network and not as
  // an invalid manifest.
  server.steer('dictionaries/manifest', { cutAfter: 10 });
  expect(await sync()).toMatchObject({ status: 'failed', codes: ['network'] });
  expect(fileRequests()).toEqual([]);
});

test.each([
  ['2026-05-10', []],
  ['2026-04-30', ['dictionaries/file']],
])('A manifest of 2026-05-09 takes no newer dictionary away: %s is installed', async (installed, asked) => {
  const { publicKey, envelope } = createPublisher();
  // Size and checksum may be invented, because the answer to the file request is a refusal before
  // either is compared.
  const files = [{ path: 'model.onnx', sha256: 'a'.repeat(64), size: 1 }];
  const slots = { model: { version: '2026-05-09', files } };
  const routes: string[] = [];
  // Takes the place of the server and notes each route other than the manifest. The 403 ends the
  // run, so at most one file request is noted.
  const answer = async (route: string) => {
    if (route === 'dictionaries/manifest')
      return new Response(envelope({ schema: 1, product: 'ferlane-dictionaries', slots }));
    routes.push(route);
    return new Response('', { status: 403 });
  };
  await sync({ publicKey, request: answer, store: { ...store, installedVersion: () => installed } });
  expect(routes).toEqual(asked);
});

test('The disk needs room for everything announced and a margin', async () => {
  const total = content('model').length + content('keyword-embeddings').length;
  const margin = 256 * 1024 ** 2;
  // Needed are 460,000 + 268,435,456 = 268,895,456 bytes. One byte less is refused before any
  // download, so the next run still has both slots to install; exactly that number is enough.
  expect(await sync({ availableBytes: async () => total + margin - 1 })).toMatchObject({ codes: ['disk-space'] });
  expect(await sync({ availableBytes: async () => total + margin })).toMatchObject({ status: 'ok' });
});

test('An old version that cannot be removed does not undo the installation', async () => {
  // The rejection is caught and logged inside the installation, after the slot was already entered
  // in changed.
  const prune = () => Promise.reject(new Error('The file is open.'));
  expect(await sync({ store: { ...store, prune } })).toMatchObject({
    status: 'ok',
    changed: ['model', 'keyword-embeddings'],
  });
});

test('Installed data win over copies for development, which a packaged program does not use', async () => {
  const appRoot = folder;
  const copy = join(appRoot, 'DB', 'analyzed-keyword.sqlite');
  mkdirSync(join(appRoot, 'DB'));
  writeFileSync(copy, '');
  await sync();
  const nothing = { modelDirectory: null, analyticsFile: null, embeddingsSeedFile: null };
  const empty = createDictionaryStore({ directory: join(folder, 'empty') });
  // The copy exists under appRoot, but a packaged program with an empty store still gets null for
  // it.
  expect(resolveDictionaryPaths({ store: empty, appRoot, packaged: true })).toEqual(nothing);
  expect(resolveDictionaryPaths({ store, appRoot, packaged: false })).toEqual({
    modelDirectory: store.slotDirectory('model'),
    analyticsFile: copy,
    embeddingsSeedFile: store.filePath('keyword-embeddings', 'keyword-embeddings-mpnet.sqlite'),
  });
});
