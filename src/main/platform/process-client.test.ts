import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { createProcessClient, TookTooLong } from './process-client.ts';

const folder = mkdtempSync(join(tmpdir(), 'ferlane-process-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('a question that takes too long ends its process, and the next one gets a new process', async () => {
  const script = join(folder, 'helper.mjs');
  writeFileSync(
    script,
    `process.on('message', ({ id, question }) => {
       if (question === 'hang') while (true);
       if (question === 'die') process.exit(3);
       if (question === 'fail') process.send({ id, error: 'no such picture' });
       else process.send({ id, answer: process.pid });
     });
     process.send('loaded');`,
  );
  const ask = createProcessClient<string, number>(script, 1);
  const first = await ask('who', 20_000);
  await expect(ask('fail', 20_000)).rejects.toThrow('no such picture');
  expect(await ask('who', 20_000)).toBe(first);
  await expect(ask('hang', 100)).rejects.toThrow(TookTooLong);
  const second = await ask('who', 20_000);
  expect(second).not.toBe(first);
  await expect(ask('die', 20_000)).rejects.toThrow('ended (3)');
  expect(await ask('who', 20_000)).not.toBe(second);
});
