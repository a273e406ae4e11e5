import { createHash } from 'node:crypto';
import { ui } from '../../../shared/ui.ts';
import { isRecord } from '../../../shared/values.ts';
import type { GenerationParts } from './types.ts';

/**
 * What is kept of one generation from the moment it is asked for until its result is saved: the key under which the
 * server knows it, so that no retry is charged again, and its job.
 */
export interface PendingOperation {
  version: 2;
  account_id: string;
  asset_path: string;
  asset_id: string | null;
  /** Goes with every submission: the server takes the same one only once. */
  operation_id: string;
  phase: 'preparing' | 'submitting' | 'accepted';
  created_at: string;
  job_id?: string | null;
  /** Taken over from an older version, which may have submitted it. */
  legacy_uncertain?: true;
  /** What was submitted, but for the pictures. */
  settings_snapshot?: Record<string, unknown>;
  context_snapshot?: Record<string, unknown>;
  history_id?: number | string;
}

/** Of an older version; it does not say whom it belongs to. */
export interface LegacyOperation {
  version?: unknown;
  operation_id: string;
  job_id?: string | null;
}

export type OperationState = Record<string, PendingOperation | LegacyOperation>;

export const storeError = () =>
  new Error(ui('Pending generation state could not be read. Restore it before retrying.'));

export const isCurrent = (record: PendingOperation | LegacyOperation): record is PendingOperation =>
  record.version === 2;

/** The state file's content; anything that is not in order fails, so that nothing ever overwrites it. */
export function parseState(text: string): OperationState {
  const state = parsed(text);
  if (!isRecord(state) || !Object.values(state).every(isOperation)) throw storeError();
  return state as OperationState;
}

/** The JSON of a submission. The pictures, whose addresses need no escapes, are copied as they are. */
export function submissionOf(operationId: string, { settings, context, images }: GenerationParts): Buffer<ArrayBuffer> {
  const fields = JSON.stringify({ operation_id: operationId, settings, context });
  const pictures = images.flatMap((image, place) => [Buffer.from(place === 0 ? '"' : '","'), image]);
  const end = images.length === 0 ? ']}' : '"]}';
  return Buffer.concat([Buffer.from(`${fields.slice(0, -1)},"images":[`), ...pictures, Buffer.from(end)]);
}

/** What stands in a submission beside its pictures; it must be the one of this operation. */
export function submittedParts(submission: Buffer, operationId: string): Omit<GenerationParts, 'images'> {
  const snapshot = parsed(String(submission));
  const { operation_id: id, settings, context, images } = isRecord(snapshot) ? snapshot : {};
  if (id !== operationId || !isRecord(settings) || !isRecord(context) || !Array.isArray(images)) throw storeError();
  return { settings, context };
}

export const keyOf = (accountId: string, path: string): string =>
  `operation:${sha256(JSON.stringify([accountId, ['path', path]]))}`;

/** Older versions named an operation after everything that was submitted. */
export const legacyKeyOf = (
  identity: string,
  assetPath: string,
  { settings, context, images }: GenerationParts,
): string => sha256(JSON.stringify({ identity, assetPath, settings, context, images: images.map(String) }));

export const sha256 = (text: string): string => createHash('sha256').update(text).digest('hex');

function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw storeError();
  }
}

const PHASES = ['preparing', 'submitting', 'accepted'];

function isOperation(record: unknown): boolean {
  if (!isRecord(record)) return false;
  const { version, operation_id: id, job_id: job, account_id: account, asset_path: path, phase } = record;
  const isKnown = typeof id === 'string' && /^[A-Za-z0-9_.:-]{1,128}$/.test(id);
  if (!isKnown || (job !== undefined && job !== null && typeof job !== 'string')) return false;
  return version !== 2 || (typeof account === 'string' && typeof path === 'string' && PHASES.includes(String(phase)));
}
