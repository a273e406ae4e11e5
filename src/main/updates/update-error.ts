import { errorCode } from '../../shared/values.ts';

type UpdateErrorCode =
  | 'invalid-version'
  | 'invalid-manifest'
  | 'bad-signature'
  | 'not-configured'
  | 'insecure-url'
  | 'network'
  | 'bad-download'
  | 'not-found'
  | 'unauthorized'
  | 'rate-limited'
  | 'disk-space';

/** Every failure of a signed download. Pages see the code, only the log sees the message. */
export class UpdateError extends Error {
  override readonly name = 'UpdateError';
  readonly code: UpdateErrorCode;

  constructor(code: UpdateErrorCode, message: string = code) {
    super(message);
    this.code = code;
  }
}

/** The code of any failure: ours, the file system's, or "error". */
export const failureCode = (error: unknown): string => errorCode(error) || 'error';
