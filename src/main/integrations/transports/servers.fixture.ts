/*
 * Starts real file servers for the transports' tests and hands out what is needed to reach them.
 * `canServe` is settled while the module loads, so tests can look at it before they are declared.
 * `startTestServers` puts both servers into one temporary folder and answers with logins, a
 * `connect` and a maker of transfer threads that all fit these servers. Whoever starts them has to
 * call `stop`, which also ends the threads made on the way.
 */
import { chmodSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { buildSync } from 'esbuild';
import {
  type FileServer,
  type OpenSshServer,
  startFileServer,
  startOpenSshServer,
} from '../../../../tools/agency-servers/file-server.ts';
import { unpackServerPrograms } from '../../../../tools/agency-servers/server-programs.ts';
import { type TestClients, testClients } from './clients.fixture.ts';
import { type Connect, createConnect } from './connect.ts';
import type { ServerLogin } from './server-connection.ts';
import { createTransferThread } from './transfer-thread.ts';
import type { Transfers } from './types.ts';

/** Where the servers' programs cannot be had, their tests are skipped. */
export const canServe = await unpackServerPrograms().then(
  () => true,
  (error) => {
    // Rejecting here would fail the import of every test file that uses the fixture, so the reason
    // is only logged.
    console.log(`No file servers for the tests: ${error}`);
    return false;
  },
);

export interface TestServer {
  login: Pick<ServerLogin, 'protocol' | 'host' | 'port' | 'username' | 'password'> & { hostKey?: string };
  /** Where uploads arrive. */
  folder: string;
  /**
   * FTP, FTPS and SFTP of ProFTPD share one server and its folder: freezing one of these names
   * freezes all three.
   */
  freeze(): void;
  thaw(): void;
}

export interface TestServers {
  files: FileServer;
  ssh: OpenSshServer;
  byName: Record<ServerName, TestServer>;
  /** Trusts the servers' certificate, and signs in to OpenSSH with its key; so does `connect`. */
  transfers(options?: { timeoutMs?: number }): Transfers;
  connect: Connect;
  stop(): Promise<void>;
}

export type ServerName = 'FTP' | 'FTPS' | 'SFTP of ProFTPD' | 'SFTP of OpenSSH';

/**
 * `folder` is left out because the options are spread after it and would replace the one made
 * here.
 */
type Options = Omit<Parameters<typeof startFileServer>[0], 'folder'>;

export async function startTestServers(options: Options = {}): Promise<TestServers> {
  const folder = mkdtempSync(join(tmpdir(), 'ferlane-servers-'));
  // `mkdtemp` makes a folder that only its owner may enter; this lets other accounts through to
  // what lies below.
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
  const script = bundleThread('thread.fixture.ts');
  const threads: Worker[] = [];
  const keys = { ca: files.certificate.text, privateKey: ssh.privateKey };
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
    transfers: ({ timeoutMs } = {}) =>
      createTransferThread(() => {
        const workerData: TestClients = { ...keys, timeoutMs };
        const thread = new Worker(script, { eval: true, workerData });
        // The maker may be called again after a thread has died, so each thread is kept for
        // `stop`.
        threads.push(thread);
        return thread;
      }),
    connect: createConnect(testClients(keys)),
    stop: async () => {
      // Servers and threads end first, so that none still uses the folder when it is removed.
      await Promise.all([files.stop(), ssh.stop(), ...threads.map((thread) => thread.terminate())]);
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

/** One of the transports' scripts for a thread, as a text that can be run. */
export function bundleThread(name: string): string {
  // For Node, esbuild bundles to CommonJS by default, which a worker started with `eval` can run.
  // The entry path counts from the working directory.
  const { outputFiles } = buildSync({
    entryPoints: [`src/main/integrations/transports/${name}`],
    write: false,
    bundle: true,
    platform: 'node',
    packages: 'external',
  });
  return outputFiles[0]?.text ?? '';
}
