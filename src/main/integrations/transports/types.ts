import type { TransferProtocol } from '../../../shared/records/agency.ts';
import { isRecord } from '../../../shared/values.ts';

/** What the upload queue asks of the transfers. One service for all of them: they share the speed limit. */
export interface Transfers {
  /**
   * Resolves only when the server holds the whole file under its final name. Rejects with an error that carries a
   * `TransferFailureCode`, or with one that `isNetworkError` can judge; the server's own reason is its message.
   */
  uploadToAgency(options: TransferOptions): Promise<TransferResult>;
  /** Files will be sent in a moment: what takes its time may start. */
  getReady?(): void;
  /** In million bytes a second, for all running transfers together; anything but a number above 0 means no limit. */
  setUploadSpeedLimit(megabytesPerSecond: unknown): void;
}

/** `duplicate`: the final name is taken, and the user has not allowed a replacement. `paused`: stopped by `signal`. */
export type TransferFailureCode = 'duplicate' | 'paused' | 'unsupported';

export class TransferError extends Error {
  readonly failureCode: TransferFailureCode;

  constructor(message: string, failureCode: TransferFailureCode) {
    super(message);
    this.name = 'TransferError';
    this.failureCode = failureCode;
  }
}

/** The file is not the one any more that was to be sent. */
export const isSourceChanged = (error: unknown): boolean => isRecord(error) && error.failureCode === 'source-changed';

export interface TransferOptions {
  job: TransferJob;
  credentials: UploadCredentials;
  /** The final name on the server, already made safe with `safeRemoteName`. */
  remoteName: string;
  /** Empty for the folder in which the login lands; absent for the agency's usual one. */
  remoteFolder?: string | null;
  /** The SHA-256 of the file to be sent, in lower-case hexadecimal digits. */
  fingerprint: string;
  /**
   * How many bytes of the file the server holds. What must be stored is waited for: by it, a later attempt tells that
   * what it finds on the server is its own. That is all of a file before it gets its final name; and of one that goes
   * out under that name, the first byte before it is sent.
   */
  onProgress(bytes: number, mustBeStored?: boolean): unknown;
  /** Where the transfer starts from; told again with 0 when it has to start over. */
  onResume(bytes: number): unknown;
  /** Gives the connection before it is opened: closing it stops the transfer. */
  onClient(client: TransferClient): void;
  onLog?(event: string, details: Record<string, unknown>): void;
  /** Told when the last byte has left the disk: `verifySource` will soon be asked. */
  onRead?(): void;
  /**
   * Asked when everything is sent, before the file gets its final name there, if the local file no longer has its
   * `fingerprint` but this one, or if it is `isMade`. A rejection stops the transfer with it. One that
   * `isSourceChanged` knows also removes from the server what was sent: no attempt could go on from there.
   */
  verifySource(sent: string): Promise<void>;
  /** The local file was made of another one for this transfer. */
  isMade?: boolean;
  signal?: AbortSignal;
}

/** The fields of an upload job that a transfer reads. */
export interface TransferJob {
  /** Names the temporary file on the server. */
  id: number | string;
  agency: string;
  filename: string;
  /** The local file to send. */
  sourcePath: string;
  fileSizeBytes: number;
  /** The last progress stored by an earlier attempt of the same job; 0 for a first attempt. */
  bytesSent: number;
  fingerprint: string | null;
  /** 1 when the user has allowed to replace a file of the same name. */
  allowDuplicateUpload?: number | boolean;
  mediaKind?: 'photo' | 'video';
  /** The file was made anew for this attempt: what an earlier one left on the server is none of its bytes. */
  resetPartial?: boolean;
  /** Nothing is sent any more: what earlier attempts have left under a temporary name goes. */
  isGivenUp?: boolean;
}

export interface TransferResult {
  bytesSent: number;
  /** With the folder in front where the protocol has no current folder. */
  remoteName: string;
  /** The server had the whole file from an earlier attempt of this job: nothing was sent. */
  recovered?: true;
}

export interface TransferClient {
  close(): void;
}

/** A saved login, decrypted. Those of agencies with a server of their own say how to reach it. */
export interface UploadCredentials {
  username: string;
  password: string;
  /** Absent for Shutterstock and Pond5 (FTPS), Adobe Stock (SFTP) and Getty Images / iStock (web site). */
  protocol?: TransferProtocol;
  host?: string;
  port?: number;
  folder?: string;
  /** SFTP: the SHA-256 of the server's key, in hexadecimal digits, as accepted when the login was tested. */
  hostKey?: string | null;
}
