import type { UploadFailureCode } from '../../../../shared/records/upload.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText, isRecord } from '../../../../shared/values.ts';
import { isNetworkError } from '../../../integrations/transports/network.ts';

export const NO_FILE = ui('Source path is not a file.');

/** Ends an upload with a text for the user. */
export class UploadFailure extends Error {
  readonly failureCode: UploadFailureCode;

  constructor(message: string, failureCode: UploadFailureCode) {
    super(message);
    this.name = 'UploadFailure';
    this.failureCode = failureCode;
  }
}

const FAILED_DATA_CONNECTION = /SSLV3_ALERT_HANDSHAKE_FAILURE|handshake failure.*data socket/is;

/** What of an error the job keeps. */
export function failureOf(error: unknown, agency: string): { message: string; failureCode: UploadFailureCode } {
  const message = readingProblem(error) ?? (errorText(error) || ui('Upload failed.'));
  const isDataConnection = agency === 'Shutterstock' && FAILED_DATA_CONNECTION.test(message);
  return {
    message: isDataConnection
      ? ui(
          'Shutterstock’s FTPS data connection failed. Retry will check the remote temporary file and safely finalize a complete upload or restart an incomplete one.',
        )
      : message,
    failureCode: failureCodeOf(error) ?? (isConnectionFailure(error) ? 'agency-connection' : 'transfer'),
  };
}

/** The layers below name the kind of a failure where they know it. */
export function failureCodeOf(error: unknown): UploadFailureCode | null {
  const code = isRecord(error) ? error.failureCode : null;
  return typeof code === 'string' && code !== '' ? (code as UploadFailureCode) : null;
}

const PORTAL_CONNECTION =
  /ERR_(INTERNET_DISCONNECTED|NAME_NOT_RESOLVED|NETWORK_\w+|ADDRESS_UNREACHABLE|TIMED_OUT|CONNECTION_\w+)/;

/** Whether the internet may be away. Web portals tell it in the words of the browser. */
export const isConnectionFailure = (error: unknown): boolean =>
  isNetworkError(error) || PORTAL_CONNECTION.test(errorText(error));

/** What the system says of a file that is away, in plain words; null for anything else. Threads pass on its text only. */
export function readingProblem(error: unknown): string | null {
  const text = errorText(error);
  if (/^(ENOENT|ENOTDIR):/.test(text)) return ui('Source file is missing.');
  if (/^(EACCES|EPERM):/.test(text)) return ui('Source file cannot be read.');
  return text === NO_FILE ? NO_FILE : null;
}
