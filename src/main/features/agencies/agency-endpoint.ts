import type { ServerAddress, TransferProtocol } from '../../../shared/records/agency.ts';
import { ui } from '../../../shared/ui.ts';

const HOST = /^[a-z\d][a-z\d.-]*$/i;

/** Where a server and port come from: typed by the user, or read from a file of an earlier version. */
interface EndpointInput {
  host?: unknown;
  port?: unknown;
}

export const defaultPort = (protocol: TransferProtocol): number => (protocol === 'SFTP' ? 22 : 21);

/** Every server address passes here, whether typed or saved. Throws with the text for the page. */
export function agencyEndpoint(
  input: EndpointInput,
  protocol: TransferProtocol,
  defaults: ServerAddress,
): ServerAddress {
  const scheme = protocol === 'SFTP' ? /^sftp:\/\//i : /^ftps?:\/\//i;
  const host = String(input.host ?? defaults.host)
    .trim()
    .toLowerCase()
    .replace(scheme, '')
    .replace(/\/$/, '');
  if (!HOST.test(host) || host.includes('..')) throw new Error(ui('Enter a valid server hostname without a path.'));
  const port = Number(input.port ?? defaults.port);
  if (!Number.isInteger(port) || port < 1 || port > 65_535) throw new Error(ui('Enter a port between 1 and 65535.'));
  return { host, port };
}
