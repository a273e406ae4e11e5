import type { UploadFailureCode } from '../../../../shared/records/upload.ts';
import { ui } from '../../../../shared/ui.ts';
import { errorText, isRecord } from '../../../../shared/values.ts';
import { isNetworkError } from '../../../integrations/transports/network.ts';
import { ServerError } from '../../../integrations/transports/server-connection.ts';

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
  const isDataConnection = agency === 'Shutterstock' && FAILED_DATA_CONNECTION.test(errorText(error));
  const message =
    readingProblem(error) ?? connectionProblem(error, agency) ?? (errorText(error) || ui('Upload failed.'));
  return {
    message: isDataConnection
      ? ui(
          'Shutterstock’s FTPS data connection failed. Retry will check the remote temporary file and safely finalize a complete upload or restart an incomplete one.',
        )
      : message,
    failureCode: failureCodeOf(error) ?? (isOfAgency(error) && !isDataConnection ? 'agency-connection' : 'transfer'),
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

export const isServerFull = (error: unknown): boolean => error instanceof ServerError && error.failure === 'full';

/** Whether every other file would fail as well: a server that refuses the login, for example, has seen none of them. */
const isOfAgency = (error: unknown): boolean =>
  isConnectionFailure(error) || (error instanceof ServerError && error.failure !== 'refused');

/** In place of a code of the network or the browser. Null where the server has given its own reason. */
function connectionProblem(error: unknown, agency: string): string | null {
  if (!(error instanceof ServerError)) {
    return PORTAL_CONNECTION.test(errorText(error)) ? ui`The web site of ${agency} could not be reached.` : null;
  }
  switch (error.failure) {
    case 'login-refused':
      return ui`The server of ${agency} rejected the saved login. Check it in Agency settings.`;
    case 'full':
      return ui`The server of ${agency} takes no more connections at the moment.`;
    case 'certificate':
      return ui`No secure connection to the server of ${agency} could be made. Nothing was sent.`;
    case 'host-key':
      return ui('The server’s host key changed. Connection refused for security.');
    case 'unknown-host':
      return ui`The server of ${agency} could not be found. Check its address in Agency settings.`;
    case 'unreachable':
      return ui`The server of ${agency} did not answer.`;
    case 'lost':
      return ui`The connection to the server of ${agency} was lost.`;
    default:
      return null;
  }
}

/** What the system says of a file that is away, in plain words; null for anything else. Threads pass on its text only. */
export function readingProblem(error: unknown): string | null {
  if (isMissing(error)) return ui('Source file is missing.');
  const text = errorText(error);
  if (/^(EACCES|EPERM):/.test(text)) return ui('Source file cannot be read.');
  return text === NO_FILE ? NO_FILE : null;
}

export const isMissing = (error: unknown): boolean => /^(ENOENT|ENOTDIR):/.test(errorText(error));
