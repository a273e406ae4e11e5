import { createHash } from 'node:crypto';
import { createReadStream } from 'node:fs';

/** On a thread of its own, `hash-file.worker.ts` answers it: a long video would slow the program down for seconds. */
export type HashFile = (path: string) => Promise<string>;

/** The SHA-256 of a file's content, in lower-case hexadecimal digits. */
export async function hashFile(path: string, signal?: AbortSignal): Promise<string> {
  const hash = createHash('sha256');
  const content = createReadStream(path, { highWaterMark: 1024 * 1024, ...(signal && { signal }) });
  for await (const chunk of content) hash.update(chunk);
  return hash.digest('hex');
}
