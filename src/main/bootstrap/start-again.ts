import { spawn } from 'node:child_process';

let isPlanned = false;

/** The program starts once more as soon as this process has ended. */
export function startAgain(): void {
  if (isPlanned) return;
  isPlanned = true;
  const options = { detached: true, stdio: 'ignore' } as const;
  process.once('exit', () => spawn(process.execPath, process.argv.slice(1), options).unref());
}
