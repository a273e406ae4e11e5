import { errorCode, errorText } from '../../../shared/values.ts';
import { ServerError, type ServerFailure } from './server-connection.ts';
import { TransferError, type TransferFailureCode, type TransferOptions, type TransferResult } from './types.ts';

/** What a transfer has to know from its start; the login goes no other way. */
export type TransferOrder = Pick<
  TransferOptions,
  'job' | 'credentials' | 'remoteName' | 'remoteFolder' | 'known' | 'isHeld' | 'ending'
>;

/** To the thread of the transfers. */
export type TransferCommand =
  | { upload: number; order: TransferOrder }
  | { upload: number; stop: 'pause' | 'close' }
  | { answers: Answer[] }
  | { speedLimit: unknown };

/** What a transfer tells the one who wants it, in this order. With a number, it waits for the answer. */
export interface TransferCall {
  name: 'onLog' | 'onProgress' | 'onResume' | 'onStage';
  values: unknown[];
  question?: number;
}

/** From the thread of the transfers. */
export interface TransferNews {
  upload: number;
  calls: TransferCall[];
  /** With the last news of a transfer. */
  end?: { result: TransferResult } | { error: PackedError };
}

export interface Answer {
  question: number;
  isRefused: boolean;
}

/** Whoever wants the transfer has answered a question with an error, and knows which. */
export class AnsweredWithError extends Error {}

/** An error on its way between threads, which would keep nothing but its text. */
export interface PackedError {
  message: string;
  code: string;
  isAnswer: boolean;
  failure: ServerFailure | null;
  failureCode: TransferFailureCode | null;
}

export const packError = (error: unknown): PackedError => ({
  message: errorText(error),
  code: errorCode(error),
  isAnswer: error instanceof AnsweredWithError,
  failure: error instanceof ServerError ? error.failure : null,
  failureCode: error instanceof TransferError ? error.failureCode : null,
});

export function unpackError({ message, code, failure, failureCode }: PackedError): Error {
  if (failureCode) return new TransferError(message, failureCode);
  return failure ? new ServerError(failure, message, code) : Object.assign(new Error(message), { code });
}
