import { randomUUID } from 'node:crypto';
import { readdir, readFile, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { ui } from '../../../shared/ui.ts';
import { errorCode } from '../../../shared/values.ts';
import type { GetDatabase } from '../../persistence/operations.ts';
import { createChain } from '../../platform/chain.ts';
import { replaceFile } from '../../platform/replace-file.ts';
import {
  isCurrent,
  keyOf,
  type OperationState,
  type PendingOperation,
  parseState,
  sha256,
  storeError,
  submissionOf,
  submittedParts,
} from './operation-records.ts';
import type { GenerationParts, LocatedFile } from './types.ts';

const MOST_PAYLOAD_BYTES = 128_000_000;

interface Dependencies {
  statePath: string;
  /** The library knows where the file of a pending generation has gone. */
  getDatabase: GetDatabase;
  maxPayloadBytes?: number;
}

interface FoundOperation {
  operation: PendingOperation;
  /** It was begun earlier, and goes on now. */
  isRecovered: boolean;
}

export interface Submission extends Pick<GenerationParts, 'settings' | 'context'> {
  /** The JSON that is sent, with everything in it. */
  body: Buffer<ArrayBuffer>;
}

/** What an older version would have named the request, and its settings. */
interface LegacyRequest {
  key: string;
  settings: Record<string, unknown>;
}

/**
 * Keeps every pending generation on disk. An operation is told by its id; each step answers it as it is kept then.
 * A state file that is not in order is left alone, and every step fails.
 */
export interface OperationStore {
  /**
   * The account's operation for this file, or a new one. With operations of an older version about, it first
   * asks for the request as that version would have named it.
   */
  resolve(
    file: LocatedFile,
    accountId: string,
    legacy?: LegacyRequest,
  ): Promise<FoundOperation | { needsLegacyRequest: true }>;
  /**
   * What to submit: what may have reached the server is sent again unchanged. Where its body had to make room, the
   * pictures are made again.
   */
  payload(operation: PendingOperation, prepare: () => Promise<GenerationParts>): Promise<Submission>;
  /** From now on the server may have it, and it is on disk. The oldest bodies make room for it. */
  submitting(operation: PendingOperation, submission: Submission): Promise<PendingOperation>;
  /** The server has a job for it: the body is needed no more. */
  accepted(operation: PendingOperation, jobId: unknown): Promise<PendingOperation>;
  /** The id of its row in the history, which is made only once. */
  history(operation: PendingOperation, createHistory: () => unknown): Promise<number | string>;
  /** One that has gone already stays so. */
  remove(operation: PendingOperation): Promise<void>;
  findByJob(accountId: string, jobId: string): Promise<PendingOperation | null>;
}

export function createOperationStore(dependencies: Dependencies): OperationStore {
  const { statePath, getDatabase, maxPayloadBytes = MOST_PAYLOAD_BYTES } = dependencies;
  const inTurn = createChain();
  const folder = `${statePath}.payloads`;
  const snapshotOf = ({ operation_id }: Pick<PendingOperation, 'operation_id'>) => `${sha256(operation_id)}.json`;
  let isTidy = false;
  /** The bodies on disk, by the names of their files, once they were listed: hundreds of generations ask for them. */
  let keptSizes: Map<string, number> | null = null;

  async function read(): Promise<OperationState> {
    const text = await readIfThere(statePath);
    const state = text === null ? {} : parseState(String(text));
    followFiles(state);
    if (!isTidy) await removeRemains(state);
    isTidy = true;
    return state;
  }

  /** Files move while their generation is pending; the library notes it in the same commit as their records. */
  function followFiles(state: OperationState): void {
    const library = getDatabase();
    const places = library?.getPendingGenerations() ?? new Map<string, string>();
    const known = new Set(Object.values(state).map((record) => record.operation_id));
    for (const id of places.keys()) if (!known.has(id)) library?.forgetPendingGeneration(id);
    const moved = Object.entries(state).flatMap(([key, record]) => {
      const path = places.get(record.operation_id);
      return isCurrent(record) && path !== undefined && path !== record.asset_path ? [{ key, record, path }] : [];
    });
    // All of them first: files may have taken each other's places.
    for (const { key } of moved) delete state[key];
    for (const { record, path } of moved) {
      if (path) state[keyOf(record.account_id, path)] = { ...record, asset_path: path, asset_id: null };
      else isTidy = false;
    }
  }

  /** Half-written bodies, those that never left and those whose file is gone would use up the room for new ones. */
  async function removeRemains(state: OperationState): Promise<void> {
    const sent = Object.values(state).filter((record) => !isCurrent(record) || record.phase === 'submitting');
    const wanted = new Set(sent.map(snapshotOf));
    const names = await readdir(folder).catch(() => []);
    const remains = names.filter((name) => !wanted.has(name));
    await Promise.all(remains.map((name) => rm(join(folder, name), { force: true }).catch(() => {})));
    keptSizes = null;
  }

  const change = <Result>(edit: (state: OperationState) => Result | Promise<Result>): Promise<Result> =>
    inTurn(async () => {
      const state = await read();
      const result = await edit(state);
      await replaceFile(statePath, JSON.stringify(state));
      return result;
    });

  async function readSnapshot(operation: PendingOperation): Promise<Submission | null> {
    // Until it is submitted, the latest words and pictures count.
    const body = operation.phase === 'submitting' ? await readIfThere(join(folder, snapshotOf(operation))) : null;
    return body && { ...submittedParts(body, operation.operation_id), body };
  }

  async function writeSnapshot(state: OperationState, operation: PendingOperation, body: Buffer): Promise<void> {
    keptSizes ??= await readSizes();
    const sizes = keptSizes;
    if (operation.phase === 'submitting' && sizes.has(snapshotOf(operation))) return;
    for (const record of Object.values(state)) {
      const total = [...sizes.values()].reduce((sum, size) => sum + size, body.length);
      if (total <= maxPayloadBytes) break;
      if (sizes.has(snapshotOf(record))) await dropSnapshot(record);
    }
    await replaceFile(join(folder, snapshotOf(operation)), body);
    sizes.set(snapshotOf(operation), body.length);
  }

  async function readSizes(): Promise<Map<string, number>> {
    const names = await readdir(folder).catch(() => []);
    // Another operation's body goes as soon as the server has its job.
    const sizeOf = (name: string) => stat(join(folder, name)).then(({ size }) => size, noneIfGone);
    return new Map(await Promise.all(names.map(async (name) => [name, await sizeOf(name)] as const)));
  }

  async function dropSnapshot(operation: Pick<PendingOperation, 'operation_id'>): Promise<void> {
    await rm(join(folder, snapshotOf(operation)), { force: true }).catch(() => {});
    keptSizes?.delete(snapshotOf(operation));
  }

  return {
    resolve: (file, accountId, legacy) =>
      change((state) => {
        const { path } = file;
        const own = recordsOf(state, accountId, path);
        const [[, known] = []] = own;
        if (own.length > 1) {
          throw new Error(ui('Multiple pending operations match this asset. Resolve them before generating again.'));
        }
        if (known) return { operation: structuredClone(known), isRecovered: true };

        const older = Object.entries(state).filter(([, record]) => !isCurrent(record));
        if (older.length > 0 && !legacy) return { needsLegacyRequest: true as const };
        const previous = older.find(([key]) => key === legacy?.key);
        if (older.length > 0 && !previous) {
          throw new Error(
            ui(
              'Older pending AI operations cannot be matched safely. Recover those operations before starting a new generation; no new request was sent.',
            ),
          );
        }
        const operation = newOperation(accountId, path, previous?.[1], legacy?.settings);
        // From here on the library follows the file.
        getDatabase()?.notePendingGeneration(operation.operation_id, path);
        if (previous) delete state[previous[0]];
        state[keyOf(accountId, path)] = operation;
        return { operation: structuredClone(operation), isRecovered: previous !== undefined };
      }),

    async payload(operation, prepare) {
      const kept = await inTurn(async () => readSnapshot(stored(await read(), operation)));
      if (kept) return kept;
      // Outside the turns: others need not wait for pictures.
      const { images, ...parts } = await prepare();
      const { settings_snapshot: settings = parts.settings, context_snapshot: context = parts.context } = operation;
      return { settings, context, body: submissionOf(operation.operation_id, { settings, context, images }) };
    },

    submitting: (operation, { settings, context, body }) =>
      change(async (state) => {
        const record = stored(state, operation);
        await writeSnapshot(state, record, body);
        const sent = { phase: 'submitting' as const, settings_snapshot: settings, context_snapshot: context };
        return structuredClone(Object.assign(record, sent));
      }),

    async accepted(operation, jobId) {
      const record = await change((state) => {
        const kept = stored(state, operation);
        if (typeof jobId !== 'string' || jobId === '' || (kept.job_id && kept.job_id !== jobId)) throw storeError();
        return structuredClone(Object.assign(kept, { job_id: jobId, phase: 'accepted' as const }));
      });
      await dropSnapshot(record);
      return record;
    },

    history: (operation, createHistory) =>
      change((state) => {
        const record = stored(state, operation);
        const id = record.history_id ?? createHistory();
        if (typeof id !== 'number' && typeof id !== 'string') throw new Error(ui('Local database unavailable'));
        record.history_id = id;
        return id;
      }),

    async remove(operation) {
      await change((state) => {
        for (const [key, record] of Object.entries(state)) {
          if (record.operation_id === operation.operation_id) delete state[key];
        }
      });
      getDatabase()?.forgetPendingGeneration(operation.operation_id);
      await dropSnapshot(operation);
    },

    findByJob: (accountId, jobId) =>
      inTurn(async () => {
        const found = Object.values(await read())
          .filter(isCurrent)
          .filter((record) => record.account_id === accountId && record.job_id === jobId);
        if (found.length > 1) throw storeError();
        return found[0] ?? null;
      }),
  };
}

function recordsOf(state: OperationState, accountId: string, path: string): [key: string, PendingOperation][] {
  return Object.entries(state).flatMap(([key, record]) =>
    isCurrent(record) && record.account_id === accountId && record.asset_path === path ? [[key, record]] : [],
  );
}

/** The record of an operation, which may have been removed since. */
function stored(state: OperationState, { operation_id, account_id }: PendingOperation): PendingOperation {
  const record = Object.values(state)
    .filter(isCurrent)
    .find((one) => one.operation_id === operation_id && one.account_id === account_id);
  if (!record) throw storeError();
  return record;
}

function newOperation(
  accountId: string,
  path: string,
  previous?: { operation_id: string; job_id?: string | null },
  settings?: Record<string, unknown>,
): PendingOperation {
  const jobId = previous?.job_id;
  return {
    version: 2,
    account_id: accountId,
    asset_path: path,
    asset_id: null,
    operation_id: previous?.operation_id ?? randomUUID(),
    phase: jobId ? 'accepted' : 'preparing',
    created_at: new Date().toISOString(),
    ...(jobId && { job_id: jobId }),
    ...(previous && !jobId && { legacy_uncertain: true as const }),
    ...(settings && { settings_snapshot: structuredClone(settings) }),
  };
}

function noneIfGone(error: unknown): 0 {
  if (errorCode(error) === 'ENOENT') return 0;
  throw error;
}

/** Null when there is none; any other trouble means that nobody knows what it holds. */
async function readIfThere(path: string): Promise<Buffer<ArrayBuffer> | null> {
  try {
    return await readFile(path);
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return null;
    throw storeError();
  }
}
