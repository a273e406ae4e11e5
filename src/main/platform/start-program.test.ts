/*
 * Runs real programs through `startProgram` and checks that what it resolves to behaves like a
 * child process: input, outputs, exit, kill and a failed start. The last test has to kill the
 * process that does the starting, so it bundles a small script with esbuild, runs that as a
 * process of its own and reads from `ps` what is left.
 */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { text } from 'node:stream/consumers';
import { build } from 'esbuild';
import { expect, test, vi } from 'vitest';
import { startProgram } from './start-program.ts';

/**
 * The empty environment does no harm here: `process.execPath` is a full path, so no `PATH` is
 * needed to find it.
 */
const node = (script: string) => startProgram(process.execPath, ['-e', script], { env: {} });

test('a program gets its input and gives all its output before it is closed', async () => {
  const child = await node('process.stdin.pipe(process.stdout); process.on("exit", () => console.error("done"))');
  const outputs = [text(child.stdout), text(child.stderr)];
  const closed = once(child, 'close');
  // `ö` takes two bytes, so this is 400,000 bytes, more than a pipe usually holds at once: order
  // and completeness over many chunks are tested too.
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

test('a bound one ends with this process, also when that is killed as it starts it; another one goes on', async () => {
  const outfile = join(mkdtempSync(join(tmpdir(), 'ferlane-bound-')), 'starting.mjs');
  // The process number makes the argument unique to this run: with 4321 it is `sleep 61.4321`. The
  // script dies before it could print that program's own number.
  const late = `61.${process.pid}`;
  const contents = `
    import { startProgram } from './start-program.ts';
    for (const isBound of [true, false]) {
      const { pid } = await startProgram('sleep', ['60'], { env: process.env, isBound });
      console.log(pid);
    }
    startProgram('sleep', ['${late}'], { env: process.env, isBound: true });
    process.kill(process.pid, 'SIGKILL');`;
  const stdin = { contents, resolveDir: import.meta.dirname };
  await build({ stdin, outfile, bundle: true, platform: 'node', format: 'esm' });
  const program = spawn(process.execPath, [outfile]);
  // The output ends when the script has killed itself. The sleeping programs have other pipes and
  // do not hold it open.
  const [bound, other] = (await text(program.stdout)).trim().split('\n').map(Number);
  const running = () => spawnSync('ps', ['-eo', 'pid=,stat=,args='], { encoding: 'utf8' }).stdout;
  // A killed program that its parent has not collected yet stays listed with state Z, which counts
  // as ended.
  const isRunning = (pid = 0) => new RegExp(`^ *${pid} +[^Z]`, 'm').test(running());
  const boundOnes = () => [isRunning(bound), running().includes(`sleep ${late}`)];
  await vi.waitFor(() => expect(boundOnes()).toEqual([false, false]), { timeout: 20_000 });
  expect(isRunning(other)).toBe(true);
  process.kill(other ?? 0, 'SIGKILL');
  rmSync(dirname(outfile), { recursive: true });
});
