import { ui } from '../../../shared/ui.ts';
import type { ServerFailure, ServerLogin } from '../../integrations/transports/server-connection.ts';

/** The built-in agencies with a file server of their own. */
export interface ServerAgency {
  name: 'Shutterstock' | 'Adobe Stock' | 'Pond5';
  protocol: 'FTPS' | 'SFTP';
  file: string;
  tlsVersion?: ServerLogin['tlsVersion'];
  /** How the log names what is saved. */
  login: string;
  /** Shown when the user name or the password is empty. */
  incomplete: string;
  /** What the user reads instead of the server's words. */
  texts: Partial<Record<ServerFailure, string>> & { otherwise: string };
}

export const shutterstock: ServerAgency = {
  name: 'Shutterstock',
  protocol: 'FTPS',
  file: 'shutterstock-ftps-credentials.enc',
  // Its server fails with a newer one.
  tlsVersion: 'TLSv1.2',
  login: 'Shutterstock FTPS',
  incomplete: ui('Enter both your Shutterstock contributor username and password.'),
  texts: {
    'login-refused': ui('Shutterstock rejected these credentials. Check your contributor username/email and password.'),
    certificate: ui('The secure FTPS certificate check failed; no credentials were saved.'),
    'unknown-host': ui('Could not resolve Shutterstock’s FTPS server. Check your internet connection.'),
    unreachable: ui('Could not reach Shutterstock’s FTPS server. Check your network or firewall.'),
    otherwise: ui('Could not connect to Shutterstock FTPS. Check your network and try again.'),
  },
};

export const pond5: ServerAgency = {
  name: 'Pond5',
  protocol: 'FTPS',
  file: 'pond5-ftps-credentials.enc',
  login: 'Pond5 FTPS',
  incomplete: ui('Enter both your Pond5 contributor username and password.'),
  texts: {
    'login-refused': ui('Pond5 rejected these credentials. Check your contributor username/email and password.'),
    certificate: ui('The secure Pond5 FTPS certificate check failed; no credentials were saved.'),
    'unknown-host': ui('Could not resolve Pond5’s FTPS server. Check your internet connection.'),
    unreachable: ui('Could not reach Pond5’s FTPS server. Check your network or firewall.'),
    otherwise: ui('Could not connect to Pond5 FTPS. Check your network and try again.'),
  },
};

export const adobeStock: ServerAgency = {
  name: 'Adobe Stock',
  protocol: 'SFTP',
  file: 'adobe-stock-sftp-credentials.enc',
  login: 'Adobe Stock SFTP',
  incomplete: ui('Enter your Adobe SFTP login ID and generated password.'),
  texts: {
    'host-key': ui(
      'Adobe Stock’s SFTP host key changed. Connection refused for security; verify this with Adobe before continuing.',
    ),
    'login-refused': ui(
      'Adobe Stock rejected this SFTP login. Check the login ID and generate a fresh SFTP password in the Contributor Portal.',
    ),
    'unknown-host': ui('Could not resolve Adobe Stock’s SFTP server. Check your internet connection.'),
    unreachable: ui('Could not reach Adobe Stock’s SFTP server. Check your network or firewall.'),
    otherwise: ui('Could not connect to Adobe Stock SFTP. Check your network and try again.'),
  },
};
