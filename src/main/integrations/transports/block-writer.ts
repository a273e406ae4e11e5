import type { SourceChunks } from './speed-limit.ts';

interface Blocks {
  chunks: SourceChunks;
  offset: number;
  blockBytes: number;
  /** How much may be under way; with less than two blocks, each waits for the one before. */
  windowBytes: number;
  write(data: Buffer, position: number): Promise<void>;
  /** Called with the end of what the server has confirmed without a gap. */
  onConfirmed(end: number): void;
}

/**
 * Writes blocks strictly in order, many under way at once. So what a cut upload leaves on the server is right up to
 * `windowBytes` before its end. Resolves with the end of what was written.
 */
export async function writeInOrder(blocks: Blocks): Promise<number> {
  const { chunks, blockBytes, windowBytes, onConfirmed } = blocks;
  const underWay: { end: number; isConfirmed: boolean }[] = [];
  let confirmed = blocks.offset;
  let position = blocks.offset;
  let failure: unknown;
  let wake = () => {};

  const send = (data: Buffer) => {
    const block = { end: position + data.length, isConfirmed: false };
    underWay.push(block);
    blocks.write(data, position).then(
      () => {
        block.isConfirmed = true;
        while (underWay[0]?.isConfirmed) confirmed = underWay.shift()?.end ?? confirmed;
        onConfirmed(confirmed);
        wake();
      },
      (error) => {
        failure ??= error;
        wake();
      },
    );
    position = block.end;
  };
  const until = async (isReady: () => boolean) => {
    while (!failure && !isReady()) {
      await new Promise<void>((resolve) => {
        wake = resolve;
      });
    }
    if (failure) throw failure;
  };

  for await (const chunk of chunks) {
    for (let start = 0; start < chunk.length; start += blockBytes) {
      const data = chunk.subarray(start, start + blockBytes);
      await until(() => underWay.length === 0 || position + data.length - confirmed <= windowBytes);
      send(data);
    }
  }
  await until(() => underWay.length === 0);
  return confirmed;
}
