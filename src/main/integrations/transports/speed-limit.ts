import { open } from 'node:fs/promises';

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
  file: { path: string; size: number; offset: number; onRead?(): void },
  chunkBytes: number,
  allocate?: () => Buffer,
) => SourceChunks;
export type SourceChunks = AsyncGenerator<Buffer, void, void>;

/**
 * Reads a local file for sending, no faster than the limit allows and never beyond the size it had: what is written to
 * it meanwhile belongs to another upload.
 */
export const createSourceReader = (limit: SpeedLimit): ReadSource =>
  async function* read(
    { path, size, offset, onRead },
    chunkBytes,
    allocate = () => Buffer.allocUnsafeSlow(chunkBytes),
  ) {
    const file = await open(path, 'r');
    try {
      for (let position = offset; position < size; ) {
        const length = Math.min(limit.chunkBytes(chunkBytes), size - position);
        const { bytesRead, buffer } = await file.read(allocate(), 0, length, position);
        if (bytesRead === 0) return;
        position += bytesRead;
        if (position === size) onRead?.();
        await limit.turn(bytesRead);
        yield buffer.subarray(0, bytesRead);
      }
    } finally {
      await file.close();
    }
  };
