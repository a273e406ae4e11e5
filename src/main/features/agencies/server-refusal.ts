import { ui } from '../../../shared/ui.ts';
import { errorText } from '../../../shared/values.ts';
import { ServerError, type ServerFailure } from '../../integrations/transports/server-connection.ts';

const TEXTS: Partial<Record<ServerFailure, string>> = {
  'login-refused': ui('The user name or password is not right.'),
  full: ui('The server takes no more connections at the moment. Try again later.'),
  certificate: ui('The server could not prove who it is. Nothing was sent.'),
  'host-key': ui('The server’s host key changed. Connection refused for security.'),
  'unknown-host': ui('No server has this address. Check the spelling.'),
  unreachable: ui('The server does not answer. Check the address, the port and your network.'),
  lost: ui('The connection to the server was lost. Try again.'),
};

/** Why a server could not be opened, as a sentence for the user. */
export const serverRefusal = (error: unknown): string =>
  (error instanceof ServerError && TEXTS[error.failure]) || errorText(error);
