import { once } from 'node:events';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { startProgram } from './start-program.ts';

const node = (script: string) => startProgram(process.execPath, ['-e', script], { env: {} });

test('a program gets its input and gives all its output before it is closed', async () => {
  const child = await node('process.stdin.pipe(process.stdout); process.on("exit", () => console.error("done"))');
  const outputs = [text(child.stdout), text(child.stderr)];
  const closed = once(child, 'close');
  const input = 'söa'.repeat(100_000);
  child.stdin.write(input);
  child.stdin.end(Buffer.from('end'));
  expect(await closed).toEqual([0, null]);
  expect(await Promise.all(outputs)).toEqual([`${input}end`, 'done\n']);
  expect(child.kill()).toBe(false);
});

test('it can be killed, and tells by what it has ended', async () => {
  const child = await node('setInterval(() => {}, 1000)');
  expect(child.kill('SIGKILL')).toBe(true);
  expect(await once(child, 'exit')).toEqual([null, 'SIGKILL']);
});

test('one that is not there fails with the reason of the system', async () => {
  await expect(startProgram('no-such-program', [], { env: {} })).rejects.toMatchObject({ code: 'ENOENT' });
});
