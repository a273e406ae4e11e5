import type { ChildProcessWithoutNullStreams, SpawnOptions } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { Readable, Writable } from 'node:stream';
import { MessageChannel, type MessagePort, Worker } from 'node:worker_threads';

/** Inputs and outputs are always pipes. */
type Options = Pick<SpawnOptions, 'detached' | 'env' | 'windowsHide'>;

interface Start {
  port: MessagePort;
  program: string;
  args: string[];
  options: Options;
}

/** What the thread tells of a program; null is the end of an output. */
type News =
  | { pid: number }
  | { failure: { message: string; code?: string | undefined } }
  | { output: 'stdout' | 'stderr'; data: Uint8Array | null }
  | { code: number | null; signal: NodeJS.Signals | null }
  | 'closed';

/** What its standard input gets; null is its end. */
type Input = string | Uint8Array | null;

let thread: Worker | null = null;

/**
 * Starts a program as `spawn` does, but from a thread of its own: the thread that starts one stands still until the
 * system has copied the map of this program's memory and the other has begun, tens of milliseconds each time. Fails
 * when the program cannot be started.
 */
export function startProgram(
  program: string,
  args: string[],
  options: Options = {},
): Promise<ChildProcessWithoutNullStreams> {
  const { port1: own, port2: port } = new MessageChannel();
  const started = new Promise<ChildProcessWithoutNullStreams>((resolve, reject) => {
    own.once('message', (news: News) => {
      if (typeof news === 'object' && 'pid' in news) return resolve(followProgram(own, news.pid));
      own.close();
      const failure = typeof news === 'object' && 'failure' in news ? news.failure : {};
      reject(Object.assign(new Error(`${program} could not be started.`), failure));
    });
    own.once('close', () => reject(new Error(`${program} could not be started.`)));
  });
  runningThread().postMessage({ port, program, args, options } satisfies Start, [port]);
  return started;
}

function runningThread(): Worker {
  if (thread) return thread;
  const worker = new Worker(`(${serveStarts})()`, { eval: true });
  worker.on('error', (error) => console.error('Programs could not be started:', error));
  worker.on('exit', () => {
    if (thread === worker) thread = null;
  });
  // Whoever waits for a program keeps this one alive.
  worker.unref();
  thread = worker;
  return worker;
}

/** Looks like the child process that it stands for. */
function followProgram(port: MessagePort, pid: number): ChildProcessWithoutNullStreams {
  const outputs = { stdout: new Readable({ read() {} }), stderr: new Readable({ read() {} }) };
  const stdin = new Writable({
    decodeStrings: false,
    write(chunk: Input, _encoding, done) {
      port.postMessage(chunk);
      done();
    },
    final(done) {
      port.postMessage(null satisfies Input);
      done();
    },
  });
  const child = Object.assign(new EventEmitter(), {
    ...outputs,
    stdin,
    pid,
    killed: false,
    exitCode: null as number | null,
    signalCode: null as NodeJS.Signals | null,
    ref: () => port.ref(),
    unref: () => port.unref(),
    kill(signal?: NodeJS.Signals | number): boolean {
      // The number may be another program's by now.
      if (hasEnded()) return false;
      try {
        child.killed = process.kill(pid, signal);
      } catch {
        return false;
      }
      return true;
    },
  });
  const hasEnded = () => child.exitCode !== null || child.signalCode !== null;
  const end = (code: number | null, signal: NodeJS.Signals | null) => {
    Object.assign(child, { exitCode: code, signalCode: signal });
    child.emit('exit', code, signal);
  };
  port.on('message', (news: News) => {
    if (news === 'closed') port.close();
    else if ('output' in news) outputs[news.output].push(news.data);
    else if ('code' in news) end(news.code, news.signal);
  });
  // Also when the thread has ended.
  port.on('close', () => {
    if (!hasEnded()) end(null, 'SIGKILL');
    for (const output of Object.values(outputs)) if (!output.readableEnded) output.push(null);
    stdin.destroy();
    // Those who read the outputs have all of them first.
    setImmediate(() => child.emit('close', child.exitCode, child.signalCode));
  });
  return child as unknown as ChildProcessWithoutNullStreams;
}

/** Runs on the thread, which knows nothing but this function's text. */
function serveStarts(): void {
  const { spawn } = process.getBuiltinModule('node:child_process');
  const { parentPort } = process.getBuiltinModule('node:worker_threads');
  parentPort?.on('message', ({ port, program, args, options }: Start) => {
    const tell = (news: News) => port.postMessage(news);
    const child = spawn(program, args, options);
    child.on('spawn', () => tell({ pid: child.pid ?? 0 }));
    child.on('error', ({ message, code }: NodeJS.ErrnoException) => tell({ failure: { message, code } }));
    for (const output of ['stdout', 'stderr'] as const) {
      child[output].on('data', (data: Uint8Array) => tell({ output, data: new Uint8Array(data) }));
    }
    child.on('exit', (code, signal) => tell({ code, signal }));
    child.on('close', () => tell('closed'));
    // A program that ends before it has read its input must not bring this one down.
    child.stdin.on('error', () => {});
    port.on('message', (input: Input) => {
      if (input === null) child.stdin.end();
      else child.stdin.write(input);
    });
  });
}
