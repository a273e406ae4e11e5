/*
 * Exercises the operation store against a real temporary folder and no library database, so
 * results are read from the state file and the folder of bodies beside it. The helpers take the
 * store's steps in their order: resolve gives the operation, payload its body, submitting puts
 * both on disk. A second store opened on the same path has nothing in memory and behaves like a
 * restarted program.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { legacyKeyOf, type PendingOperation } from './operation-records.ts';
import { createOperationStore } from './operation-store.ts';
import type { GenerationParts } from './types.ts';

let folder: string;
let statePath: string;
const file = { path: '/photos/harbour.jpg' };
const parts = {
  settings: { keywordMax: 9 },
  context: { name: 'harbour.jpg' },
  images: [Buffer.from('data:,AA'), Buffer.from('data:,B')],
};
/**
 * The same parts as they read after JSON.parse of a body, where the picture buffers have become
 * plain strings.
 */
const submitted = { ...parts, images: ['data:,AA', 'data:,B'] };

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'ferlane-operations-'));
  statePath = join(folder, 'pending-ai-jobs.json');
});
afterEach(() => rmSync(folder, { recursive: true }));

const open = (maxPayloadBytes?: number) =>
  createOperationStore({ statePath, getDatabase: () => null, ...(maxPayloadBytes && { maxPayloadBytes }) });
const snapshots = () => readdirSync(`${statePath}.payloads`);

async function begin(store = open(), path = file.path): Promise<PendingOperation> {
  const found = await store.resolve({ path }, 'demo');
  if ('needsLegacyRequest' in found) throw new Error('There is an older operation.');
  return found.operation;
}

/** One whose answer never came. */
async function submit(store = open(), path = file.path, prepare: () => Promise<GenerationParts> = async () => parts) {
  const operation = await begin(store, path);
  const submission = await store.payload(operation, prepare);
  // The operation comes back in phase submitting, which makes a later payload read the body from
  // disk instead of calling prepare.
  return { operation: await store.submitting(operation, submission), ...submission };
}

test('what may have reached the server is sent again unchanged, until the server has a job for it', async () => {
  const store = open();
  const { operation, body } = await submit(store);
  expect(JSON.parse(String(body))).toEqual({ operation_id: operation.operation_id, ...submitted });
  expect(operation).toMatchObject({ phase: 'submitting', settings_snapshot: parts.settings });
  const prepare = vi.fn(async () => parts);
  expect((await submit(open(), file.path, prepare)).body).toEqual(body);
  expect(prepare).not.toHaveBeenCalled();

  // An empty id is refused before the state file is replaced, so the record stays submitting and
  // the next call can still accept it.
  await expect(store.accepted(operation, '')).rejects.toThrow('Pending generation state could not be read.');
  await store.accepted(operation, 'job');
  await expect(store.accepted(operation, 'other job')).rejects.toThrow('Pending generation state could not be read.');
  expect(snapshots()).toEqual([]);
});

test('what has never left is made anew, with the latest words', async () => {
  const store = open();
  // Nothing is written here: the operation is still preparing, so the second payload runs its own
  // prepare and takes the settings from that.
  await store.payload(await begin(store), async () => parts);
  const latest = { ...parts, settings: { keywordMax: 7 } };
  expect(await store.payload(await begin(store), async () => latest)).toMatchObject({ settings: { keywordMax: 7 } });
});

test('a body that goes while the next one is written stops nothing', async () => {
  mkdirSync(`${statePath}.payloads`);
  // Listed, but gone when it is looked at.
  symlinkSync('gone', join(`${statePath}.payloads`, 'b.json'));
  await expect(submit()).resolves.toMatchObject({ operation: { phase: 'submitting' } });
});

test('bodies have limited room: the oldest make room, and are made again from the same words', async () => {
  mkdirSync(`${statePath}.payloads`);
  writeFileSync(join(`${statePath}.payloads`, 'a.json.b.tmp'), 'x'.repeat(1000));
  // A random UUID has 36 characters, so this is the length of each body: 148 bytes. The limit of
  // 296 holds two; a third would make 444, so the body of 'a', the first in the state, is dropped.
  const size = JSON.stringify({ operation_id: 'x'.repeat(36), ...submitted }).length;
  const store = open(size * 2);
  const [first] = [await submit(store, 'a'), await submit(store, 'b'), await submit(store, 'c')];
  expect(snapshots()).toHaveLength(2);
  const others = { settings: {}, context: {}, images: parts.images };
  // With its body gone, 'a' is prepared again, but just the pictures are taken from that: settings
  // and context come from the snapshots in its record.
  expect((await submit(open(size * 2), 'a', async () => others)).body).toEqual(first.body);
});

test('an operation of an older version is taken over by the same request only', async () => {
  const key = legacyKeyOf('demo', file.path, parts);
  const older = { [key]: { operation_id: 'older', job_id: null } };
  writeFileSync(statePath, JSON.stringify(older));
  const store = open();
  expect(await store.resolve(file, 'demo')).toEqual({ needsLegacyRequest: true });
  await expect(store.resolve(file, 'demo', { key: 'other', settings: {} })).rejects.toThrow('no new request was sent');
  expect(JSON.parse(readFileSync(statePath, 'utf8'))).toEqual(older);

  const taken = await store.resolve(file, 'demo', { key, settings: parts.settings });
  // A null job id leaves open whether the server has the request, hence the mark; the old id is
  // kept so that a retry carries the same one.
  expect(taken).toMatchObject({ operation: { operation_id: 'older', legacy_uncertain: true }, isRecovered: true });
  expect(Object.keys(JSON.parse(readFileSync(statePath, 'utf8')))).toEqual([expect.stringMatching(/^operation:/)]);
});
