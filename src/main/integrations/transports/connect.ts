import { Client as FtpClient } from 'basic-ftp';
import ssh2, { type Client as SshClient } from 'ssh2';
import { createFtpConnection } from './ftp-connection.ts';
import type { ServerConnection, ServerLogin } from './server-connection.ts';
import { createSftpConnection } from './sftp-connection.ts';
import { createSourceReader, createSpeedLimit } from './speed-limit.ts';

export interface ServerClients {
  ftpClientFactory(timeoutMs: number): FtpClient;
  sftpClientFactory(): SshClient;
}

/** A connection to this server; it still has to sign in. */
export type Connect = (login: ServerLogin) => ServerConnection;

export function createConnect(
  {
    ftpClientFactory = (timeoutMs) => new FtpClient(timeoutMs),
    sftpClientFactory = () => new ssh2.Client(),
  }: Partial<ServerClients> = {},
  readSource = createSourceReader(createSpeedLimit()),
): Connect {
  return (login) =>
    login.protocol === 'SFTP'
      ? createSftpConnection(login, sftpClientFactory(), readSource)
      : createFtpConnection(login, ftpClientFactory(login.timeoutMs), readSource);
}
