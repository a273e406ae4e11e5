import { type ChildProcess, type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { Readable, Writable } from 'node:stream';

/** Inputs and outputs are always pipes. */
interface Options {
  env: NodeJS.ProcessEnv;
  detached?: boolean;
  windowsHide?: boolean;
  /** It is killed when this process ends, however that happens. Others finish what they write. */
  isBound?: boolean;
}

/** To the starter: a program to be started, or what its standard input gets; null is its end. */
type Order = { id: number } & (
  | { program: string; args: string[]; options: Options }
  | { input: string | Uint8Array | null }
);

/** What the starter tells of a program; null is the end of an output. */
type News =
  | { pid: number }
  | { failure: { message: string; code?: string | undefined } }
  | { output: 'stdout' | 'stderr'; data: Uint8Array }
  | { code: number | null; signal: NodeJS.Signals | null }
  | 'closed';

interface Starter {
  send(order: Order): void;
  /** By the numbers of their programs. */
  listeners: Map<number, (news: News) => void>;
  /** Whoever waits for these programs keeps this one alive. */
  keepAlive(id: number, isNeeded: boolean): void;
}

let current: Starter | null = null;
let lastId = 0;

/**
 * Starts a program as `spawn` does, but from a small process that is there for nothing else. The system copies the map
 * of a process's memory for each program that it starts: this one would stand still for tens of milliseconds every
 * time, threads included. Fails when the program cannot be started.
 */
export function startProgram(
  program: string,
  args: string[],
  options: Options,
): Promise<ChildProcessWithoutNullStreams> {
  const starter = runningStarter();
  const id = ++lastId;
  return new Promise((resolve, reject) => {
    starter.listeners.set(id, (news) => {
      if (typeof news === 'object' && 'pid' in news) return resolve(followProgram(starter, id, news.pid));
      starter.listeners.delete(id);
      starter.keepAlive(id, false);
      const failure = typeof news === 'object' && 'failure' in news ? news.failure : {};
      reject(Object.assign(new Error(`${program} could not be started.`), failure));
    });
    starter.keepAlive(id, true);
    starter.send({ id, program, args, options });
  });
}

/** Call it while this process is still small: then the first program costs no more than any other. */
export function getReadyToStart(): void {
  runningStarter();
}

function runningStarter(): Starter {
  if (current) return current;
  const child = spawn(process.execPath, ['-e', `(${serveStarts})()`], {
    // In a group of its own: a Ctrl+C in the terminal must not end programs that are writing.
    detached: true,
    serialization: 'advanced',
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
    windowsHide: true,
  });
  const starter = followStarter(child);
  const end = () => {
    if (current === starter) current = null;
    for (const listener of [...starter.listeners.values()]) listener('closed');
  };
  child.on('error', end);
  child.on('exit', end);
  current = starter;
  return starter;
}

function followStarter(child: ChildProcess): Starter {
  const needed = new Set<number>();
  const listeners: Starter['listeners'] = new Map();
  child.on('message', ({ id, news }: { id: number; news: News }) => listeners.get(id)?.(news));
  child.unref();
  child.channel?.unref();
  return {
    listeners,
    // Its end is told by itself.
    send: (order) => void child.send(order, () => {}),
    keepAlive(id, isNeeded) {
      if (isNeeded) needed.add(id);
      else needed.delete(id);
      if (needed.size > 0) child.channel?.ref();
      else child.channel?.unref();
    },
  };
}

/** Looks like the child process that it stands for. */
function followProgram(starter: Starter, id: number, pid: number): ChildProcessWithoutNullStreams {
  const outputs = { stdout: new Readable({ read() {} }), stderr: new Readable({ read() {} }) };
  const stdin = new Writable({
    decodeStrings: false,
    write(input: string | Uint8Array, _encoding, done) {
      starter.send({ id, input });
      done();
    },
    final(done) {
      starter.send({ id, input: null });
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
    ref: () => starter.keepAlive(id, true),
    unref: () => starter.keepAlive(id, false),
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
  const close = () => {
    starter.listeners.delete(id);
    starter.keepAlive(id, false);
    // The starter itself has ended.
    if (!hasEnded()) end(null, 'SIGKILL');
    for (const output of Object.values(outputs)) output.push(null);
    stdin.destroy();
    // Those who read the outputs have all of them first.
    setImmediate(() => child.emit('close', child.exitCode, child.signalCode));
  };
  starter.listeners.set(id, (news) => {
    if (news === 'closed') close();
    else if ('output' in news) outputs[news.output].push(news.data);
    else if ('code' in news) end(news.code, news.signal);
  });
  return child as unknown as ChildProcessWithoutNullStreams;
}

/** Runs in the starter, which knows nothing but this function's text. */
function serveStarts(): void {
  const { spawn: start } = process.getBuiltinModule('node:child_process');
  const inputs = new Map<number, Writable>();
  const bound = new Set<ChildProcess>();
  process.on('message', (order: Order) => {
    const { id } = order;
    if ('input' in order) {
      if (order.input === null) inputs.get(id)?.end();
      else inputs.get(id)?.write(order.input);
      return;
    }
    // Whoever is told may have ended: an error here would end this process before it has ended what is bound to it.
    const tell = (news: News) => process.send?.({ id, news }, undefined, undefined, () => {});
    const fail = ({ message, code }: NodeJS.ErrnoException) => tell({ failure: { message, code } });
    try {
      const child = start(order.program, order.args, order.options).on('error', fail);
      if (order.options.isBound) bound.add(child);
      child.on('spawn', () => tell({ pid: child.pid ?? 0 }));
      child.on('exit', (code, signal) => {
        bound.delete(child);
        tell({ code, signal });
      });
      child.on('close', () => {
        inputs.delete(id);
        tell('closed');
      });
      for (const output of ['stdout', 'stderr'] as const) {
        child[output].on('data', (data: Uint8Array) => tell({ output, data }));
      }
      // A program that ends before it has read its input must not bring this one down.
      inputs.set(
        id,
        child.stdin.on('error', () => {}),
      );
    } catch (error) {
      fail(error as Error);
    }
  });
  // Its programs' inputs end with it.
  process.on('disconnect', () => {
    for (const child of bound) child.kill('SIGKILL');
    process.exit();
  });
}
