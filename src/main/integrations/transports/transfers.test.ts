/*
 * Tests uploads against real servers: first the same tests for each server name, then the ways of
 * single agencies, and last that a wrong server is never asked to log in. All of them share one
 * set of servers and one `usual` transfers object; tests that need other settings start their own.
 * `makeJob` writes a random source file and returns a `send` that stores the progress in the job,
 * so calling it again acts as the next attempt. Results are judged by the files in the server's
 * folder, by the recorded events and by the errors.
 */
import { createHash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { RELAY_ADDRESS } from '../../../../tools/agency-servers/delaying-relay.ts';
import { isNetworkError } from './network.ts';
import { canServe, serverNames, startTestServers, type TestServer, type TestServers } from './servers.fixture.ts';
import type { TransferClient, TransferJob, TransferOptions, Transfers } from './types.ts';

/**
 * Holds the source files of all jobs until the last test is over.
 */
const local = mkdtempSync(join(tmpdir(), 'ferlane-transfers-'));
let servers: TestServers;
/** One thread for all tests. */
let usual: Transfers;
/**
 * `send` reads this at each call, so a test can switch to transfers of its own and back between
 * two attempts.
 */
let transfers: Transfers;

beforeAll(async () => {
  if (!canServe) return;
  servers = await startTestServers({ settings: 'MaxStoreFileSize 25 Mb' });
  usual = servers.transfers();
  // Both server roots get the same two folders, so a test can use them whatever server it runs
  // against.
  for (const { folder } of [servers.files, servers.ssh]) {
    for (const name of ['in', 'closed']) mkdirSync(join(folder, name));
    // Set apart from `mkdirSync`, whose mode the umask would narrow.
    chmodSync(join(folder, 'in'), 0o777);
    // Without the right to write, an upload into this folder ends with “Permission denied”.
    chmodSync(join(folder, 'closed'), 0o555);
  }
});
beforeEach(() => {
  // Undoes what the last test has changed, even if it failed halfway: its own transfers and its
  // speed limit.
  transfers = usual;
  transfers?.setUploadSpeedLimit(0);
});
/** Slow enough to cut an upload in its midst. */
const slowly = () => transfers.setUploadSpeedLimit(10);
afterAll(async () => {
  await servers?.stop();
  rmSync(local, { recursive: true, force: true });
});

/** Between client and server: takes all of a file from the one, and gives the other only its first bytes. */
async function startCuttingRelay([port, [first, last]]: [number, [number, number]], bytes: number) {
  // One limit for all connections, read anew with each chunk, so `cutAfter` also works on those
  // already open.
  let most = bytes;
  // Listens on the control port and on each data port under the same numbers, because the client
  // connects to the data port that the server names. A range of 5000 to 5003 makes four data ports
  // and, with the control port, five listeners.
  const servers = [port, ...Array.from({ length: last - first + 1 }, (_, n) => first + n)].map((own) =>
    createServer({ allowHalfOpen: true }, (client) => {
      // With half-open sockets one side can finish sending and still receive what the other has to
      // say.
      const server = connect({ port: own, host: '127.0.0.1', allowHalfOpen: true });
      let passed = 0;
      client.on('data', (data) => {
        // With a limit of 500,000 and 480,000 bytes passed, a chunk of 65,536 is cut to 20,000.
        // After it the difference is negative, `Math.max` makes it 0, and nothing more gets
        // through.
        server.write(data.subarray(0, Math.max(0, most - passed)));
        // Counts the whole chunk, not just what was passed on; the client sees all its bytes
        // taken.
        passed += data.length;
      });
      // The server gets a regular end, not a broken connection, so it has no reason to doubt the
      // shortened file.
      client.on('end', () => {
        client.end();
        server.end();
      });
      server.pipe(client);
      // A socket error without a listener would be thrown and end the test run.
      for (const socket of [client, server]) socket.on('error', () => {});
    }).listen(own, RELAY_ADDRESS),
  );
  // No upload may start before every port accepts connections.
  await Promise.all(servers.map((server) => once(server, 'listening')));
  return {
    cutAfter: (next: number) => {
      most = next;
    },
    stop: () => {
      for (const server of servers) server.close();
    },
  };
}

/**
 * Counts through the whole run, as all jobs share the local folder and the folders of the servers.
 */
let lastId = 0;

/** One upload job with its file, and what its attempts have told. */
function makeJob(server: TestServer, { size = 9_000_000, agency = 'My agency', ...fields }: Partial<Fields> = {}) {
  const id = ++lastId;
  const name = `photo-${id}.jpg`;
  const sourcePath = join(local, name);
  const content = randomBytes(size);
  writeFileSync(sourcePath, content);
  // Goes into the job and into each `send`, and describes the content as it was written.
  const fingerprint = createHash('sha256').update(content).digest('hex');
  const job: TransferJob = {
    id,
    agency,
    filename: name,
    sourcePath,
    fileSizeBytes: size,
    bytesSent: 0,
    fingerprint,
    mediaKind: 'photo',
    ...fields,
  };
  const progress: number[] = [];
  const events: string[] = [];
  let client: TransferClient | undefined;
  return {
    job,
    content,
    progress,
    events,
    remote: join(server.folder, name),
    close: () => client?.close(),
    /** As the queue does it: what is told of the progress is stored with the job. */
    send: (options: Partial<TransferOptions> = {}) =>
      transfers.uploadToAgency({
        job: { ...job },
        credentials: server.login,
        remoteName: name,
        fingerprint,
        // `close` cuts the attempt whose client came last. If the test brings its own `onClient`,
        // it has to close that client itself.
        onClient: (made) => {
          client = made;
        },
        // Each `send` copies the job, so what is stored here reaches the next attempt. With an
        // `onResume` from the test, only the progress still changes `bytesSent`.
        onResume: (bytes) => {
          job.bytesSent = bytes;
        },
        // Accepts the source at once; a test passes its own to hold up an upload or to make it
        // fail.
        verifySource: async () => {},
        onLog: (event) => events.push(event),
        ...options,
        // Follows `...options` so that the progress is recorded in any case; the test's own
        // listener is called afterwards.
        onProgress: (bytes) => {
          progress.push(bytes);
          job.bytesSent = bytes;
          options.onProgress?.(bytes);
        },
      }),
  };
}
type Fields = TransferJob & { size: number };

describe.skipIf(!canServe).each(serverNames)('%s', (serverName) => {
  let server: TestServer;
  // The body of `describe` runs while the tests are being collected, before the servers exist.
  beforeAll(() => {
    server = servers.byName[serverName];
  });

  test('a file arrives whole under its own name, and the next one takes the same connection', async () => {
    const first = makeJob(server);
    expect(await first.send()).toEqual({ bytesSent: 9_000_000, remoteName: first.job.filename });
    expect(readFileSync(first.remote).equals(first.content)).toBe(true);
    expect(first.progress.at(-1)).toBe(9_000_000);
    // Compares with a sorted copy: a step back anywhere would show.
    expect(first.progress).toEqual([...first.progress].sort((a, b) => a - b));
    const inFolder = makeJob(server, { size: 10 });
    await inFolder.send({ remoteFolder: 'in', remoteName: 'Größe 写真.jpg' });
    expect(statSync(join(server.folder, 'in', 'Größe 写真.jpg')).size).toBe(10);
    rmSync(join(server.folder, 'in', 'Größe 写真.jpg'));
    const last = makeJob(server, { size: 20 });
    await last.send();
    expect(statSync(last.remote).size).toBe(20);
    // Neither of the two later files has opened a connection, so both went over that of the first.
    expect([...inFolder.events, ...last.events]).not.toContain('connection.start');
    expect(existsSync(join(server.folder, `.ferlane-${first.job.id}.part`))).toBe(false);
  });

  test.each(['gets its name', 'fails', 'is stopped'])(
    'the next file waits for the connection of one that is all sent, and arrives when that one %s',
    async (end) => {
      // With the usual transfers, a connection left by an earlier test could serve the next file,
      // and there would be nothing to wait for.
      transfers = servers.transfers();
      const [first, next] = [makeJob(server, { size: 10 }), makeJob(server, { size: 20 })];
      let sendingNext: Promise<unknown> | undefined;
      const sending = first.send({
        isMade: true,
        async verifySource() {
          // Started from within the check of the first file, which has sent everything but still
          // holds its connection.
          sendingNext = next.send();
          await delay(100);
          // A failure here rejects the check and with it the first upload.
          expect(next.events).toEqual([]);
          if (end === 'fails') throw new Error(end);
          if (end === 'is stopped') first.close();
        },
      });
      await (end === 'gets its name' ? sending : expect(sending).rejects.toThrow());
      await sendingNext;
      expect(readFileSync(next.remote).equals(next.content)).toBe(true);
      // Only a connection whose upload ended well is taken over.
      expect(next.events.includes('connection.start')).toBe(end !== 'gets its name');
    },
  );

  test('files on their way at the same time stay apart, one of them cut', async () => {
    const uploads = Array.from({ length: 5 }, () => makeJob(server, { size: 3_300_000 }));
    const [cut, ...others] = uploads;
    let client: TransferClient | undefined;
    const broken = cut
      ?.send({
        onClient: (made) => {
          client = made;
        },
        // The cut comes shortly after the first progress, while the others are sending. Later
        // calls close the same client again.
        onProgress: () => setTimeout(() => client?.close(), 5),
      })
      .catch(() => {});
    await Promise.all([broken, ...others.map((upload) => upload.send())]);
    // The job that was cut is sent once more, so all five files can be compared below.
    await cut?.send();
    for (const { remote, content } of uploads) expect(readFileSync(remote).equals(content)).toBe(true);
  });

  test('a cut upload goes on from where it was', async () => {
    const upload = makeJob(server, { size: 16_000_000 });
    slowly();
    for (const end of [2_000_000, 8_000_000]) {
      await expect(upload.send({ onProgress: (bytes) => bytes > end && upload.close() })).rejects.toThrow('closed');
    }
    // The last attempt runs at full speed, as nothing has to be cut any more.
    transfers.setUploadSpeedLimit(0);
    expect(existsSync(upload.remote)).toBe(false);
    const offsets: number[] = [];
    await upload.send({ onResume: (bytes) => void offsets.push(bytes) });
    // More than the first cut at 2,000,000 needs to leave, so the bytes of the second attempt
    // count as well.
    expect(offsets[0]).toBeGreaterThan(3_000_000);
    expect(readFileSync(upload.remote).equals(upload.content)).toBe(true);
  });

  test('what another upload of the same number has left is none of this one', async () => {
    const upload = makeJob(server, { size: 5_000_000 });
    const left = join(server.folder, `.ferlane-${upload.job.id}.part`);
    // The partial name depends on the id alone. This content is foreign, and going on from it
    // would give a file of the right size with the wrong bytes.
    writeFileSync(left, randomBytes(4_900_000));
    chmodSync(left, 0o666);
    await upload.send();
    expect(readFileSync(upload.remote).equals(upload.content)).toBe(true);
  });

  test('a taken name stays as it is, unless the file is this upload’s own or may be replaced', async () => {
    const upload = makeJob(server, { size: 1000 });
    await upload.send();
    // The program has ended before it could note the success.
    expect(await upload.send()).toMatchObject({ recovered: true, bytesSent: 1000 });
    // The second attempt found the file complete and did not transfer it again.
    expect(upload.events.filter((event) => event === 'transfer.start')).toHaveLength(1);

    const another = makeJob(server, { size: 1000 });
    const options = { remoteName: upload.job.filename };
    const taken = { failureCode: 'duplicate', message: expect.stringMatching(/“photo-.*” already exists/) };
    await expect(another.send(options)).rejects.toMatchObject(taken);
    // A different size makes no difference: the name is taken.
    await expect(makeJob(server, { size: 500 }).send(options)).rejects.toMatchObject(taken);
    expect(readFileSync(upload.remote).equals(upload.content)).toBe(true);
    // `send` copies the job when called, so the permission holds from the next attempt on.
    another.job.allowDuplicateUpload = 1;
    await another.send(options);
    expect(readFileSync(upload.remote).equals(another.content)).toBe(true);
  });

  test('the server’s own reason for a refusal is told', async () => {
    const { protocol } = server.login;
    await expect(makeJob(server, { size: 10 }).send({ remoteFolder: 'nowhere' })).rejects.toThrow(
      protocol === 'SFTP' ? 'Folder “nowhere” is unavailable on this server.' : /550 nowhere: No such file/,
    );
    const closed = makeJob(server, { size: 10 });
    await expect(closed.send({ remoteFolder: 'closed' })).rejects.toThrow(/Permission denied/);
    // `MaxStoreFileSize` is known to ProFTPD only, so OpenSSH would accept the 30,000,000 bytes.
    if (serverName === 'SFTP of OpenSSH') return;
    await expect(makeJob(server, { size: 30_000_000 }).send()).rejects.toThrow(/File too large|Out of disk space/);
  });

  test('an upload that is stopped while the file gets its name ends well', async () => {
    const upload = makeJob(server, { size: 1000 });
    const controller = new AbortController();
    const result = await upload.send({
      signal: controller.signal,
      onLog: (event) => {
        // Stops the upload in both ways, by signal and by closing, once naming has begun; it has
        // to finish all the same.
        if (event !== 'remote.finalize-start') return;
        controller.abort();
        upload.close();
      },
    });
    expect(result.bytesSent).toBe(1000);
    expect(readFileSync(upload.remote).equals(upload.content)).toBe(true);
  });

  test('a paused upload ends at once, and a changed source gets no name', async () => {
    const upload = makeJob(server, { size: 1000 });
    const controller = new AbortController();
    // Stays pending for good: an upload that waited for the check after the pause would never end.
    const checking = new Promise<void>(() => {});
    const paused = upload.send({
      signal: controller.signal,
      isMade: true,
      verifySource: () => {
        controller.abort();
        return checking;
      },
    });
    await expect(paused).rejects.toMatchObject({ failureCode: 'paused', message: 'Upload paused by user.' });
    const changed = new Error('Source file changed during transfer.');
    // `toBe` asks for the very same error object, so the reason of a failed check must come
    // through unwrapped.
    await expect(upload.send({ isMade: true, verifySource: () => Promise.reject(changed) })).rejects.toBe(changed);
    // Neither the paused nor the refused attempt may have given the file its name.
    expect(existsSync(upload.remote)).toBe(false);
  });

  test('a server that freezes is noticed, and the file is finished when it is back', async () => {
    // A short timeout, so the silence of the frozen server is noticed after half a second.
    transfers = servers.transfers({ timeoutMs: 500 });
    const upload = makeJob(server, { size: 24_000_000 });
    const frozen = upload.send({ onProgress: (bytes) => bytes > 1_000_000 && server.freeze() });
    const failure = await frozen.catch((error) => error);
    // Thawed before anything is checked, as the other tests need this server too.
    server.thaw();
    expect(isNetworkError(failure), String(failure)).toBe(true);
    transfers = usual;
    await upload.send();
    expect(readFileSync(upload.remote).equals(upload.content)).toBe(true);
  });
});

describe.skipIf(!canServe)('what is particular to an agency', () => {
  test.each([
    { agency: 'Pond5', name: 'FTPS' },
    { agency: 'Dreamstime', name: 'FTP' },
    { agency: '123RF', name: 'SFTP of ProFTPD', mediaKind: 'video' },
  ] as const)('$agency gets the file under its own name at once', async ({ agency, name, ...fields }) => {
    const server = servers.byName[name];
    const upload = makeJob(server, { size: 12_000_000, agency, ...fields });
    slowly();
    const cut = upload.send({
      onProgress: (bytes) => {
        // By 1,000,000 bytes the server has surely begun the file, so its name can be looked for.
        if (bytes < 1_000_000) return;
        // The final name is there in the midst of the transfer, without a partial name before it.
        expect(existsSync(upload.remote)).toBe(true);
        upload.close();
      },
    });
    await expect(cut).rejects.toThrow('closed');
    transfers.setUploadSpeedLimit(0);
    // Half a file of the same name is this upload's own.
    expect(await upload.send()).toMatchObject({ bytesSent: 12_000_000 });
    expect(readFileSync(upload.remote).equals(upload.content)).toBe(true);
    // Sent again after a success: Pond5 refuses the name as taken, the other two recognise the
    // file as already delivered.
    const again = upload.send();
    if (agency === 'Pond5') await expect(again).rejects.toMatchObject({ failureCode: 'duplicate' });
    else expect(await again).toMatchObject({ recovered: true });
    if (name !== 'FTP') return;
    // The program was killed before it could note more than the first byte.
    upload.job.bytesSent = 1;
    // The file at the server is complete, so it counts as delivered although the job knows of one
    // byte only.
    expect(await upload.send()).toMatchObject({ recovered: true });
  });

  test('a file whose data connection was cut on the way has not arrived, although the server says so', async () => {
    // These servers name the relay's address as their own, so the data connections lead through it
    // too.
    const distant = await startTestServers({ publicAddress: RELAY_ADDRESS });
    const { ftpPort, dataPorts, folder } = distant.files;
    const relay = await startCuttingRelay([ftpPort, dataPorts], 500_000);
    const upload = makeJob(distant.byName.FTP, { size: 800_000, agency: 'Dreamstime' });
    // The control connection also has to go through the relay, hence the other host.
    const credentials = { ...distant.byName.FTP.login, host: RELAY_ADDRESS };
    // The client has sent all 800,000 bytes, but the relay let 500,000 through; only a look at the
    // size on the server can tell.
    await expect(upload.send({ credentials })).rejects.toThrow('accepted only 500000 of 800000 bytes');
    // The shortened file is removed, so it cannot be taken for a delivered one.
    expect(readdirSync(folder)).toEqual([]);
    // `subarray` limits an infinite end to the length of the chunk, so everything passes.
    relay.cutAfter(Number.POSITIVE_INFINITY);
    await upload.send({ credentials });
    expect(readFileSync(upload.remote).equals(upload.content)).toBe(true);
    relay.stop();
    await distant.stop();
  });

  test('Shutterstock cannot append: a partial file starts over, a complete one gets its name', async () => {
    const server = servers.byName.FTPS;
    const upload = makeJob(server, { size: 12_000_000, agency: 'Shutterstock' });
    slowly();
    await expect(upload.send({ onProgress: (bytes) => bytes > 1_000_000 && upload.close() })).rejects.toThrow();
    transfers.setUploadSpeedLimit(0);
    const offsets: number[] = [];
    const onResume = (bytes: number) => void offsets.push(bytes);
    // The second attempt sends the whole file, and then its check fails: a complete file without
    // its final name is left.
    await expect(
      upload.send({ isMade: true, onResume, verifySource: () => Promise.reject(new Error('busy')) }),
    ).rejects.toThrow();
    await upload.send({ onResume });
    // The second attempt began at 0 in spite of the part left by the first. The third began at
    // 12,000,000 and had only the name left to give.
    expect(offsets).toEqual([0, 12_000_000]);
    expect(readFileSync(upload.remote).equals(upload.content)).toBe(true);
  });

  test('a server that writes over nothing gets the file all the same', async () => {
    // Needs servers of its own, because the setting would break the tests that replace files.
    const strict = await startTestServers({ settings: 'AllowOverwrite off' });
    const upload = makeJob(strict.byName.FTP, { size: 1000 });
    const left = join(strict.files.folder, `.ferlane-${upload.job.id}.part`);
    writeFileSync(left, randomBytes(900));
    chmodSync(left, 0o666);
    await upload.send();
    // The old part cannot be written over here, so it has to be deleted before the transfer.
    expect(upload.events).toContain('remote.partial-removed');
    expect(readFileSync(upload.remote).equals(upload.content)).toBe(true);
    await strict.stop();
  });

  test('an agency without a way, and an SFTP server that was never verified, are refused before any connection', async () => {
    const { login } = servers.byName['SFTP of ProFTPD'];
    const { username, password } = login;
    const upload = makeJob(servers.byName.FTP, { size: 1 });
    // Without a host and a protocol there is no way to send anything.
    await expect(upload.send({ credentials: { username, password } })).rejects.toMatchObject({
      failureCode: 'unsupported',
      message: 'Automated transfer is not configured for My agency.',
    });
    await expect(upload.send({ credentials: { ...login, hostKey: null } })).rejects.toThrow(
      'The server identity of My agency was never verified.',
    );
    // Both refusals came without a single event, so no connection was begun.
    expect(upload.events).toEqual([]);
  });
});

describe.skipIf(!canServe)('a server that is not the one it should be never gets the password', () => {
  // The servers' record of the commands they were asked, read afresh at each call.
  const asked = () => readFileSync(join(servers.files.folder, '../asked'), 'utf8');

  test.each([
    {
      name: 'a changed host key',
      server: 'SFTP of ProFTPD',
      change: { hostKey: 'ab'.repeat(32) },
      failure: 'host-key',
    },
    { name: 'a certificate for another name', server: 'FTPS', change: { host: '127.0.0.1' }, failure: 'certificate' },
  ] as const)('$name', async ({ server, change, failure }) => {
    const { login } = servers.byName[server];
    const send = (changed: object) =>
      makeJob(servers.byName[server], { size: 1 }).send({ credentials: { ...login, ...changed } });
    // An upload with the right login comes first: it shows that a login does appear in the record,
    // without which the last check would prove nothing.
    await send({});
    const before = asked();
    expect(before).toContain('USER tester');
    await expect(send(change)).rejects.toMatchObject({ failure });
    // Looks only at what was added since. The user name is sent before the password, so without
    // `USER` no password was sent either.
    expect(asked().slice(before.length)).not.toContain('USER');
  });
});
