import { type ChildProcess, execFile } from 'node:child_process';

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

const running = new Set<ChildProcess>();
// Their time limits end with this process: without it a program that hangs would stay for good.
process.on('exit', () => {
  for (const child of running) child.kill('SIGKILL');
});

/**
 * Runs a program to its end, without a shell or a console window, and answers its output. Any
 * other end than exit status 0 rejects with a `ProgramError`, whose message is the program's own where it
 * gave one.
 */
export function runProgram(program: string, args: string[], options: RunOptions = {}): Promise<ProgramOutput> {
  return new Promise((resolve, reject) => {
    const settings = {
      encoding: 'buffer' as const,
      windowsHide: true,
      killSignal: 'SIGKILL' as const,
      timeout: options.timeoutMs ?? 0,
      maxBuffer: options.maxOutputBytes ?? 1024 * 1024,
      env: options.env ?? process.env,
      ...(options.signal && { signal: options.signal }),
    };
    const child = execFile(program, args, settings, (error, stdout, stderr) => {
      running.delete(child);
      const output = { stdout, stderr: stderr.toString('utf8') };
      if (!error) return resolve(output);
      const message = (typeof error.code === 'number' && output.stderr.trim()) || error.message;
      reject(new ProgramError(message, error.code ?? null, output));
    });
    running.add(child);
    // A program that ends before it has read its input must not bring this one down.
    child.stdin?.on('error', () => {}).end(options.input);
  });
}
