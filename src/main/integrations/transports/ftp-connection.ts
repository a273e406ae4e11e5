import { isIP, type Socket } from 'node:net';
import { type Client, enterPassiveModeIPv6, FTPError, type FTPResponse } from 'basic-ftp';
import { errorCode } from '../../../shared/values.ts';
import { askAtOnce, GOODBYE } from './ask-at-once.ts';
import {
  connectionClosed,
  type FileUpload,
  networkFailure,
  type ServerConnection,
  ServerError,
  type ServerLogin,
} from './server-connection.ts';
import type { ReadSource } from './speed-limit.ts';
import { SourceFailure, UploadSource } from './upload-source.ts';

/** How long a server that has cut a data connection may take to say why. */
const REASON_TIMEOUT_MS = 2000;

/** FTP, and FTPS with explicit TLS. */
export function createFtpConnection(login: ServerLogin, client: Client, readSource: ReadSource): ServerConnection {
  let isClosed = false;
  let home: string | null = null;
  let current = '';
  const reasons = createReasons(client);
  const breakOff = createBreakOff(client);
  const files = createQuestions(client, login);
  sendAtOnce(client);

  const attempt = async <T>(step: () => Promise<T>): Promise<T> => {
    try {
      return await step();
    } catch (error) {
      if (isClosed) throw connectionClosed();
      const failure = translate(error);
      // Some servers repeat the command that they refuse, and what they say is shown, stored and logged.
      if (login.password) failure.message = failure.message.replaceAll(login.password, '[redacted]');
      throw failure;
    }
  };
  const enter = (folder: string) =>
    attempt(async () => {
      files.expectOne();
      if (folder === current) return;
      await announceUtf8(client, folder);
      home ??= await client.pwd();
      if (current) await client.cd(home);
      current = '';
      if (folder) await client.cd(folder);
      current = folder;
    });

  return {
    hostKey: null,
    signIn: () => attempt(() => signIn(client, login)),
    enter,
    requireFolder: enter,
    pathOf: (name) => name,
    sizesOf: (...names) => attempt(() => files.sizesOf(names)),
    remove: (name) => attempt(async () => void (await client.remove(name))),
    rename: (from, to) => attempt(() => files.rename(from, to)),
    resumeFrom: (bytes) => bytes,
    send: (upload) => {
      const source = new UploadSource(upload, readSource, breakOff);
      return attempt(() => reasons.instead(() => store(client, upload, source), upload.onOpened)).catch((error) => {
        throw source.failure ?? error;
      });
    },
    get isOpen() {
      return !isClosed && !client.closed;
    },
    close() {
      isClosed = true;
      breakOff();
      client.close();
    },
  };
}

/** Only what an upload needs: on a far server every question costs as much time as a megabyte. */
async function signIn(client: Client, login: ServerLogin): Promise<void> {
  const { host, tlsVersion } = login;
  await client.connect(host, login.port);
  if (login.protocol === 'FTPS') {
    const version = tlsVersion && { minVersion: tlsVersion, maxVersion: tlsVersion };
    await client.useTLS({ host, ...(!isIP(host) && { servername: host }), ...version });
  }
  await announceUtf8(client, login.username + login.password);
  await client.login(login.username, login.password);
  if (login.onlyListsSizes) return client.useDefaultSettings();
  await client.send('TYPE I');
  if (login.protocol !== 'FTPS') return;
  await client.send('PBSZ 0');
  await client.send('PROT P');
}

/** Some servers read names as UTF-8 only when told to. */
async function announceUtf8(client: Client, text: string): Promise<void> {
  if (/[^\x20-\x7e]/.test(text)) await client.sendIgnoringError('OPTS UTF8 ON');
}

/** What is asked about files, in as few goes as possible. */
function createQuestions(client: Client, login: ServerLogin) {
  const { ftp } = client;
  const request = ftp.request;
  let isFileNext = false;
  /** The server has told already where it will take the next file. */
  let place: FTPResponse | null = null;
  ftp.request = async (command) => {
    const known = command === 'EPSV' ? place : null;
    place = null;
    return known ?? request.call(ftp, command);
  };
  const ask = (...commands: string[]) => askAtOnce(client, `${login.host}:${login.port}`, commands);

  return {
    /** The next question is followed by a file. */
    expectOne(): void {
      isFileNext = true;
    },
    async sizesOf(names: string[]): Promise<(number | null)[]> {
      await announceUtf8(client, names.join());
      if (login.onlyListsSizes) {
        const files = await client.list();
        return names.map((name) => files.find((file) => file.name === name)?.size ?? null);
      }
      const isPlaceAsked = isFileNext && client.prepareTransfer === enterPassiveModeIPv6;
      isFileNext = false;
      const replies = await ask(...names.map(sizeQuestion), ...(isPlaceAsked ? ['EPSV'] : []));
      const told = isPlaceAsked ? replies.pop() : undefined;
      place = told instanceof FTPError ? null : (told ?? null);
      return replies.map(sizeIn);
    },
    async rename(from: string, to: string): Promise<number | null> {
      const replies = await ask(`RNFR ${pathOf(from)}`, `RNTO ${pathOf(to)}`, sizeQuestion(to));
      const refusal = replies.slice(0, 2).find((reply) => reply instanceof FTPError);
      if (refusal) throw refusal;
      return replies[2] ? sizeIn(replies[2]) : null;
    },
  };
}

/**
 * A file follows its command without waiting for the "go on": if the server refuses it, little was sent in vain. The client
 * starts when it hears one, and ignores the real one.
 */
function sendAtOnce({ ftp }: Client): void {
  const send = ftp.send;
  ftp.send = (command) => {
    send.call(ftp, command);
    if (/^(STOR|APPE) /.test(command)) {
      queueMicrotask(() => Reflect.get(ftp, '_passToHandler').call(ftp, { code: 150, message: '150 Go on' }));
    }
  };
}

/** A blank at the start would be taken for one before the name. */
const pathOf = (name: string): string => (name.startsWith(' ') ? `./${name}` : name);
const sizeQuestion = (name: string): string => `SIZE ${pathOf(name)}`;

/** Only a final "no" says that there is no such file. */
function sizeIn(reply: FTPResponse | FTPError): number | null {
  if (reply instanceof FTPError && reply.code < 500) throw reply;
  const size = reply instanceof FTPError ? Number.NaN : Number.parseInt(reply.message.slice(4), 10);
  return Number.isNaN(size) ? null : size;
}

async function store(client: Client, upload: FileUpload, source: UploadSource): Promise<number> {
  const { name, offset, size, onProgress } = upload;
  // Of a file that is away, the server need not hear.
  await source.ready;
  let taken = offset;
  // Told to count anew before each file: it counts listings as well.
  client.trackProgress(({ bytesOverall }) => {
    taken = Math.max(taken, Math.min(size, offset + bytesOverall));
    onProgress(taken);
  });
  try {
    await (offset > 0 ? client.appendFrom(source, name) : client.uploadFrom(source, name));
    return taken;
  } finally {
    client.trackProgress();
    source.destroy();
  }
}

/**
 * Whatever closes the data connection next, the server sees it break: one that ends in order is the end of the file, and
 * an agency would take half of it for the whole.
 */
function createBreakOff({ ftp }: Client): () => void {
  const newSocket = ftp._newSocket;
  let latest: Socket | undefined;
  ftp._newSocket = () => {
    latest = newSocket.call(ftp);
    return latest;
  };
  return () => {
    // What `resetAndDestroy` does, which would first end the connection in order.
    if (latest && ftp.dataSocket?.writableEnded === false) Object.assign(latest, { resetAndClosing: true });
  };
}

/**
 * A server refuses an upload by cutting the data connection, and says why a moment later on the other one. The client
 * would close both at the cut.
 */
function createReasons(client: Client) {
  const { ftp } = client;
  const closeWithError = ftp.closeWithError.bind(ftp);
  let closing: NodeJS.Timeout | undefined;
  ftp.closeWithError = (error) => {
    if (!isCut(error)) return closeWithError(error);
    clearTimeout(closing);
    closing = setTimeout(() => closeWithError(error), REASON_TIMEOUT_MS).unref();
  };

  return {
    /** Runs an upload; when it fails by a cut, rejects with the server's reason if it gives one. */
    async instead<T>(upload: () => Promise<T>, onOpened: () => void): Promise<T> {
      const { socket } = ftp;
      let refusal: FTPError | undefined;
      let wake = () => {};
      const listen = (text: string | Buffer) => {
        if (/^1[25]\d /m.test(String(text))) onOpened();
        const reply = /^([45]\d\d) .*/m.exec(String(text));
        if (reply) refusal ??= new FTPError({ code: Number(reply[1]), message: reply[0].trim() });
        if (refusal) wake();
      };
      socket.on('data', listen);
      try {
        const result = await upload();
        // The server has confirmed the file all the same: its connection serves the next one.
        clearTimeout(closing);
        return result;
      } catch (error) {
        if (!(error instanceof FTPError || refusal || client.closed)) {
          await new Promise<void>((resolve) => {
            wake = resolve;
            socket.once('close', resolve);
            setTimeout(resolve, REASON_TIMEOUT_MS).unref();
          });
        }
        // It goes on answering.
        if (refusal && refusal.code !== GOODBYE) clearTimeout(closing);
        throw refusal ?? error;
      } finally {
        socket.off('data', listen);
      }
    },
  };
}

/** What is still written after the cut fails without a word of the data connection. */
function isCut(error: Error): boolean {
  // Whatever is wrong with the local file, the server is there to remove what it has of it.
  if (error instanceof SourceFailure) return true;
  if (/^Timeout|\(control socket\)$/.test(error.message)) return false;
  return /\(data socket\)$/.test(error.message) || CUT_CODES.has(errorCode(error));
}
const CUT_CODES = new Set(['ERR_STREAM_PREMATURE_CLOSE', 'ERR_STREAM_DESTROYED', 'ECONNRESET', 'EPIPE']);

const REFUSED_LOGIN = /\b530\b|invalid (user|login|credential)|incorrect password|authentication failed/i;
/** Some servers say it with the code of a refused login. "Too many failed logins" is one. */
const FULL = /^(?=.*(maximum|too many|no more|limit))(?=.*(client|connect|user|session))(?!.*(attempt|fail|timeout))/is;
const INSECURE = /certificate|\btls|\bssl|_CERT|CERT_|EPROTO/i;

function translate(error: unknown): ServerError {
  if (error instanceof ServerError) return error;
  // A refused certificate can come as its bare code.
  const known = error instanceof Error ? error : new Error(String(error));
  const { message } = known;
  if (known instanceof FTPError && [GOODBYE, 530].includes(known.code) && FULL.test(message)) {
    return new ServerError('full', message, String(known.code), known);
  }
  if (known instanceof FTPError && known.code === GOODBYE) return new ServerError('lost', message, 'ECONNRESET', known);
  if (known instanceof FTPError) {
    const failure = REFUSED_LOGIN.test(message) ? 'login-refused' : INSECURE.test(message) ? 'certificate' : 'refused';
    return new ServerError(failure, message, String(known.code), known);
  }
  const code = errorCode(known);
  const failed = networkFailure(known, code);
  if (failed) return failed;
  if (/^timeout/i.test(message)) return new ServerError('unreachable', message, 'ETIMEDOUT', known);
  if (INSECURE.test(`${code} ${message}`)) return new ServerError('certificate', message, code, known);
  // Whatever else ends a connection has no code of its own.
  return new ServerError('lost', message, code || 'ECONNRESET', known);
}
