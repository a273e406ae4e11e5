import type { GenerationUsage } from '../../../shared/records/generation.ts';
import { ui } from '../../../shared/ui.ts';

/** Sends one generation action to Ferlane's server and answers its JSON. */
export type GenerationRequest = (
  action: 'limits' | 'submit' | 'batch' | 'ack' | 'timings' | 'batch-timings',
  /** A body that is JSON already is sent as it is. */
  body: Record<string, unknown> | Buffer<ArrayBuffer>,
) => Promise<unknown>;

/** Of the account that is signed in; null without one. */
export type GetAccountId = () => string | null;

/** One file, wherever it is by now. */
export interface LocatedFile {
  readonly path: string;
}

/** What the server writes the metadata from. */
export interface GenerationParts {
  settings: Record<string, unknown>;
  context: Record<string, unknown>;
  /** JPEG pictures as data addresses. */
  images: Buffer[];
}

/** A job as the server describes it. */
export interface GenerationJob {
  id: string;
  /** "completed" and "failed" are its ends. */
  state: string;
  metadata?: Record<string, unknown>;
  last_error?: string;
  model?: string;
  credits?: number;
  usage?: GenerationUsage;
}

export const ACCOUNT_CHANGED = ui('Account changed. Reconnect with the original account.');
