/*
 * Checks what becomes of running transfers when their thread dies, with a tiny script in place of
 * the real thread.
 */
import { Worker } from 'node:worker_threads';
import { expect, test, vi } from 'vitest';
import { isNetworkError } from './network.ts';
import { createTransferThread } from './transfer-thread.ts';
import type { TransferOptions } from './types.ts';

/** Sends everything at once, but dies of a file named "die". */
const SCRIPT = `
  const { parentPort } = require('node:worker_threads');
  parentPort.on('message', ({ upload, order }) => {
    if (order?.remoteName === 'die') throw new Error('out of memory');
    const end = { result: { bytesSent: 1, remoteName: 'sent' } };
    if (order?.remoteName === 'sent') parentPort.postMessage({ upload, calls: [], end });
  });`;

test('a thread that dies fails its transfers as a lost connection would, and the next one gets a new thread', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  let threads = 0;
  const transfers = createTransferThread(() => {
    threads++;
    return new Worker(SCRIPT, { eval: true });
  });
  const upload = (remoteName: string) =>
    transfers.uploadToAgency({ remoteName, job: {}, credentials: {}, onClient() {} } as unknown as TransferOptions);
  // "silent" never gets an answer, so only the death of the thread it shares with "die" can end
  // it.
  const ends = await Promise.allSettled([upload('silent'), upload('die')]);
  expect(ends.map((end) => end.status === 'rejected' && isNetworkError(end.reason))).toEqual([true, true]);
  expect(await upload('sent')).toMatchObject({ bytesSent: 1 });
  // One thread for the first two uploads, and a second for "sent".
  expect(threads).toBe(2);
  expect(warn).toHaveBeenCalledWith(expect.any(String), 'out of memory');
  warn.mockRestore();
});
