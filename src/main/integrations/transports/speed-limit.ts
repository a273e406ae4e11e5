import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';
import { ui } from '../../../shared/ui.ts';
import type { FileUpload } from './server-connection.ts';
import { TransferError } from './types.ts';

/** One speed limit for all running transfers together: each books its time on one line. */
export interface SpeedLimit {
  set(megabytesPerSecond: unknown): void;
  /** How much to read at once, so that a change is felt soon. */
  chunkBytes(wanted: number): number;
  /** Resolves when these bytes may go out. */
  turn(bytes: number): Promise<void> | undefined;
}

const LIMITED_CHUNK_SECONDS = 0.1;
const SMALLEST_CHUNK = 4 * 1024;

export function createSpeedLimit(): SpeedLimit {
  let bytesPerSecond = 0;
  let nextFreeMs = 0;

  return {
    set(megabytesPerSecond) {
      const wanted = Number(megabytesPerSecond);
      bytesPerSecond = Number.isFinite(wanted) && wanted > 0 ? wanted * 1_000_000 : 0;
      if (!bytesPerSecond) nextFreeMs = 0;
    },
    chunkBytes: (wanted) =>
      bytesPerSecond
        ? Math.min(wanted, Math.max(SMALLEST_CHUNK, Math.round(bytesPerSecond * LIMITED_CHUNK_SECONDS)))
        : wanted,
    turn(bytes) {
      if (!bytesPerSecond) return undefined;
      const now = Date.now();
      const waitMs = nextFreeMs - now;
      nextFreeMs = Math.max(now, nextFreeMs) + (bytes / bytesPerSecond) * 1000;
      return waitMs > 0 ? new Promise((resolve) => setTimeout(resolve, waitMs)) : undefined;
    },
  };
}

/** `allocate` gives the memory for one chunk. */
export type ReadSource = (
  file: Pick<FileUpload, 'path' | 'size' | 'offset' | 'fingerprint'>,
  chunkBytes: number,
  allocate?: () => Buffer,
) => SourceChunks;
export type SourceChunks = AsyncGenerator<Buffer, void, void>;

/**
 * Reads a local file for sending, no faster than the limit allows and never beyond the size it had. The last chunk is
 * given only when all bytes are those that were to be sent.
 */
export const createSourceReader = (limit: SpeedLimit): ReadSource =>
  async function* read(
    { path, size, offset, fingerprint },
    chunkBytes,
    allocate = () => Buffer.allocUnsafeSlow(chunkBytes),
  ) {
    const file = await open(path, 'r');
    const hash = createHash('sha256');
    const next = async (buffer: Buffer, length: number, position: number) => {
      // The end of a file that has become shorter is never sent: the server would have all of another one.
      for (let filled = 0; filled < length; ) {
        const { bytesRead } = await file.read(buffer, filled, length - filled, position + filled);
        if (bytesRead === 0) throw sourceChanged();
        filled += bytesRead;
      }
      const chunk = buffer.subarray(0, length);
      hash.update(chunk);
      if (position + length === size && hash.digest('hex') !== fingerprint) throw sourceChanged();
      return chunk;
    };
    try {
      const spare = offset > 0 ? allocate() : null;
      for (let position = 0; spare && position < offset; ) {
        position += (await next(spare, Math.min(spare.length, offset - position), position)).length;
      }
      for (let position = offset; position < size; ) {
        const length = Math.min(limit.chunkBytes(chunkBytes), size - position);
        const chunk = await next(allocate(), length, position);
        position += chunk.length;
        await limit.turn(chunk.length);
        yield chunk;
      }
    } finally {
      await file.close();
    }
  };

const sourceChanged = () =>
  new TransferError(
    ui('Source file changed during transfer. The remote partial file was not finalized.'),
    'source-changed',
  );
