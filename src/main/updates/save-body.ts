import { open } from 'node:fs/promises';
import { UpdateError } from './update-error.ts';

const SILENCE_MS = 60_000;

/** Ends a transfer that has fallen silent. */
export interface SilenceGuard {
  signal: AbortSignal;
  /** Something arrived. */
  heard(): void;
  stop(): void;
}

export function createSilenceGuard(silenceMs = SILENCE_MS): SilenceGuard {
  const controller = new AbortController();
  const timer = setTimeout(() => controller.abort(new Error('Nothing arrived for a minute.')), silenceMs);
  return {
    signal: controller.signal,
    heard: () => timer.refresh(),
    stop: () => clearTimeout(timer),
  };
}

interface Transfer {
  response: Response;
  path: string;
  /** Bytes that the file already holds; the answer continues behind them. */
  offset?: number;
  /** The size announced for the whole file. */
  size: number;
  tooLarge: string;
  guard: SilenceGuard;
  onChunk(chunk: Uint8Array): void;
}

/**
 * Streams an answer into a file and gives the file's length. It never writes more than was announced, and the
 * file is closed whatever happens.
 */
export async function saveBody(transfer: Transfer): Promise<number> {
  const { response, path, offset = 0, size, tooLarge, guard, onChunk } = transfer;
  const file = await open(path, offset > 0 ? 'a' : 'w');
  let received = offset;
  try {
    for await (const chunk of response.body ?? []) {
      guard.heard();
      received += chunk.length;
      if (received > size) throw new UpdateError('bad-download', tooLarge);
      await file.appendFile(chunk);
      onChunk(chunk);
    }
  } finally {
    await file.close();
  }
  return received;
}
