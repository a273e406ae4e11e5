import type { TransferProtocol } from '../../../shared/records/agency.ts';

/** How to reach a server and sign in. */
export interface ServerLogin {
  protocol: TransferProtocol;
  host: string;
  port: number;
  username: string;
  password: string;
  /** How long the server may stay silent. */
  timeoutMs: number;
  /** SFTP: the only key that the server may show, as the SHA-256 in hexadecimal digits; without one, any. */
  hostKey?: string | null;
  /** FTPS: for a server that fails with a newer one. */
  tlsVersion?: 'TLSv1.2';
  /** FTP: the server may not tell the size of a single file, but it lists them. */
  onlyListsSizes?: boolean;
}

/**
 * One connection to an agency's file server, the same for all protocols. Everything it rejects with is a `ServerError`,
 * apart from failures to read the local file. Names are those of files in the current folder.
 */
export interface ServerConnection {
  /** The password leaves only after the server has proven who it is; plain FTP cannot prove it. */
  signIn(): Promise<void>;
  /** SFTP: the key that the server has shown. */
  readonly hostKey: string | null;
  /** Goes on in this folder below the one in which the login lands; empty for that one itself. */
  enter(folder: string): Promise<void>;
  /** Rejects unless the server has this folder. */
  requireFolder(folder: string): Promise<void>;
  /** How the server is told this file's name. */
  pathOf(name: string): string;
  /** In one go. Null when there is no such file; rejects when the server cannot say. */
  sizesOf(...names: string[]): Promise<(number | null)[]>;
  remove(name: string): Promise<void>;
  /** Answers the size that the file has under its new name; null when nothing lies there any more. */
  rename(from: string, to: string): Promise<number | null>;
  /** From which byte on a cut upload has to be sent, when the server holds so many. */
  resumeFrom(bytes: number): number;
  /** Resolves with the number of bytes that the server has taken, those before the start included. */
  send(upload: FileUpload): Promise<number>;
  readonly isOpen: boolean;
  /** Whatever is under way rejects at once. The server learns that a file on its way was not whole. */
  close(): void;
}

export interface FileUpload {
  /** The local file. */
  path: string;
  size: number;
  /** The SHA-256 of all its bytes. Rejects with "source-changed" before the last ones leave if they have another. */
  fingerprint: string;
  /** Its name on the server. With an offset of 0, a file of this name is written over. */
  name: string;
  offset: number;
  /** Called when the server is about to take the first byte: what lay under the name is written over by now. */
  onOpened(): void;
  onProgress(bytes: number): void;
  onLog(event: string, details: Record<string, unknown>): void;
}

/** All that a server, or the way to it, can do wrong, as far as anybody treats it differently. */
export type ServerFailure =
  | 'login-refused'
  /** It takes no more connections for now, whoever asks. */
  | 'full'
  /** The certificate is not trusted, or not this server's; or no secure connection came about. */
  | 'certificate'
  /** The SFTP server is not the one of before. */
  | 'host-key'
  | 'unknown-host'
  | 'unreachable'
  /** The connection was there and broke. */
  | 'lost'
  /** The server's own "no" to a folder, a name, a file; the message is its reason. */
  | 'refused';

export class ServerError extends Error {
  readonly failure: ServerFailure;
  /** A network code such as "ETIMEDOUT", or the server's own for a refusal. */
  readonly code: string;

  constructor(failure: ServerFailure, message: string, code = '', cause?: unknown) {
    super(message, { cause });
    this.name = 'ServerError';
    this.failure = failure;
    this.code = code;
  }
}

export class HostKeyChanged extends ServerError {
  /** The new one, as the login names them. */
  readonly hostKey: string;

  constructor(hostKey: string) {
    super('host-key', 'The server’s host key changed. Connection refused for security.');
    this.hostKey = hostKey;
  }
}

export const connectionClosed = () => new ServerError('lost', 'The connection was closed.', 'ECONNABORTED');

const UNREACHABLE = new Set(['ETIMEDOUT', 'ECONNREFUSED', 'ENETUNREACH', 'EHOSTUNREACH']);
const LOST = new Set(['ECONNRESET', 'EPIPE', 'ECONNABORTED']);

/** The failures that all protocols share: those of the network itself. */
export function networkFailure(error: Error, code: string): ServerError | null {
  if (code === 'ENOTFOUND' || code === 'EAI_AGAIN') return new ServerError('unknown-host', error.message, code, error);
  if (UNREACHABLE.has(code)) return new ServerError('unreachable', error.message, code, error);
  if (LOST.has(code)) return new ServerError('lost', error.message, code, error);
  return null;
}
