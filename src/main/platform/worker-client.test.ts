/*
 * Runs a real thread from a script written to a temporary folder and checks what the asker sees
 * when it answers, reports an error or dies. The text of the question chooses which of these
 * happens.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { createWorkerClient } from './worker-client.ts';

const folder = mkdtempSync(join(tmpdir(), 'ferlane-worker-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('a thread that dies fails its open questions, and the next one gets a new thread', async () => {
  const script = join(folder, 'worker.mjs');
  writeFileSync(
    script,
    `import { parentPort, threadId } from 'node:worker_threads';
     parentPort.on('message', ({ id, question }) => {
       if (question === 'die') throw new Error('out of memory');
       if (question === 'fail') parentPort.postMessage({ id, error: 'no such place' });
       if (question === 'thread') parentPort.postMessage({ id, answer: threadId });
     });`,
  );
  const ask = createWorkerClient<string, number>(script);
  const first = await ask('thread');
  await expect(ask('fail')).rejects.toThrow('no such place');
  // No branch of the script matches the first question, so it is still open when the second one
  // kills the thread.
  const [open, fatal] = [ask('never answered'), ask('die')];
  await expect(open).rejects.toThrow('out of memory');
  await expect(fatal).rejects.toThrow('out of memory');
  const second = await ask('thread');
  // Thread numbers are not reused within a process: another number means a new thread, the same
  // one below that it was kept.
  expect(second).not.toBe(first);
  expect(await ask('thread')).toBe(second);
});
