/*
 * Downloads a single dictionary file so that it appears under its final name only after its size
 * and checksum were verified. Bytes are collected in a .part file beside the destination, which a
 * later call continues with a range request. Errors are turned into an UpdateError whose code
 * tells the caller whether to try again, go on with the next slot or stop.
 */
import { mkdir, rename, rm, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { errorText } from '../../shared/values.ts';
import type { AccountService } from '../features/account/types.ts';
import { hashFile } from '../platform/hash-file.ts';
import { createSilenceGuard, type SilenceGuard, saveBody } from '../updates/save-body.ts';
import { failureCode, UpdateError } from '../updates/update-error.ts';
import type { DictionaryFile } from './dictionary-manifest.ts';

export type DictionaryRequest = AccountService['authorizedGet'];

export interface DictionaryDownload {
  request: DictionaryRequest;
  slot: string;
  version: string;
  file: DictionaryFile;
  destination: string;
  /** Called with every number of bytes gained. */
  onBytes(count: number): void;
}

/** Brings one file to its destination, verified; what an earlier attempt left is continued. */
export async function downloadFile(download: DictionaryDownload): Promise<void> {
  const { file, destination, onBytes } = download;
  const partial = `${destination}.part`;
  await mkdir(dirname(destination), { recursive: true });
  // A finished file is counted in full, so that progress still reaches the announced total. It is
  // hashed again, but only if its size already fits.
  if (await isComplete(destination, file)) {
    onBytes(file.size);
    return;
  }
  const received = await continueDownload(download, partial);
  // The size is compared first, which spares hashing a file that is too short.
  if (received !== file.size || (await hashFile(partial)) !== file.sha256) {
    // Without this the next try would build on the damaged bytes.
    await rm(partial, { force: true });
    throw new UpdateError('bad-download', 'A downloaded dictionary file did not match its checksum.');
  }
  await rename(partial, destination);
}

/** The refusal that an answer stands for, or null when it may be read. */
export function refusalOf({ status }: Response, expected: number[]): UpdateError | null {
  if (expected.includes(status)) return null;
  const codes = { 401: 'unauthorized', 403: 'unauthorized', 404: 'not-found', 429: 'rate-limited' } as const;
  // Statuses outside the table, such as 500 or an unexpected 206, count as network.
  const code = codes[status as keyof typeof codes] ?? 'network';
  return new UpdateError(code, `The dictionary server answered ${status}.`);
}

async function continueDownload(download: DictionaryDownload, partial: string): Promise<number> {
  const { file, onBytes } = download;
  const offset = await resumableBytes(partial, file.size);
  const guard = createSilenceGuard();
  try {
    const response = await ask(download, offset, guard);
    // A 200 is fine even when a range was asked for, since a server may ignore it. A 206 is
    // accepted only after asking for one.
    const refusal = refusalOf(response, offset > 0 ? [200, 206] : [200]);
    if (refusal) {
      // The unread body is given up so that it does not hold on to the connection.
      await response.body?.cancel();
      throw refusal;
    }
    // After a 200 the file comes from its beginning, so writing starts at 0 and the old part is
    // not counted.
    const start = response.status === 206 ? offset : 0;
    // Kept bytes are reported only now, once the server has agreed to continue.
    if (start > 0) onBytes(start);
    return await saveBody({
      response,
      path: partial,
      offset: start,
      size: file.size,
      tooLarge: 'The file is larger than announced.',
      guard,
      onChunk: (chunk) => onBytes(chunk.length),
    });
  } catch (error) {
    // Only a bad download loses its part; after a network error it stays to be continued.
    if (failureCode(error) === 'bad-download') await rm(partial, { force: true });
    if (error instanceof UpdateError) throw error;
    // Kept apart from network because a full disk ends the whole run.
    if (failureCode(error) === 'ENOSPC') throw new UpdateError('disk-space', 'The disk is full.');
    throw new UpdateError('network', `The dictionary download failed: ${errorText(error)}`);
  } finally {
    guard.stop();
  }
}

function ask({ request, slot, version, file }: DictionaryDownload, offset: number, { signal }: SilenceGuard) {
  // With 30,000 bytes kept the header reads bytes=30000-, meaning everything from that offset on.
  // With none it is left out.
  return request('dictionaries/file', {
    query: { slot, version, path: file.path },
    ...(offset > 0 && { headers: { Range: `bytes=${offset}-` } }),
    signal,
  });
}

/**
 * A missing file has size 0, the same as an empty one.
 */
const sizeOf = async (path: string) => (await stat(path).catch(() => null))?.size ?? 0;

/** How much of a partial file can be kept; one that cannot be continued is removed. */
async function resumableBytes(partial: string, size: number): Promise<number> {
  const offset = await sizeOf(partial);
  // Of 100,000 bytes, a part of 30,000 is continued. One of 100,000 or more leaves nothing to ask
  // for and was never verified, so it starts over.
  if (offset < size) return offset;
  await rm(partial, { force: true });
  return 0;
}

/** A file that an earlier attempt finished before another one of its slot failed. */
const isComplete = async (path: string, { size, sha256 }: DictionaryFile) =>
  (await sizeOf(path)) === size && (await hashFile(path)) === sha256;
