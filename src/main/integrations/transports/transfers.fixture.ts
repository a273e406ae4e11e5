/*
 * Registers one suite of upload tests for a server given by name, and starts and stops the servers
 * it runs against. Importing it already sets the hooks: servers and folders are made once, before
 * `testTransfers` looks up its server in them. Each test makes jobs with random content, sends
 * them through `transfers` and compares the file in the server's folder with what was made. A job
 * remembers between its attempts what it was told of the file at the server, so a second `send`
 * acts as a retry.
 */
import { createHash, randomBytes } from 'node:crypto';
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
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { isNetworkError } from './network.ts';
import { canServe, type ServerName, startTestServers, type TestServer, type TestServers } from './servers.fixture.ts';
import type { KnownName, TransferClient, TransferJob, TransferOptions, Transfers } from './types.ts';

/**
 * The source files of all jobs lie here. The random ending of the name keeps test files that run
 * side by side apart.
 */
const local = mkdtempSync(join(tmpdir(), 'ferlane-transfers-'));
export let servers: TestServers;
/** One thread for all tests. */
let usual: Transfers;
/**
 * What `send` uses at the moment it is called. A test may put transfers of its own here, and the
 * next test starts with the usual ones again.
 */
let transfers: Transfers;

beforeAll(async () => {
  if (!canServe) return;
  servers = await startTestServers({ settings: 'MaxStoreFileSize 25 Mb' });
  usual = servers.transfers();
  for (const { folder } of [servers.files, servers.ssh]) {
    for (const name of ['in', 'closed']) mkdirSync(join(folder, name));
    // The mode given to `mkdirSync` would be cut down by the umask, that of `chmodSync` is not.
    chmodSync(join(folder, 'in'), 0o777);
    // Nobody may write here, which gives the tests a folder that refuses an upload.
    chmodSync(join(folder, 'closed'), 0o555);
  }
});
beforeEach(() => {
  transfers = usual;
  // The limit outlives a test, so one that failed while slow would slow down the next. Without
  // servers there are no transfers to set it on.
  transfers?.setUploadSpeedLimit(0);
});
/** Slow enough to cut an upload in its midst. */
export const slowly = () => transfers.setUploadSpeedLimit(10);
export const quickly = () => transfers.setUploadSpeedLimit(0);
afterAll(async () => {
  // The servers end first, then the source files go. `servers` is unset where none could be
  // started.
  await servers?.stop();
  rmSync(local, { recursive: true, force: true });
});

/** Where the servers cannot be had, their tests are skipped. */
const testHere = test.skipIf(!canServe);

/**
 * The id is part of the source name, the remote name and the partial name, so jobs of different
 * tests do not meet in the shared folders.
 */
let lastId = 0;

/** One upload job with its file, and what its attempts have told. */
export function makeJob(
  server: TestServer,
  { size = 9_000_000, agency = 'My agency', ...fields }: Partial<Fields> = {},
) {
  const id = ++lastId;
  const name = `photo-${id}.jpg`;
  const sourcePath = join(local, name);
  const content = randomBytes(size);
  writeFileSync(sourcePath, content);
  // Taken from the content as it is now: a source rewritten later no longer fits its job.
  const fingerprint = createHash('sha256').update(content).digest('hex');
  const job: TransferJob = {
    id,
    agency,
    filename: name,
    sourcePath,
    fileSizeBytes: size,
    fingerprint,
    mediaKind: 'photo',
    ...fields,
  };
  const progress: number[] = [];
  const events: string[] = [];
  let client: TransferClient | undefined;
  // Outlives a single attempt: `onStage` writes it, and the next `send` passes it on in `known`.
  let own: KnownName['own'];
  return {
    job,
    content,
    progress,
    events,
    remote: join(server.folder, name),
    close: () => client?.close(),
    /** As the queue does it: what is told of the file at the server is known to the next attempt. */
    send: (options: Partial<TransferOptions> = {}) =>
      transfers.uploadToAgency({
        job: { ...job },
        credentials: server.login,
        remoteName: name,
        // Lets `close` reach the latest attempt. An `onClient` from the test takes its place, and
        // `close` then knows nothing of that attempt.
        onClient: (made) => {
          client = made;
        },
        onResume: () => {},
        onLog: (event) => events.push(event),
        ...options,
        known: { ...(own && { own }), ...options.known },
        // Stands after `...options`, so the stage is noted even when the test listens too. The
        // test's answer is handed back: by a promise or an error it can hold up or fail the upload
        // here.
        onStage: (stage) => {
          own = stage === 'gone' ? undefined : { stage, size, isSame: true };
          return options.onStage?.(stage);
        },
        onProgress: (bytes) => {
          progress.push(bytes);
          options.onProgress?.(bytes);
        },
      }),
  };
}
/**
 * `size` is the length of the file to make and becomes `fileSizeBytes`; the other fields replace
 * those of the job.
 */
type Fields = TransferJob & { size: number };

/** What holds for uploads to every server; each has a test file of its own, so that they run side by side. */
export function testTransfers(serverName: ServerName): void {
  let server: TestServer;
  // The tests are registered before any server runs, so the server can only be looked up in a
  // hook.
  beforeAll(() => {
    server = servers.byName[serverName];
  });

  testHere('a file arrives whole under its own name, and the next one takes the same connection', async () => {
    const first = makeJob(server);
    expect(await first.send()).toEqual({ bytesSent: 9_000_000, remoteName: first.job.filename });
    expect(readFileSync(first.remote).equals(first.content)).toBe(true);
    expect(first.progress.at(-1)).toBe(9_000_000);
    // The sorted copy equals the original only if the progress never went back.
    expect(first.progress).toEqual([...first.progress].sort((a, b) => a - b));
    const inFolder = makeJob(server, { size: 10 });
    // Letters beyond ASCII show that the name reaches the server's disk unharmed.
    await inFolder.send({ remoteFolder: 'in', remoteName: 'Größe 写真.jpg' });
    expect(statSync(join(server.folder, 'in', 'Größe 写真.jpg')).size).toBe(10);
    rmSync(join(server.folder, 'in', 'Größe 写真.jpg'));
    const last = makeJob(server, { size: 20 });
    await last.send();
    expect(statSync(last.remote).size).toBe(20);
    // Only the first upload may have opened a connection; one more start in these events would
    // mean that it was not kept.
    expect([...inFolder.events, ...last.events]).not.toContain('connection.start');
    expect(existsSync(join(server.folder, `.ferlane-${first.job.id}.part`))).toBe(false);
  });

  testHere.each(['gets its name', 'fails', 'is stopped'])(
    'the next file waits for the connection of one that is all sent, and arrives when that one %s',
    async (end) => {
      // New transfers hold no connection from earlier tests that the next file could take instead
      // of waiting.
      transfers = servers.transfers();
      const [first, next] = [makeJob(server, { size: 10 }), makeJob(server, { size: 20 })];
      let sendingNext: Promise<unknown> | undefined;
      const sending = first.send({
        async onStage(stage) {
          // At this stage all bytes are sent, but the file does not have its name yet.
          if (stage !== 'naming') return;
          sendingNext = next.send();
          // Time enough for the next upload to begin if it did not wait. Having no events, it has
          // not even tried to connect.
          await delay(100);
          expect(next.events).toEqual([]);
          if (end === 'fails') throw new Error(end);
          if (end === 'is stopped') first.close();
        },
      });
      await (end === 'gets its name' ? sending : expect(sending).rejects.toThrow());
      await sendingNext;
      expect(readFileSync(next.remote).equals(next.content)).toBe(true);
      // After a good end the connection is handed on; after a failure or a stop the next file has
      // to open its own.
      expect(next.events.includes('connection.start')).toBe(end !== 'gets its name');
    },
  );

  testHere('files on their way at the same time stay apart, one of them cut', async () => {
    const uploads = Array.from({ length: 5 }, () => makeJob(server, { size: 3_300_000 }));
    const [cut, ...others] = uploads;
    let client: TransferClient | undefined;
    // The failure is swallowed because it is wanted; `Promise.all` would otherwise end before the
    // other four have arrived.
    const broken = cut
      ?.send({
        onClient: (made) => {
          client = made;
        },
        onProgress: () => setTimeout(() => client?.close(), 5),
      })
      .catch(() => {});
    await Promise.all([broken, ...others.map((upload) => upload.send())]);
    await cut?.send();
    for (const { remote, content } of uploads) expect(readFileSync(remote).equals(content)).toBe(true);
  });

  testHere('a cut upload goes on from where it was', async () => {
    const upload = makeJob(server, { size: 16_000_000 });
    slowly();
    // The first attempt is cut past 2,000,000 bytes, the second past 8,000,000, so the third has
    // to go on from what two attempts have left.
    for (const end of [2_000_000, 8_000_000]) {
      await expect(upload.send({ onProgress: (bytes) => bytes > end && upload.close() })).rejects.toThrow('closed');
    }
    quickly();
    expect(existsSync(upload.remote)).toBe(false);
    const offsets: number[] = [];
    await upload.send({ onResume: (bytes) => void offsets.push(bytes) });
    // Well below the second cut, since bytes counted as sent need not have reached the file when
    // the connection breaks.
    expect(offsets[0]).toBeGreaterThan(3_000_000);
    expect(readFileSync(upload.remote).equals(upload.content)).toBe(true);
  });

  testHere('what another upload of the same number has left is none of this one', async () => {
    const upload = makeJob(server, { size: 5_000_000 });
    const left = join(server.folder, `.ferlane-${upload.job.id}.part`);
    // Shorter than the upload by 100,000 bytes, so by its size alone it could pass for a part to
    // go on from.
    writeFileSync(left, randomBytes(4_900_000));
    // The server may run as another user and must still be able to deal with the file.
    chmodSync(left, 0o666);
    await upload.send();
    expect(readFileSync(upload.remote).equals(upload.content)).toBe(true);
  });

  testHere('a taken name stays as it is, unless the file is this upload’s own or may be replaced', async () => {
    const upload = makeJob(server, { size: 1000 });
    await upload.send();
    // The program has ended before it could note the success.
    expect(await upload.send()).toMatchObject({ recovered: true, bytesSent: 1000 });
    // The events of both attempts are in one list: a single start means that the second sent
    // nothing.
    expect(upload.events.filter((event) => event === 'transfer.start')).toHaveLength(1);

    const another = makeJob(server, { size: 1000 });
    const options = { remoteName: upload.job.filename };
    const taken = { failureCode: 'duplicate', message: expect.stringMatching(/“photo-.*” already exists/) };
    await expect(another.send(options)).rejects.toMatchObject(taken);
    // Another content of the same size and a file of another size are both refused.
    await expect(makeJob(server, { size: 500 }).send(options)).rejects.toMatchObject(taken);
    expect(readFileSync(upload.remote).equals(upload.content)).toBe(true);
    await another.send({ ...options, known: { mayReplace: true } });
    expect(readFileSync(upload.remote).equals(another.content)).toBe(true);
  });

  testHere('the server’s own reason for a refusal is told', async () => {
    const { protocol } = server.login;
    await expect(makeJob(server, { size: 10 }).send({ remoteFolder: 'nowhere' })).rejects.toThrow(
      protocol === 'SFTP' ? 'Folder “nowhere” is unavailable on this server.' : /550 nowhere: No such file/,
    );
    const closed = makeJob(server, { size: 10 });
    await expect(closed.send({ remoteFolder: 'closed' })).rejects.toThrow(/Permission denied/);
    // The limit of 25 MB comes from a setting of ProFTPD, which OpenSSH does not have.
    if (serverName === 'SFTP of OpenSSH') return;
    await expect(makeJob(server, { size: 30_000_000 }).send()).rejects.toThrow(/File too large|Out of disk space/);
  });

  testHere('an upload that is stopped while the file gets its name ends well', async () => {
    const upload = makeJob(server, { size: 1000 });
    const controller = new AbortController();
    const result = await upload.send({
      signal: controller.signal,
      onLog: (event) => {
        // From here on the stop comes too late: the upload still resolves with its result instead
        // of failing as paused.
        if (event !== 'remote.finalize-start') return;
        controller.abort();
        upload.close();
      },
    });
    expect(result.bytesSent).toBe(1000);
    expect(readFileSync(upload.remote).equals(upload.content)).toBe(true);
  });

  testHere('a paused upload ends at once, and a changed source gets no name', async () => {
    const upload = makeJob(server, { size: 1000 });
    const controller = new AbortController();
    const paused = upload.send({
      signal: controller.signal,
      onStage: (stage) => {
        if (stage !== 'naming') return undefined;
        controller.abort();
        // Never settles, so the upload can only end if the pause does not wait for this answer.
        return new Promise(() => {});
      },
    });
    await expect(paused).rejects.toMatchObject({ failureCode: 'paused', message: 'Upload paused by user.' });
    const changed = makeJob(server, { size: 9_000_000 });
    // The size stays the same, so it cannot give the change away.
    writeFileSync(changed.job.sourcePath, randomBytes(9_000_000));
    await expect(changed.send()).rejects.toMatchObject({ failureCode: 'source-changed' });
    // Both the final name and the partial one contain the id, so neither may be left.
    expect(readdirSync(server.folder).filter((name) => name.includes(String(changed.job.id)))).toEqual([]);
  });

  testHere('a server that freezes is noticed, and the file is finished when it is back', async () => {
    // Half a second without a sign of life is enough here, which keeps the test short.
    transfers = servers.transfers({ timeoutMs: 500 });
    const upload = makeJob(server, { size: 24_000_000 });
    const frozen = upload.send({ onProgress: (bytes) => bytes > 1_000_000 && server.freeze() });
    // Had the upload succeeded, its result would land here and fail the check for a network error.
    const failure = await frozen.catch((error) => error);
    // Comes before the check, so a failing one does not leave the server frozen for the tests that
    // follow.
    server.thaw();
    expect(isNetworkError(failure), String(failure)).toBe(true);
    transfers = usual;
    await upload.send();
    expect(readFileSync(upload.remote).equals(upload.content)).toBe(true);
  });
}
