import { once } from 'node:events';
import { errorCode, errorText } from '../../../shared/values.ts';
import { startProgram } from '../../platform/start-program.ts';

interface RunOptions {
  /** The program is killed after this time; without it there is no limit. */
  timeoutMs?: number;
  /** The program is killed when either output grows beyond this; 1 MiB when not given. */
  maxOutputBytes?: number;
  /** Aborting kills the program. */
  signal?: AbortSignal | undefined;
  env?: NodeJS.ProcessEnv;
  /** What the program reads from its standard input; nothing when not given. */
  input?: string;
}

interface ProgramOutput {
  stdout: Buffer;
  stderr: string;
}

/** Why a program failed. `code` is its exit status, or the system's code when it could not start ("ENOENT"). */
export class ProgramError extends Error {
  readonly code: number | string | null;
  readonly stdout: Buffer;
  readonly stderr: string;

  constructor(message: string, code: number | string | null, output: ProgramOutput) {
    super(message);
    this.name = 'ProgramError';
    this.code = code;
    this.stdout = output.stdout;
    this.stderr = output.stderr;
  }
}

/** The code of a program that was killed for it. */
export const TOO_MUCH_OUTPUT = 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER';

/**
 * Runs a program to its end, without a shell or a console window, and answers its output. Any
 * other end than exit status 0 rejects with a `ProgramError`, whose message is the program's own where it
 * gave one.
 */
export async function runProgram(program: string, args: string[], options: RunOptions = {}): Promise<ProgramOutput> {
  const { timeoutMs, maxOutputBytes = 1024 * 1024, signal, env = process.env, input } = options;
  const outputs = { stdout: [] as Buffer[], stderr: [] as Buffer[] };
  const fail = (message: string, code: number | string | null) =>
    new ProgramError(message, code, { stdout: Buffer.concat(outputs.stdout), stderr: textOf(outputs.stderr) });

  // Its time limit ends with this process: one that hangs would stay for good.
  const child = await startProgram(program, args, { env, windowsHide: true, isBound: true }).catch((error) => {
    throw fail(errorText(error), errorCode(error) || null);
  });
  let stopped: ProgramError | null = null;
  const stop = (reason: string, code: string | null = null) => {
    stopped ??= fail(`${program} ${reason}`, code);
    child.kill('SIGKILL');
  };
  const onAbort = () => stop('was aborted.', 'ABORT_ERR');
  const timer = timeoutMs && setTimeout(stop, timeoutMs, 'took too long.');
  signal?.addEventListener('abort', onAbort, { once: true });
  if (signal?.aborted) onAbort();
  for (const [name, chunks] of Object.entries(outputs)) {
    let bytes = 0;
    child[name as keyof typeof outputs].on('data', (chunk: Buffer) => {
      bytes += chunk.length;
      if (bytes > maxOutputBytes) stop(`exceeded the maxBuffer of its ${name}.`, TOO_MUCH_OUTPUT);
      else chunks.push(chunk);
    });
  }
  child.stdin.end(input);

  const [code, endSignal] = await once(child, 'close');
  clearTimeout(timer);
  signal?.removeEventListener('abort', onAbort);
  if (stopped) throw stopped;
  const stderr = textOf(outputs.stderr);
  if (code !== 0) throw fail(stderr.trim() || `${program} ended with ${endSignal ?? `code ${code}`}.`, code);
  return { stdout: Buffer.concat(outputs.stdout), stderr };
}

const textOf = (chunks: Buffer[]): string => Buffer.concat(chunks).toString('utf8');
