import type { TransferProtocol } from '../../../shared/records/agency.ts';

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

/**
 * `duplicate`: the final name is taken, and the user has not allowed a replacement. `paused`: stopped by `signal`.
 * `source-changed`: the local file is not the one any more that was to be sent.
 */
export type TransferFailureCode = 'duplicate' | 'paused' | 'source-changed' | 'unsupported';

export class TransferError extends Error {
  readonly failureCode: TransferFailureCode;

  constructor(message: string, failureCode: TransferFailureCode) {
    super(message);
    this.name = 'TransferError';
    this.failureCode = failureCode;
  }
}

export interface TransferOptions {
  job: TransferJob;
  credentials: UploadCredentials;
  /** The final name on the server, already made safe with `safeRemoteName`. */
  remoteName: string;
  /** Empty for the folder in which the login lands; absent for the agency's usual one. */
  remoteFolder?: string | null;
  /** What is known of that name; nothing else there may be taken for the job's own, written over or deleted. */
  known?: KnownName;
  /** All of it is sent, but it waits for its name: what belongs to it comes first. */
  isHeld?: boolean;
  /**
   * Nothing is sent any more. `clear`: what lies there of the job goes, `settle`: only if the agency has not all of it.
   */
  ending?: 'clear' | 'settle';
  /** How many bytes of the file the server holds. */
  onProgress(bytes: number): unknown;
  /** Where the transfer starts from; told again with 0 when it has to start over. */
  onResume(bytes: number): unknown;
  /** What the server has of the file from now on. It is waited for: by it, a later attempt knows its own file there. */
  onStage(stage: TransferStage): unknown;
  /** Gives the connection before it is opened: closing it stops the transfer. */
  onClient(client: TransferClient): void;
  onLog?(event: string, details: Record<string, unknown>): void;
  signal?: AbortSignal;
}

/**
 * `sending`: the first byte is about to leave. `naming`: the last one has, and the file is about to get its final name.
 * `removing`: what lies under that name is about to go. `gone`: nothing is left there.
 */
export type TransferStage = 'sending' | 'naming' | 'removing' | 'gone';

export interface KnownName {
  /** How far an earlier attempt of the same job has come. */
  own?: {
    stage: Exclude<TransferStage, 'gone'>;
    size: number;
    /** It has sent the same bytes: they can be completed. */
    isSame: boolean;
  };
  /** The size of a file that another job has begun to send under this very name, and may have left half done. */
  half?: number;
  /** The whole file has been sent already by another job: if it is still there, it will do. */
  isSent?: boolean;
  /** The user allows to write over the file of this name. */
  mayReplace?: boolean;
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
  /** The SHA-256 of its bytes, in lower-case hexadecimal digits: the last ones leave only if all of them have it. */
  fingerprint: string;
  mediaKind?: 'photo' | 'video';
}

export interface TransferResult {
  bytesSent: number;
  /** With the folder in front where the protocol has no current folder. */
  remoteName: string;
  /** The server had the whole file already: nothing was sent. */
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
