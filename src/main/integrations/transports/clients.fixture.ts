import { Client as FtpClient } from 'basic-ftp';
import ssh2 from 'ssh2';
import type { ServerClients } from './connect.ts';

export interface TestClients {
  ca: string;
  privateKey: string;
  /** How long a server may stay silent. */
  timeoutMs?: number | undefined;
}

/** Clients that know the test servers: the program itself trusts what the system does, and signs in by passwords. */
export const testClients = ({ ca, privateKey, timeoutMs }: TestClients): ServerClients => ({
  ftpClientFactory: (usualMs) => trusting(new FtpClient(timeoutMs ?? usualMs), ca),
  sftpClientFactory: () => signingIn(new ssh2.Client(), privateKey, timeoutMs),
});

/** Node cannot be told of more certificates once it runs. */
function trusting(client: FtpClient, ca: string): FtpClient {
  const useTLS = client.useTLS.bind(client);
  client.useTLS = (options) => useTLS({ ...options, ca });
  return client;
}

function signingIn(client: ssh2.Client, privateKey: string, keepaliveInterval: number | undefined): ssh2.Client {
  const connect = client.connect.bind(client);
  client.connect = (options) => connect({ ...options, privateKey, ...(keepaliveInterval && { keepaliveInterval }) });
  return client;
}
