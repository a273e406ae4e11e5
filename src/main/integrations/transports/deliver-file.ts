import { setTimeout as delay } from 'node:timers/promises';
import { ui } from '../../../shared/ui.ts';
import { isRecord } from '../../../shared/values.ts';
import type { Route } from './agency-routes.ts';
import { type ServerConnection, ServerError } from './server-connection.ts';
import { TransferError, type TransferJob, type TransferOptions, type TransferResult } from './types.ts';

const SETTLE_MS = 1000;

interface Steps {
  log(event: string, details: Record<string, unknown>): void;
  /** Called when the first byte is about to go out. */
  onSending(): void;
  /** Called when the last one has arrived. */
  onSent(): void;
  /** Runs what must not be stopped halfway. */
  finish<T>(step: () => Promise<T>): Promise<T>;
}

/** One file on its way over a connection that is signed in, and in its folder. */
interface Delivery extends Steps {
  connection: ServerConnection;
  route: Route;
  options: TransferOptions;
}

/** What lies under a temporary name. */
interface Partial {
  name: string;
  bytes: number;
}

/**
 * Brings one file to the server over a connection that is signed in. What lies there is taken up, written over or
 * deleted only where it is known to be the job's own.
 */
export async function deliverFile(
  connection: ServerConnection,
  route: Route,
  options: TransferOptions,
  steps: Steps,
): Promise<TransferResult> {
  const delivery = { connection, route, options, ...steps };
  const bytes = options.job.fileSizeBytes;
  const remoteName = connection.pathOf(options.remoteName);
  await connection.enter(route.folder);
  if (route.folder) steps.log('remote.directory-selected', { directory: route.folder });
  const deliver = options.ending ? endDelivery : route.isDirect ? sendDirectly : sendByTemporaryName;
  const wasThere = await deliver(delivery);
  if (wasThere) steps.log('remote.final-file-recovered', { remoteName, bytes });
  else if (!options.isHeld && !options.ending) steps.log('remote.finalize-complete', { remoteName, bytes });
  return { bytesSent: bytes, remoteName, ...(wasThere && { recovered: true }) };
}

/**
 * Writes the file under a temporary name and gives it its own when the server holds all of it, so that the agency never
 * sees half a file. True when the agency had it already.
 */
async function sendByTemporaryName(delivery: Delivery): Promise<boolean> {
  const { connection, options, log, finish } = delivery;
  const { job, remoteName, known = {} } = options;
  const size = job.fileSizeBytes;
  const [existing = null] = await connection.sizesOf(remoteName);
  const partial = known.own ? await findPartial(delivery) : null;
  // It got its name when nobody heard the answer; since then, the agency may have taken it over.
  if (known.own?.stage === 'naming' && !partial) return true;
  if (existing !== null && known.isSent && existing === size) return true;
  if (existing !== null) requireReplaceable(delivery, existing);
  const name = partial?.name ?? temporaryNames(job)[0];
  // Other bytes than these must have gone before the library says that these lie there.
  const usable = partial && (await usableBytes(delivery, partial));
  await options.onStage('sending');
  await sendWhole(delivery, name, usable);
  if (options.isHeld) return false;

  await options.onStage('naming');
  await finish(async () => {
    log('remote.finalize-start', { temporaryName: connection.pathOf(name), remoteName: connection.pathOf(remoteName) });
    if (existing !== null) {
      await connection.remove(remoteName);
      const reason = 'user-authorized overwrite';
      log('remote.previous-file-removed', { remoteName: connection.pathOf(remoteName), bytes: existing, reason });
    }
    // An agency may take a file over as soon as it has its name.
    const named = (await connection.rename(name, remoteName)) ?? size;
    if (named !== size) throw new Error(ui('Final remote file size did not match the source file.'));
  });
  return false;
}

/** For servers that take no temporary names. True when the agency had the file already. */
async function sendDirectly(delivery: Delivery): Promise<boolean> {
  const { connection, options, log, finish, onSent } = delivery;
  const { job, remoteName, known = {}, onStage } = options;
  const size = job.fileSizeBytes;
  const [existing = null] = await connection.sizesOf(remoteName);
  if (existing !== null && isWhole(delivery, existing)) return true;
  if (existing !== null) {
    const isLeft = known.own !== undefined || existing < (known.half ?? 0);
    if (!isLeft) requireReplaceable(delivery, existing);
    await connection.remove(remoteName);
  }
  await onStage('sending');
  const discard = async () => {
    await connection.remove(remoteName);
    await onStage('gone');
  };
  // Should the answer get lost, the file may have arrived.
  const onAll = () => void onStage('naming');
  const sending = send(delivery, { name: remoteName, offset: 0, attempt: 1, onAll });
  const taken = await sending.catch(async (error) => {
    if (connection.isOpen) await discard().catch(() => {});
    throw error;
  });
  // The agency has the file: stopped from now on, its next attempt would find the name taken.
  await finish(async () => {});
  onSent();
  const stored = await settledSize(delivery, taken);
  log('remote.partial-verified', { attempt: 1, bytes: stored, expectedBytes: size });
  if (stored === size) return false;
  await discard().catch(() => {});
  throw new Error(ui`${job.agency} accepted only ${stored} of ${size} bytes on the FTP data channel.`);
}

/**
 * Finds out what has become of a file that nobody sends any more, and removes what is not wanted. True when the agency has
 * all of it, or has taken it over.
 */
async function endDelivery(delivery: Delivery): Promise<boolean> {
  const { connection, route, options } = delivery;
  const { remoteName, known: { own } = {}, ending, onStage } = options;
  const partial = route.isDirect ? null : await findPartial(delivery);
  if (partial) {
    // It was about to get its name, and may still be wanted.
    if (own?.stage === 'naming' && ending === 'settle') {
      await onStage('sending');
      return false;
    }
    await connection.remove(partial.name);
  } else if (route.isDirect || own?.stage !== 'sending') {
    const [existing = null] = await connection.sizesOf(remoteName);
    const isIts = existing !== null && (route.isDirect || existing === own?.size);
    const isTaken = !isIts && own?.stage === 'naming' && (!route.isDirect || ending === 'clear');
    if (isTaken || (isIts && ending === 'settle' && isWhole(delivery, existing))) return true;
    if (isIts) {
      await onStage('removing');
      await connection.remove(remoteName);
    }
  }
  await onStage('gone');
  return false;
}

/** Whether all that this job wants to send lies under its final name. */
function isWhole({ route, options }: Delivery, existing: number): boolean {
  const { own, isSent } = options.known ?? {};
  if (isSent && existing === options.job.fileSizeBytes) return true;
  // By FTP the bytes arrive in order.
  return own !== undefined && existing === own.size && (own.stage !== 'sending' || route.login.protocol !== 'SFTP');
}

function requireReplaceable({ connection, options, log }: Delivery, existingBytes: number): void {
  const { remoteName, known } = options;
  if (!known?.mayReplace) {
    throw new TransferError(`Remote filename “${remoteName}” already exists. Nothing was overwritten.`, 'duplicate');
  }
  log('remote.overwrite-authorized', { remoteName: connection.pathOf(remoteName), existingBytes });
}

const temporaryNames = ({ id }: TransferJob): [current: string, former: string] => [
  `.ferlane-${id}.part`,
  `.pellwick-${id}.part`,
];

async function findPartial({ connection, options }: Delivery): Promise<Partial | null> {
  for (const name of temporaryNames(options.job)) {
    const [bytes = null] = await connection.sizesOf(name);
    if (bytes !== null) return { name, bytes };
  }
  return null;
}

/** How much of what an earlier attempt has left can be completed; anything else goes. */
async function usableBytes({ connection, route, options, log }: Delivery, { name, bytes }: Partial): Promise<number> {
  const { job, known } = options;
  const remoteName = connection.pathOf(name);
  log('remote.partial-checked', { remoteName, bytes, expectedBytes: job.fileSizeBytes });
  const isTooMuch = bytes > job.fileSizeBytes;
  const mustStartOver = route.startsOver && bytes > 0 && bytes < job.fileSizeBytes;
  if (known?.own?.isSame && !isTooMuch && !mustStartOver) return bytes;
  const reason = isTooMuch
    ? 'larger than source'
    : mustStartOver
      ? 'server cannot append; restarting from zero'
      : 'restart temporary metadata upload from its fresh copy';
  await connection.remove(name);
  log('remote.partial-removed', { remoteName, reason });
  return 0;
}

/**
 * Resolves when the server holds the whole file under a temporary name. Without `bytes`, nobody has looked what lies
 * there: this job has left nothing, and whatever else it is, is written over.
 */
async function sendWhole(delivery: Delivery, name: string, bytes: number | null): Promise<void> {
  const { connection, route, options, log } = delivery;
  const size = options.job.fileSizeBytes;
  const remoteName = connection.pathOf(name);
  const discard = async (reason: string) => {
    await connection.remove(name);
    log('remote.partial-removed', { remoteName, reason });
  };
  let offset = connection.resumeFrom(bytes ?? 0);
  let isOpened = bytes !== null;
  const onOpened = () => {
    isOpened = true;
  };
  if (bytes !== null && offset === size) {
    await options.onResume(offset);
    return log('remote.complete-partial-recovered', { remoteName, bytes });
  }
  for (let attempt = 1; ; attempt++) {
    try {
      await send(delivery, { name, offset, attempt, onOpened });
    } catch (error) {
      const isChanged = isRecord(error) && error.failureCode === 'source-changed';
      if (isChanged && connection.isOpen) {
        await connection.remove(name).then(
          () => options.onStage('gone'),
          () => {},
        );
      }
      // Some servers write over nothing.
      const isRefused = !isOpened && error instanceof ServerError && error.failure === 'refused';
      if (!isRefused || (await connection.sizesOf(name))[0] === null) throw error;
      await discard('not left by this upload');
      continue;
    }
    delivery.onSent();
    const [stored = null] = await connection.sizesOf(name);
    log('remote.partial-verified', { attempt, bytes: stored ?? 0, expectedBytes: size });
    if (stored === size) return;
    if (!route.startsOver || attempt === 2) {
      throw new Error(ui`Remote size verification failed (${stored ?? 0} of ${size} bytes).`);
    }
    await discard(`size mismatch ${stored ?? 0}/${size}; one clean retry`);
    offset = 0;
  }
}

interface Sending {
  name: string;
  offset: number;
  attempt: number;
  /** The server is about to take the first byte: what lay under the name is written over by now. */
  onOpened?(): void;
  /** The last byte has left. */
  onAll?(): void;
}

async function send(
  { connection, options, log, onSending }: Delivery,
  { name, offset, attempt, onOpened = () => {}, onAll = () => {} }: Sending,
): Promise<number> {
  const { sourcePath: path, fileSizeBytes: size, fingerprint } = options.job;
  options.onResume(offset);
  log('transfer.start', { attempt, offsetBytes: offset, expectedBytes: size });
  onSending();
  const onProgress = (bytes: number) => {
    options.onProgress(bytes);
    if (bytes === size) onAll();
  };
  const taken = await connection.send({ path, size, fingerprint, name, offset, onOpened, onProgress, onLog: log });
  log('transfer.stream-complete', { attempt });
  return taken;
}

/**
 * What a server holds of a file that it has confirmed. When something on the way ends the data connection, the server
 * takes what has come for the whole file. Where the file is not there any more, the agency has taken it away.
 */
async function settledSize({ connection, options }: Delivery, confirmed: number): Promise<number> {
  const ask = async () => Math.min(confirmed, (await connection.sizesOf(options.remoteName))[0] ?? confirmed);
  if ((await ask()) === confirmed) return confirmed;
  // It may still be writing.
  await delay(SETTLE_MS);
  return ask();
}
