import { spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Readable } from 'node:stream';

interface HelperProgram {
  /** What it wrote to its channel 3 when it was ready. */
  greeting: string;
  stop(): Promise<void>;
}

/**
 * Starts a service for other programs. It ends with this process, however that ends, but not already when
 * Ctrl+C reaches the terminal: the program that uses it still has to save.
 */
export async function startHelper(command: string[], env: NodeJS.ProcessEnv = process.env): Promise<HelperProgram> {
  // The shell's input closes when this process is gone.
  const script = '"$@" & exec 3>&-; cat > /dev/null; kill $!; wait';
  const child = spawn('sh', ['-c', script, 'sh', ...command], {
    stdio: ['pipe', 'ignore', 'ignore', 'pipe'],
    detached: true,
    env,
  });
  const ended = once(child, 'exit');
  const stop = async () => {
    child.stdin?.destroy();
    await ended;
  };
  // Left open: a program that has more to write than it needs to would fail.
  const channel = (child.stdio[3] as Readable).iterator({ destroyOnReturn: false });
  for await (const data of channel) return { greeting: String(data).trim(), stop };
  await stop();
  throw new Error(`${command[0]} did not start.`);
}
