import { Readable, type Writable } from 'node:stream';
import type { FileUpload } from './server-connection.ts';
import type { ReadSource, SourceChunks } from './speed-limit.ts';

const CHUNK_BYTES = 2 * 1024 * 1024;
const MOST_SPARE = 16;

const spare: Buffer[] = [];

/** How many pieces are read before the socket wants them. */
const AHEAD = 2;

/** The local file could not be read, or is not the one that was to be sent. */
export class SourceFailure extends Error {}

/**
 * A local file for a socket: some pieces are read while another is written. All lie in memory that was used before; new
 * memory for every piece would cost as much time as sending it.
 */
export class UploadSource extends Readable {
  /** Why the file could not be read: that is no fault of the server. */
  failure: unknown;
  readonly #onFailure: () => void;
  readonly #chunks: SourceChunks;
  readonly #ahead: ReturnType<SourceChunks['next']>[];

  /** `onFailure` is called before the socket is closed because of it. */
  constructor(upload: FileUpload, readSource: ReadSource, onFailure: () => void) {
    super({ read() {} });
    this.#onFailure = onFailure;
    this.#chunks = readSource(upload, CHUNK_BYTES, () => spare.pop() ?? Buffer.allocUnsafeSlow(CHUNK_BYTES));
    // Read while the server prepares itself.
    this.#ahead = Array.from({ length: AHEAD }, () => this.#read());
  }

  /** Resolves when there is something to send; rejects when the file cannot be read. */
  get ready(): Promise<unknown> {
    return this.#ahead[0] ?? Promise.resolve();
  }

  /** The server may have refused before anything was sent. */
  override _destroy(error: Error | null, callback: (error?: Error | null) => void): void {
    this.#chunks.return().catch(() => {});
    callback(error);
  }

  /** Only here can be known when the socket is done with a piece. */
  override pipe<Socket extends NodeJS.WritableStream>(socket: Socket): Socket {
    this.#writeTo(socket as unknown as Writable).then(
      () => {
        this.push(null);
        this.resume();
      },
      (error) => {
        this.#onFailure();
        // The client adds words of its own to what it gets.
        this.destroy(this.failure ? new SourceFailure() : error);
      },
    );
    return socket;
  }

  async #writeTo(socket: Writable): Promise<void> {
    try {
      for (;;) {
        const { value: chunk } = (await this.#ahead.shift()) ?? {};
        if (!chunk) return;
        this.#ahead.push(this.#read());
        await new Promise<void>((resolve, reject) => {
          socket.write(chunk, (error) => (error ? reject(error) : resolve()));
        });
        if (spare.length < MOST_SPARE) spare.push(Buffer.from(chunk.buffer));
      }
    } finally {
      await this.#chunks.return();
    }
  }

  #read() {
    const reading = this.#chunks.next().catch((error) => {
      this.failure = error;
      throw error;
    });
    // Nobody may be waiting yet when it fails.
    reading.catch(() => {});
    return reading;
  }
}
