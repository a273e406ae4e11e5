import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { legacyKeyOf, type PendingOperation } from './operation-records.ts';
import { createOperationStore } from './operation-store.ts';

let folder: string;
let statePath: string;
const file = { path: '/photos/harbour.jpg' };
const parts = {
  settings: { keywordMax: 9 },
  context: { name: 'harbour.jpg' },
  images: [Buffer.from('data:,AA'), Buffer.from('data:,B')],
};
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

test('the body is prepared once, kept until the server has taken it, and never made anew', async () => {
  const store = open();
  const prepare = vi.fn(async () => parts);
  const { operation, body } = await store.payload(await begin(store), prepare);
  expect(JSON.parse(String(body))).toEqual({ operation_id: operation.operation_id, ...submitted });
  expect(operation).toMatchObject({ phase: 'submitting', settings_snapshot: parts.settings });
  expect((await open().payload(await begin(), prepare)).body).toEqual(body);
  expect(prepare).toHaveBeenCalledOnce();

  await expect(store.accepted(operation, '')).rejects.toThrow('Pending generation state could not be read.');
  await store.accepted(operation, 'job');
  await expect(store.accepted(operation, 'other job')).rejects.toThrow('Pending generation state could not be read.');
  expect(snapshots()).toEqual([]);
});

test('a lost body is not replaced by another one', async () => {
  const store = open();
  await store.payload(await begin(store), async () => parts);
  rmSync(`${statePath}.payloads`, { recursive: true });
  await expect(store.payload(await begin(store), async () => parts)).rejects.toThrow('snapshot is missing');
});

test('a body that goes while the next one is written stops nothing', async () => {
  const store = open();
  const next = await begin(store);
  mkdirSync(`${statePath}.payloads`);
  // Listed, but gone when it is looked at.
  symlinkSync('gone', join(`${statePath}.payloads`, 'b.json'));
  await expect(store.payload(next, async () => parts)).resolves.toMatchObject({ operation: { phase: 'submitting' } });
});

test('bodies have limited room, which half-written ones of a killed program do not use up', async () => {
  mkdirSync(`${statePath}.payloads`);
  writeFileSync(join(`${statePath}.payloads`, 'a.json.b.tmp'), 'x'.repeat(1000));
  const size = JSON.stringify({ operation_id: 'x'.repeat(36), ...submitted }).length;
  const store = open(size * 2);
  for (const name of ['a', 'b']) await store.payload(await begin(store, name), async () => parts);
  const third = await begin(store, 'c');
  await expect(store.payload(third, async () => parts)).rejects.toThrow('reached the recovery storage limit');
  expect(await begin(store, 'c')).toEqual(third);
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
  expect(taken).toMatchObject({ operation: { operation_id: 'older', legacy_uncertain: true }, isRecovered: true });
  expect(Object.keys(JSON.parse(readFileSync(statePath, 'utf8')))).toEqual([expect.stringMatching(/^operation:/)]);
});
