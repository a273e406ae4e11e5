import { type ChildProcessByStdio, spawn } from 'node:child_process';
import type { Readable } from 'node:stream';

/** Its input ends with the process that has started it. */
const END_PROGRAM = 'read -r _; kill -9 "$0"';

/** Starts a program that may work for minutes, and must not go on when this process is killed. */
export function spawnBound(program: string, args: string[]): ChildProcessByStdio<null, Readable, Readable> {
  const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'pipe'], windowsHide: true });
  if (child.pid === undefined || process.platform === 'win32') return child;
  const guard = spawn('sh', ['-c', END_PROGRAM, String(child.pid)], { stdio: ['pipe', 'ignore', 'ignore'] });
  guard.on('error', () => {});
  child.on('exit', () => guard.kill('SIGKILL'));
  return child;
}
