/*
 * Carries one upload from the caller's options to a server and tells the caller how it goes. An
 * upload takes a kept connection or opens and signs in a new one, delivers the file over it, and
 * keeps the connection for the next upload if nobody has asked to stop. That work races against a
 * pause, which can reject the upload before the work itself has ended. Uploads share the speed
 * limit and the idle connections; the stop switch and the progress filter belong to one upload
 * each.
 */
import { type Route, routeOf } from './agency-routes.ts';
import { isMisheard } from './ask-at-once.ts';
import { createConnect, type ServerClients } from './connect.ts';
import { deliverFile } from './deliver-file.ts';
import { createIdleConnections } from './idle-connections.ts';
import { isNetworkError } from './network.ts';
import { connectionClosed, type ServerConnection, type ServerLogin } from './server-connection.ts';
import { createSourceReader, createSpeedLimit } from './speed-limit.ts';
import {
  type TransferClient,
  TransferError,
  type TransferOptions,
  type TransferResult,
  type Transfers,
} from './types.ts';

/** The transfers themselves. The program runs them on a thread of their own; see `createTransferThread`. */
export function createTransfers(clients: Partial<ServerClients>): Transfers {
  const limit = createSpeedLimit();
  const connect = createConnect(clients, createSourceReader(limit));
  const idle = createIdleConnections();

  const transfer = async (route: Route, options: TransferOptions, stop: Stop): Promise<TransferResult> => {
    const { id: jobId, agency, filename } = options.job;
    const log = (event: string, details: Record<string, unknown>) =>
      options.onLog?.(event, { jobId, agency, filename, ...details });
    // A copy: the stages noted here between attempts must not change the caller's own object.
    const known = { ...options.known };
    /** The next connection must know how far this one has come. */
    const onStage: TransferOptions['onStage'] = async (stage) => {
      await options.onStage(stage);
      if (stage !== 'gone') known.own = { stage, size: options.job.fileSizeBytes, isSame: true };
    };
    const order = { ...options, known, onStage };
    for (;;) {
      const kept = await idle.take(route.login);
      const connection = kept ?? connect(route.login);
      // Starts anew with each attempt. Once it is true, a failure is final, since part of the file
      // may have left.
      let isSending = false;
      try {
        // Inside the `try`, because `guard` throws when the stop came while a connection was being
        // found; the `catch` then closes that connection.
        stop.guard({ close: () => idle.close(connection) });
        if (!kept) await signIn(connection, route.login, log);
        const result = await deliverFile(connection, route, order, {
          log,
          onSending: () => {
            isSending = true;
          },
          onSent: () => idle.expect(route.login, connection),
          finish: stop.finish,
        });
        // A stop during the final naming does not interrupt it. The upload still succeeds, but its
        // connection is not kept.
        if (stop.isAsked()) idle.close(connection);
        else idle.keep(route.login, connection);
        return result;
      } catch (error) {
        idle.close(connection);
        // A kept connection may have ended unnoticed.
        const isWorthAnother = isMisheard(error) || (kept && isNetworkError(error));
        // A kept connection that breaks before sending leads to another pass; the same network
        // error on a new one is thrown.
        if (isSending || stop.isAsked() || !isWorthAnother) throw error;
      }
    }
  };

  return {
    setUploadSpeedLimit: limit.set,
    async uploadToAgency(options) {
      const route = routeOf(options);
      const stop = createStop(options.signal);
      const progress = reportProgress(options);
      options.onClient({ close: stop.ask });
      try {
        // After a pause the transfer may still be winding down. The race also handles its late
        // rejection, so that none goes unhandled.
        return await Promise.race([stop.paused, transfer(route, { ...options, ...progress }, stop)]);
      } finally {
        progress.end();
        stop.forget();
      }
    },
  };
}

async function signIn(
  connection: ServerConnection,
  { protocol, host, port }: ServerLogin,
  log: (event: string, details: Record<string, unknown>) => void,
): Promise<void> {
  const name = protocol === 'FTPS' ? 'explicit FTPS' : protocol;
  log('connection.start', { protocol: name, host, port });
  await connection.signIn();
  log('connection.connected', { protocol: name, host });
}

/** Progress that only grows, unless the transfer starts over, and ends with it: a server confirms some blocks late. */
function reportProgress({ onProgress, onResume }: TransferOptions) {
  let highest = 0;
  let isOver = false;
  return {
    onProgress(bytes: number) {
      // After 500, a late 300 is dropped and 800 is passed on; after `onResume(0)`, 300 would
      // count again.
      if (isOver || bytes <= highest) return;
      highest = bytes;
      onProgress(bytes);
    },
    onResume(bytes: number) {
      highest = 0;
      if (!isOver) onResume(bytes);
    },
    end() {
      isOver = true;
    },
  };
}

type Stop = ReturnType<typeof createStop>;

/**
 * A transfer stops when its client is closed or its signal fires: at once, but not between the file's temporary name
 * and its final one.
 */
function createStop(signal: AbortSignal | undefined) {
  let current: TransferClient | null = null;
  let isAsked = false;
  let isFinishing = false;
  let rejectPaused = (_reason: Error) => {};
  const paused = new Promise<never>((_resolve, reject) => {
    rejectPaused = reject;
  });
  // If the signal has fired already and `onClient` throws, no race ever handles this rejection,
  // and Node would report it.
  paused.catch(() => {});

  const ask = () => {
    isAsked = true;
    if (!isFinishing) current?.close();
  };
  const pause = () => {
    // Rejected before the connection is closed, so that `paused` wins over the error which closing
    // may cause.
    if (!isFinishing) rejectPaused(new TransferError('Upload paused by user.', 'paused'));
    ask();
  };
  signal?.addEventListener('abort', pause, { once: true });
  // A signal that was aborted earlier sends no event any more.
  if (signal?.aborted) pause();

  return {
    paused,
    ask,
    isAsked: () => isAsked,
    guard(connection: TransferClient) {
      if (isAsked) throw connectionClosed();
      current = connection;
    },
    // The last moment at which a stop counts: asked before, the step never starts; asked later, it
    // runs to its end.
    async finish<T>(step: () => Promise<T>): Promise<T> {
      if (isAsked) throw connectionClosed();
      isFinishing = true;
      return step();
    },
    /** The connection may serve another transfer from now on. */
    forget() {
      signal?.removeEventListener('abort', pause);
      current = null;
    },
  };
}
