/*
 * Sends the same 50 MB file by FTP, FTPS and SFTP, once through the program's own transports and
 * once through `curl` or `sftp`, and prints the two medians beside each other. Every protocol is
 * measured directly and through a relay that delays the packets. Servers, relay, shell and file
 * are made once and serve all rounds. Own and other transfers take turns, with a clean-up and a
 * rest after each, so that a slow spell of the computer is likely to touch both sides.
 */
import { spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as delay } from 'node:timers/promises';
import { startTestServers, type TestServers } from '../src/main/integrations/transports/servers.fixture.ts';
import type { TransferClient, Transfers, UploadCredentials } from '../src/main/integrations/transports/types.ts';
import { hashFile } from '../src/main/platform/hash-file.ts';
import { RELAY_ADDRESS, startDelayingRelay } from '../tools/agency-servers/delaying-relay.ts';
import { compared, median, milliseconds, type PrintRow } from './figures.ts';

const SIZE = 50_000_000;
const ROUNDS = 5;
const ROUND_TRIP_MS = 50;
const REST_MS = 1000;

/** From the first packet to the server's last word, beside programs that do nothing else. */
export async function compareTransfers(print: PrintRow): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'ferlane-bench-'));
  const file = join(folder, 'video.mp4');
  writeFileSync(file, randomBytes(SIZE));
  // Both addresses have to be in the certificate, because `curl` compares it with the host it was
  // given, which is the relay in the second half.
  const servers = await startTestServers({
    certificate: { names: ['127.0.0.1', RELAY_ADDRESS] },
    publicAddress: RELAY_ADDRESS,
  });
  const { ftpPort, dataPorts } = servers.files;
  // FTP opens a second connection for the data, so the relay needs those ports besides the one for
  // commands. Both ends are included: 4000 to 4010 makes 11 ports.
  const ports = Array.from({ length: dataPorts[1] - ftpPort + 1 }, (_, index) => ftpPort + index);
  const relay = await startDelayingRelay([...ports, servers.ssh.port], ROUND_TRIP_MS);
  // A full disk would slow down whoever comes later, as would the server's work on the session before.
  const rest = async () => {
    for (const { folder: received } of [servers.files, servers.ssh]) {
      for (const name of readdirSync(received)) rmSync(join(received, name));
    }
    await delay(REST_MS);
  };
  const shell = startShell();
  const transfers = servers.transfers();
  try {
    for (const [host, place] of [
      ['127.0.0.1', 'on this computer'],
      [RELAY_ADDRESS, `${ROUND_TRIP_MS} ms away`],
    ] as const) {
      for (const name of ['FTP', 'FTPS', 'SFTP of OpenSSH'] as const) {
        const send = name === 'SFTP of OpenSSH' ? sftpOf(shell, servers, folder) : curlOf(shell, servers, name);
        const [own, others]: [number[], number[]] = [[], []];
        for (let round = 0; round < ROUNDS; round++) {
          own.push(await sendOwn({ transfers, login: servers.byName[name].login, host }, file));
          await rest();
          // Covers the whole run of the other program, with its start and login.
          others.push(await milliseconds(() => send(host, file)));
          await rest();
        }
        const [protocol] = name.split(' ');
        // The median of five rounds is the third in order, so a single slow round does not move
        // it.
        print(compared(`50 MB by ${protocol} to a server ${place}`, median(own), median(others), 'at most 1.1'));
      }
    }
  } finally {
    shell.stop();
    await relay.stop();
    await servers.stop();
    rmSync(folder, { recursive: true, force: true });
  }
}

/**
 * Runs programs from a shell that is started once: whenever this process starts one itself, its own memory is slow for
 * the next half second.
 */
function startShell() {
  const shell = spawn('sh', { stdio: ['pipe', 'pipe', 'inherit'] });
  // The output of a command goes to `/dev/null`, so the exit code is the one line the shell writes
  // for it, and the next line read belongs to the command just sent.
  const answers = createInterface(shell.stdout)[Symbol.asyncIterator]();
  return {
    async run(...command: string[]): Promise<void> {
      // The quotes keep spaces and special characters from the shell, but no part may contain a
      // single quote itself.
      shell.stdin.write(`${command.map((part) => `'${part}'`).join(' ')} > /dev/null; echo $?\n`);
      const { value } = await answers.next();
      if (value !== '0') throw new Error(`${command[0]} ended with ${value}.`);
    },
    stop: () => shell.stdin.end(),
  };
}
type Shell = ReturnType<typeof startShell>;

/**
 * Shared by own and other transfers, so that no name comes twice in a run.
 */
let lastNumber = 0;
/** Writing over a file is quicker for the server than making one. */
const newName = () => `video-${++lastNumber}.mp4`;

async function sendOwn(
  { transfers, login, host }: { transfers: Transfers; login: UploadCredentials; host: string },
  file: string,
): Promise<number> {
  const remoteName = newName();
  const job = {
    ...{ id: remoteName, agency: 'Own', filename: 'video.mp4', sourcePath: file, fileSizeBytes: SIZE },
    fingerprint: await hashFile(file),
  };
  // Starts after the job is built, which leaves the time for hashing the file out of the figure.
  const start = performance.now();
  let time = 0;
  let client: TransferClient | undefined;
  await transfers.uploadToAgency({
    job,
    credentials: { ...login, host },
    remoteName,
    onClient: (made) => {
      client = made;
    },
    onResume: () => {},
    onProgress: () => {},
    onStage: () => {},
    // The time ends with `transfer.stream-complete`. What the upload does afterwards is still
    // awaited, but no longer counted.
    onLog: (event) => {
      if (event === 'transfer.stream-complete') time = performance.now() - start;
      // The next file is to make a connection of its own.
      if (event === 'remote.finalize-start') client?.close();
    },
  });
  return time;
}

function curlOf(shell: Shell, { files }: TestServers, protocol: 'FTP' | 'FTPS') {
  const secure = protocol === 'FTPS' ? ['--ssl-reqd', '--cacert', files.certificate.file] : [];
  const login = ['--user', `${files.username}:${files.password}`];
  return (host: string, file: string) =>
    shell.run(
      'curl',
      '--silent',
      '--show-error',
      ...secure,
      ...login,
      '-T',
      file,
      `ftp://${host}:${files.ftpPort}/${newName()}`,
    );
}

function sftpOf(shell: Shell, { ssh }: TestServers, folder: string) {
  const key = join(folder, 'key');
  const commands = join(folder, 'commands');
  // OpenSSH refuses a private key that others may read, hence the mode.
  writeFileSync(key, ssh.privateKey, { mode: 0o600 });
  // The key of a test server is unknown to this computer. These options avoid the question about
  // it, and keep it out of the user's own list of hosts.
  const options = ['StrictHostKeyChecking=no', 'UserKnownHostsFile=/dev/null', 'LogLevel=ERROR'];
  return (host: string, file: string) => {
    // Written anew for each transfer, because the name on the server changes. In a batch, `sftp`
    // stops at a failed `put` with an exit code other than 0, which `run` turns into an error.
    writeFileSync(commands, `put ${file} ${newName()}\n`);
    const settings = options.flatMap((option) => ['-o', option]);
    const target = ['-P', String(ssh.port), `${ssh.username}@${host}`];
    return shell.run('sftp', '-q', '-b', commands, '-i', key, ...settings, ...target);
  };
}
