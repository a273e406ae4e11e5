import { chmodSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Client as FtpClient } from 'basic-ftp';
import ssh2 from 'ssh2';
import {
  type FileServer,
  type OpenSshServer,
  startFileServer,
  startOpenSshServer,
} from '../../../../tools/agency-servers/file-server.ts';
import { unpackServerPrograms } from '../../../../tools/agency-servers/server-programs.ts';
import type { ServerLogin } from './server-connection.ts';
import { createTransports, type Transports } from './transfers.ts';

/** Where the servers' programs cannot be had, their tests are skipped. */
export const canServe = await unpackServerPrograms().then(
  () => true,
  (error) => {
    console.log(`No file servers for the tests: ${error}`);
    return false;
  },
);

export interface TestServer {
  login: Pick<ServerLogin, 'protocol' | 'host' | 'port' | 'username' | 'password'> & { hostKey?: string };
  /** Where uploads arrive. */
  folder: string;
  freeze(): void;
  thaw(): void;
}

export interface TestServers {
  files: FileServer;
  ssh: OpenSshServer;
  byName: Record<ServerName, TestServer>;
  /** Trusts the servers' certificate, and signs in to OpenSSH with its key. */
  transports(options?: { timeoutMs?: number }): Transports;
  stop(): Promise<void>;
}

export const serverNames = ['FTP', 'FTPS', 'SFTP of ProFTPD', 'SFTP of OpenSSH'] as const;
export type ServerName = (typeof serverNames)[number];

type Options = Omit<Parameters<typeof startFileServer>[0], 'folder'>;

export async function startTestServers(options: Options = {}): Promise<TestServers> {
  const folder = mkdtempSync(join(tmpdir(), 'ferlane-servers-'));
  chmodSync(folder, 0o755);
  const own = (name: string) => {
    mkdirSync(join(folder, name));
    return join(folder, name);
  };
  const [files, ssh] = await Promise.all([
    startFileServer({ folder: own('files'), ...options }),
    startOpenSshServer(own('ssh')),
  ]);
  const { host, username, password, ftpPort, sftpPort, hostKey, freeze, thaw } = files;
  const at = { host, username, password };
  const place = { folder: files.folder, freeze, thaw };
  return {
    files,
    ssh,
    byName: {
      FTP: { ...place, login: { ...at, protocol: 'FTP', port: ftpPort } },
      FTPS: { ...place, login: { ...at, protocol: 'FTPS', port: ftpPort } },
      'SFTP of ProFTPD': { ...place, login: { ...at, protocol: 'SFTP', port: sftpPort, hostKey } },
      'SFTP of OpenSSH': {
        ...ssh,
        login: { protocol: 'SFTP', host, port: ssh.port, username: ssh.username, password: '-', hostKey: ssh.hostKey },
      },
    },
    transports: ({ timeoutMs } = {}) =>
      createTransports({
        ftpClientFactory: (usualMs) => trusting(new FtpClient(timeoutMs ?? usualMs), files.certificate.text),
        sftpClientFactory: () => signingIn(new ssh2.Client(), ssh.privateKey, timeoutMs),
      }),
    stop: async () => {
      await Promise.all([files.stop(), ssh.stop()]);
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

/** The program itself trusts what the system does; Node cannot be told of more once it runs. */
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
