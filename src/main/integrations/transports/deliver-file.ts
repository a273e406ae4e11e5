import { setTimeout as delay } from 'node:timers/promises';
import { ui } from '../../../shared/ui.ts';
import type { LastReading } from '../../platform/last-reading.ts';
import type { Route } from './agency-routes.ts';
import { type ServerConnection, ServerError } from './server-connection.ts';
import {
  isSourceChanged,
  TransferError,
  type TransferJob,
  type TransferOptions,
  type TransferResult,
} from './types.ts';

const SETTLE_MS = 1000;

interface Steps {
  /** What the local file holds by now. */
  lastReading: LastReading;
  log(event: string, details: Record<string, unknown>): void;
  /** Called when the first byte is about to go out. */
  onSending(): void;
  /** Called when the last one has arrived. */
  onSent(): void;
  /** Runs what must not be stopped halfway. */
  finish<T>(step: () => Promise<T>): Promise<T>;
}

/**
 * Brings one file to the server over a connection that is signed in. It is written under a temporary name and gets its
 * own when the server holds all of it, so that an agency never sees half a file; what an earlier attempt has left is
 * taken up. Servers that take no such names get the file directly.
 */
export async function deliverFile(
  connection: ServerConnection,
  route: Route,
  options: TransferOptions,
  steps: Steps,
): Promise<TransferResult> {
  const { job, remoteName } = options;
  const { log } = steps;
  const size = job.fileSizeBytes;
  const fullName = connection.pathOf;

  await connection.enter(route.folder);
  if (route.folder) log('remote.directory-selected', { directory: route.folder });
  if (job.isGivenUp) {
    await removePartial(connection, route, job);
    return { bytesSent: 0, remoteName: fullName(remoteName) };
  }
  const existing = await connection.sizeOf(remoteName);
  if (existing !== null && checkExisting(existing, route, options) === 'finished') {
    log('remote.final-file-recovered', { remoteName: fullName(remoteName), bytes: existing });
    return { bytesSent: existing, remoteName: fullName(remoteName), recovered: true };
  }
  if (existing !== null) {
    log('remote.overwrite-authorized', { remoteName: fullName(remoteName), existingBytes: existing });
  }

  const partial = route.isDirect ? { name: remoteName, bytes: 0 } : await findPartial(connection, route, options, log);
  const ending = createEnding(options, steps.lastReading);
  const verify = async () => {
    try {
      await ending.isVerified();
    } catch (error) {
      // The agency sees what has no temporary name; and of a changed file nothing can be taken up again.
      if (route.isDirect || isSourceChanged(error)) await connection.remove(partial.name).catch(() => {});
      throw error;
    }
  };
  const onSent = () => {
    steps.onSent();
    ending.ask();
  };
  await sendWhole(connection, route, options, { ...steps, onSent, verify }, partial);
  await verify();
  await ending.isStored();

  if (!route.isDirect) {
    await steps.finish(async () => {
      log('remote.finalize-start', { temporaryName: fullName(partial.name), remoteName: fullName(remoteName) });
      if (existing !== null) {
        await connection.remove(remoteName);
        const reason = 'user-authorized overwrite';
        log('remote.previous-file-removed', { remoteName: fullName(remoteName), bytes: existing, reason });
      }
      await connection.rename(partial.name, remoteName);
      if ((await connection.sizeOf(remoteName)) !== size) {
        throw new Error(ui('Final remote file size did not match the source file.'));
      }
    });
  }
  log('remote.finalize-complete', {
    remoteName: fullName(remoteName),
    bytes: size,
    ...(route.isDirect && { method: 'direct upload; staging name and rename omitted' }),
  });
  return { bytesSent: size, remoteName: fullName(remoteName) };
}

/** What stands under the final name: this job's own finished file, or one that may be written over; else it rejects. */
function checkExisting(existing: number, route: Route, options: TransferOptions): 'finished' | 'replaceable' {
  const { job, fingerprint, remoteName } = options;
  const size = job.fileSizeBytes;
  if (job.allowDuplicateUpload) return 'replaceable';
  const wasAllSent = job.bytesSent === size;
  // The name was free when this job began to send.
  const isOwn = route.isDirect && job.bytesSent > 0 && existing <= size;
  // By FTP the bytes arrive in order: the last one may have come when nobody was left to note it.
  const isWhole = existing === size && (wasAllSent || (isOwn && route.login.protocol !== 'SFTP'));
  if (route.recovers && isWhole && job.fingerprint === fingerprint) return 'finished';
  if (isOwn && !(wasAllSent && existing === size)) return 'replaceable';
  throw new TransferError(`Remote filename “${remoteName}” already exists. Nothing was overwritten.`, 'duplicate');
}

/** What has to be known before a file gets its name. Asked while the server still tells the size: answers take time. */
function createEnding(
  { job, fingerprint, isMade = false, onProgress, verifySource }: TransferOptions,
  lastReading: LastReading,
) {
  const verify = async () => {
    const sent = await lastReading.fingerprint();
    if (isMade || sent !== fingerprint) await verifySource(sent);
  };
  let answers: { verified: Promise<void>; stored: Promise<unknown> } | null = null;
  const ask = () => {
    // Stored before the file gets its name: a later attempt tells by it that the file is this job's own.
    answers = {
      verified: verify(),
      stored: Promise.resolve(onProgress(job.fileSizeBytes, true)),
    };
    // Nobody waits for them when the transfer fails.
    for (const answer of Object.values(answers)) answer.catch(() => {});
    return answers;
  };
  return {
    ask,
    isVerified: () => (answers ?? ask()).verified,
    isStored: () => (answers ?? ask()).stored,
  };
}

interface Partial {
  name: string;
  bytes: number;
  /** Nobody has looked: this upload has left nothing, and whatever else lies there is written over. */
  isUnseen?: boolean;
}

const partialNames = ({ id }: TransferJob): [current: string, former: string] => [
  `.ferlane-${id}.part`,
  `.pellwick-${id}.part`,
];

/** Job numbers repeat in every library: without bytes sent, a file of this name is another one's. */
async function removePartial(connection: ServerConnection, { isDirect }: Route, job: TransferJob): Promise<void> {
  if (isDirect || job.bytesSent === 0) return;
  for (const name of partialNames(job)) if ((await connection.sizeOf(name)) !== null) await connection.remove(name);
}

/** What an earlier attempt of this job has left. Anything else under its temporary name goes. */
async function findPartial(
  connection: ServerConnection,
  { startsOver }: Route,
  { job }: TransferOptions,
  log: Steps['log'],
): Promise<Partial> {
  const size = job.fileSizeBytes;
  const [current, former] = partialNames(job);
  let name = current;
  // Job numbers repeat in every library: without bytes sent, a file of this name is another one's.
  if (job.bytesSent === 0 || job.resetPartial) return { name, bytes: 0, isUnseen: true };
  let bytes = (await connection.sizeOf(name)) ?? 0;
  if (bytes === 0) {
    bytes = (await connection.sizeOf(former)) ?? 0;
    if (bytes > 0) name = former;
  }
  const discard = async (reason: string) => {
    await connection.remove(name);
    log('remote.partial-removed', { remoteName: connection.pathOf(name), reason });
    bytes = 0;
  };
  log('remote.partial-checked', { remoteName: connection.pathOf(name), bytes, expectedBytes: size });
  if (bytes > size) await discard('larger than source').catch(() => {});
  if (bytes > size) bytes = 0;
  if (startsOver && bytes > 0 && bytes < size) await discard('server cannot append; restarting from zero');
  return { name, bytes };
}

/** Resolves when the server holds the whole file under the name of `partial`. */
async function sendWhole(
  connection: ServerConnection,
  route: Route,
  options: TransferOptions,
  { log, onSending, onSent, finish, lastReading, verify }: Steps & { verify(): Promise<void> },
  { name, bytes, isUnseen = false }: Partial,
): Promise<void> {
  const { job, onProgress } = options;
  const onRead = () => {
    lastReading.begin();
    options.onRead?.();
  };
  const size = job.fileSizeBytes;
  const remoteName = connection.pathOf(name);
  let offset = connection.resumeFrom(bytes);
  const isComplete = bytes > 0 && offset === size;
  for (let attempt = 1; ; attempt++) {
    // What lies there of this upload is known; what another one has left is written over when the server opens it.
    let isOpened = !isUnseen;
    const onOpened = () => {
      isOpened = true;
    };
    // Both in one go: between them, what lies under the final name would belong to nobody.
    const told = Promise.all([options.onResume(offset), route.isDirect && onProgress(Math.min(size, 1), true)]);
    told.catch(() => {});
    // A temporary file tells by itself how far it is.
    if (route.isDirect || isComplete) await told;
    if (isComplete) return log('remote.complete-partial-recovered', { remoteName, bytes });
    log('transfer.start', { attempt, offsetBytes: offset, expectedBytes: size });
    onSending();
    let taken: number;
    try {
      const file = { path: job.sourcePath, size, name, offset };
      taken = await connection.send({ ...file, onOpened, onProgress, onRead, onLog: log });
      await told;
    } catch (error) {
      // Some servers write over nothing.
      const isRefused = error instanceof ServerError && error.failure === 'refused';
      if (isRefused && !isOpened && (await connection.sizeOf(name)) !== null) {
        await connection.remove(name);
        log('remote.partial-removed', { remoteName, reason: 'not left by this upload' });
        continue;
      }
      if (route.isDirect && connection.isOpen) await connection.remove(name).catch(() => {});
      throw error;
    }
    // The agency has the file: stopped from now on, its next attempt would find the name taken.
    if (route.isDirect) await finish(async () => {});
    log('transfer.stream-complete', { attempt });
    onSent();
    const stored = route.login.onlyListsSizes
      ? await listedSize(connection, name, taken)
      : ((await connection.sizeOf(name)) ?? 0);
    log('remote.partial-verified', { attempt, bytes: stored, expectedBytes: size });
    if (stored === size) return;
    // Of a file that was written to meanwhile, less may have arrived.
    await verify();
    if (route.login.onlyListsSizes) {
      await connection.remove(name).catch(() => {});
      throw new Error(ui`${job.agency} accepted only ${stored} of ${size} bytes on the FTP data channel.`);
    }
    if (!route.startsOver || attempt === 2) {
      throw new Error(ui`Remote size verification failed (${stored} of ${size} bytes).`);
    }
    await connection.remove(name);
    log('remote.partial-removed', { remoteName, reason: `size mismatch ${stored}/${size}; one clean retry` });
    offset = 0;
  }
}

/**
 * What a server holds of a file that it has confirmed. When something on the way ends the data connection, the server
 * takes what has come for the whole file. Its word counts where the listing says nothing: agencies take files away.
 */
async function listedSize(connection: ServerConnection, name: string, confirmed: number): Promise<number> {
  const ask = () => connection.sizeOf(name).catch(() => null);
  const listed = await ask();
  if (listed === null || listed >= confirmed) return confirmed;
  // It may still be writing.
  await delay(SETTLE_MS);
  return Math.min(confirmed, (await ask()) ?? confirmed);
}
