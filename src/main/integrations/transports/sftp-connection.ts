/*
 * Uploads files over SFTP through an ssh2 client. `signIn` comes first: it opens the channel that
 * all questions to the server use, and until then they reject as on a closed connection. Signing
 * in, questions and writing each race against one shared end, which a timeout, a network error, a
 * wrong host key or `close` brings about; the first reason stays. `send` writes many blocks at
 * once and, when the server refuses that early on, tries once more with one block at a time.
 */
import { connect } from 'node:net';
import ssh2, { type Client, type SFTPWrapper } from 'ssh2';
import { ui } from '../../../shared/ui.ts';
import { errorCode, errorText } from '../../../shared/values.ts';
import { writeInOrder } from './block-writer.ts';
import {
  connectionClosed,
  type FileUpload,
  HostKeyChanged,
  networkFailure,
  type ServerConnection,
  ServerError,
  type ServerLogin,
} from './server-connection.ts';
import type { ReadSource } from './speed-limit.ts';

/**
 * Three unanswered signs of life end the connection, so a silent server is noticed even while no
 * request is waiting.
 */
const KEEPALIVE = { keepaliveInterval: 10_000, keepaliveCountMax: 3 };

/** For the goodbye. */
const CLOSING_MS = 500;

/** How much may be on its way to the server; what a cut upload has left there is right up to this before its end. */
const WINDOW_BYTES = 4 * 1024 * 1024;
/** The largest blocks that the client sends in one piece: to any server, and to one that has told its limits. */
const BLOCK_BYTES = 31_952;
const LARGE_BLOCK_BYTES = 261_120;

export function createSftpConnection(login: ServerLogin, client: Client, readSource: ReadSource): ServerConnection {
  let sftp: SFTPWrapper | null = null;
  let hostKey: string | null = null;
  let folder = '';
  const end = createEnd();

  const signIn = () => {
    const { host, port, username, password, timeoutMs } = login;
    // One timer spans the network connection, the login and the opening of the channel; ssh2's own
    // is switched off with `readyTimeout: 0`.
    const overdue = setTimeout(() => {
      end.fail(new ServerError('unreachable', 'Timed out while signing in.', 'ETIMEDOUT'));
    }, timeoutMs);
    client.on('error', (error) => end.fail(translate(error)));
    // This also follows other failures, but then changes nothing, as the end keeps its first
    // reason.
    client.on('close', () => end.fail(new ServerError('lost', 'The server closed the connection.', 'ECONNRESET')));
    const signedIn = new Promise<void>((resolve, reject) => {
      client.on('ready', () =>
        client.sftp((error, opened) => {
          if (error) return reject(translate(error));
          sftp = opened;
          resolve();
        }),
      );
    });
    // Without `noDelay`, small requests wait for each other's confirmation.
    const sock = connect({ host, port, noDelay: true });
    // `unref` keeps this timer from holding up the end of the process.
    end.promise.catch(() => setTimeout(() => sock.destroy(), CLOSING_MS).unref());
    client.connect({
      ...KEEPALIVE,
      sock,
      username,
      password,
      readyTimeout: 0,
      hostHash: 'sha256',
      // ssh2 asks this before it sends the password. The end must fail before the answer is given,
      // or ssh2's general error would hide that the key is another one. The key is remembered even
      // when it is refused.
      hostVerifier: (shown: string) => {
        hostKey = shown;
        const isRight = !login.hostKey || shown === login.hostKey.toLowerCase();
        if (!isRight) end.fail(new HostKeyChanged(shown));
        return isRight;
      },
    });
    return end.or(signedIn).finally(() => clearTimeout(overdue));
  };

  const pathOf = (name: string) => (folder ? `${folder}/${name}` : name);
  /** One question to the server. */
  const ask = <T>(question: (server: SFTPWrapper, answer: (error?: Error | null, value?: T) => void) => void) =>
    end.or(
      new Promise<T>((resolve, reject) => {
        if (!sftp) return reject(connectionClosed());
        question(sftp, (error, value) => (error ? reject(translate(error)) : resolve(value as T)));
      }),
    );
  const statOf = async (path: string) => {
    try {
      return await ask<{ size: number; isDirectory(): boolean }>((server, answer) => server.stat(path, answer));
    } catch (error) {
      if (error instanceof ServerError && error.failure === 'refused') return null;
      throw error;
    }
  };
  const sizesOf = (...names: string[]) =>
    Promise.all(names.map(async (name) => (await statOf(pathOf(name)))?.size ?? null));
  const remove = (name: string) => ask<void>((server, answer) => server.unlink(pathOf(name), answer));

  const write = async (upload: FileUpload, windowBytes: number): Promise<number> => {
    const { name, offset } = upload;
    // 'w' creates or empties the file; a resumed upload needs the bytes that are there, so it
    // opens for writing only.
    const flags = offset > 0 ? ssh2.utils.sftp.OPEN_MODE.WRITE : 'w';
    const handle = await ask<Buffer>((server, answer) => server.open(pathOf(name), flags, answer)).catch((error) => {
      // `translate` has made the status a text, hence the comparison with one. When a file is to
      // be created, this status points to its folder.
      throw folder && error.code === String(ssh2.utils.sftp.STATUS_CODE.NO_SUCH_FILE) ? missingFolder(folder) : error;
    });
    upload.onOpened();
    const server = sftp as SFTPWrapper & { maxOpenHandles?: number };
    const blockBytes = server.maxOpenHandles === undefined ? BLOCK_BYTES : LARGE_BLOCK_BYTES;
    // Reads whole blocks, up to 1 MiB together: 32 of 31,952 bytes make 1,022,464, and 4 of
    // 261,120 make 1,044,480.
    const chunks = readSource(upload, blockBytes * Math.floor((1024 * 1024) / blockBytes));
    const writing = writeInOrder({
      chunks,
      offset,
      blockBytes,
      windowBytes,
      write: (data, position) =>
        new Promise((resolve, reject) => {
          server.write(handle, data, 0, data.length, position, (error) =>
            error ? reject(translate(error)) : resolve(),
          );
        }),
      onConfirmed: upload.onProgress,
    });
    const close = () => ask<void>((open, answer) => open.close(handle, answer));
    try {
      // The race is needed because a write on a broken connection may never be answered.
      const written = await end.or(writing);
      // What a full disk cannot hold may show only now.
      await close();
      return written;
    } catch (error) {
      // Of a file that cannot be read, the server must not take what it has for the whole.
      if (error instanceof ServerError) close().catch(() => {});
      // Ends the generator, whose `finally` closes the local file.
      await chunks.return();
      throw error;
    }
  };

  return {
    get hostKey() {
      return hostKey;
    },
    signIn,
    async enter(wanted) {
      // Asks the server nothing: a missing folder shows only in a later request. It replaces the
      // folder entered before.
      folder = wanted;
    },
    async requireFolder(wanted) {
      if (!(await statOf(wanted))?.isDirectory()) throw missingFolder(wanted);
    },
    pathOf,
    sizesOf,
    remove,
    async rename(from, to) {
      await ask<void>((server, answer) => server.rename(pathOf(from), pathOf(to), answer));
      const [size = null] = await sizesOf(to);
      return size;
    },

    // Of 10,000,000 bytes, sending goes on at 5,805,696; up to 4 MiB, it starts over at 0.
    resumeFrom: (bytes) => Math.max(0, bytes - WINDOW_BYTES),

    async send(upload) {
      const { offset, onLog } = upload;
      let confirmed = offset;
      const onProgress = (bytes: number) => {
        confirmed = bytes;
        upload.onProgress(bytes);
      };
      onLog('transfer.mode-selected', { protocol: 'SFTP', mode: offset > 0 ? 'resumed' : 'pipelined' });
      try {
        return await write({ ...upload, onProgress }, WINDOW_BYTES);
      } catch (error) {
        const isRefused = error instanceof ServerError && error.failure === 'refused';
        // Once a full window is confirmed, the server has shown that it takes blocks together, so
        // the refusal has another reason.
        if (!isRefused || confirmed - offset >= WINDOW_BYTES) throw error;
        // Some servers take only one block at a time.
        onLog('transfer.pipelined-fallback', { reason: errorText(error) });
        // A resumed file must stay, since its first bytes are not sent again. A failed removal
        // does no harm, as opening with 'w' empties the file.
        if (offset === 0) await remove(upload.name).catch(() => {});
        // Begins at the same offset again, so progress may step back and `onOpened` may come
        // twice.
        return write(upload, 0);
      }
    },
    get isOpen() {
      return sftp !== null && !end.hasCome();
    },
    close() {
      // Must come before `client.end()`, so that waiting calls learn of this closing and not of a
      // lost server.
      end.fail(connectionClosed());
      client.end();
    },
  };
}

const missingFolder = (folder: string) =>
  new ServerError('refused', ui`Folder “${folder}” is unavailable on this server.`);

/** Whatever ends the connection first rejects all that waits for the server. */
function createEnd() {
  let hasCome = false;
  let reject = (_reason: ServerError) => {};
  const promise = new Promise<never>((_resolve, fail) => {
    reject = fail;
  });
  // Without a handler, an end that nobody is waiting for would be an unhandled rejection.
  promise.catch(() => {});
  return {
    promise,
    hasCome: () => hasCome,
    fail(reason: ServerError) {
      hasCome = true;
      reject(reason);
    },
    // The end stands first, so it wins when both are already settled.
    or: <T>(work: Promise<T>): Promise<T> => Promise.race([promise, work]),
  };
}

/**
 * Network codes go first, then ssh2's `level`. A number is an SFTP status, so status 4 becomes
 * "refused" with the code "4"; whatever remains counts as a lost connection.
 */
function translate(error: Error): ServerError {
  const code = errorCode(error);
  const failed = networkFailure(error, code);
  if (failed) return failed;
  const { level, code: status } = error as Error & { level?: string; code?: unknown };
  if (level === 'client-authentication') return new ServerError('login-refused', error.message, '', error);
  if (level === 'client-timeout') return new ServerError('unreachable', error.message, 'ETIMEDOUT', error);
  if (typeof status === 'number') return new ServerError('refused', error.message, String(status), error);
  return new ServerError('lost', error.message, 'ECONNRESET', error);
}
