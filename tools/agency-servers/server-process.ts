import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { connect, createServer } from 'node:net';
import { userInfo } from 'node:os';
import { setTimeout as delay } from 'node:timers/promises';

export interface ServerProcess {
  /** Halts it with all its connections, as a frozen computer would. */
  freeze(): void;
  thaw(): void;
  stop(): Promise<void>;
}

/** The account that a server's files belong to, and what starts a program as it. */
export function serverAccount() {
  // Nothing is served by root.
  const name = process.getuid?.() === 0 ? 'nobody' : userInfo().username;
  const ask = (question: string) => execFileSync('id', [question, name], { encoding: 'utf8' }).trim();
  const [uid, gid] = [Number(ask('-u')), Number(ask('-g'))];
  const command = name === 'nobody' ? ['setpriv', `--reuid=${uid}`, `--regid=${gid}`, '--clear-groups'] : [];
  return { name, group: ask('-gn'), uid, gid, command };
}

/** Starts a server that ends with this process, however that ends, and waits until its port answers. */
export async function startServerProcess(
  command: string[],
  port: number,
  env: NodeJS.ProcessEnv,
): Promise<ServerProcess> {
  // The shell's input closes when this process is gone.
  const script = '"$@" & cat > /dev/null; kill $!; wait';
  const child = spawn('sh', ['-c', script, 'sh', ...command], {
    stdio: ['pipe', 'ignore', 'pipe'],
    detached: true,
    env,
  });
  let said = '';
  child.stderr.on('data', (text) => {
    said = `${said}${text}`.slice(-2000);
  });
  const ended = once(child, 'exit');
  const signal = (name: NodeJS.Signals) => {
    for (const pid of child.pid ? withDescendants(child.pid) : []) {
      try {
        process.kill(pid, name);
      } catch {
        // It has ended meanwhile.
      }
    }
  };
  const stop = async () => {
    signal('SIGCONT');
    child.stdin.destroy();
    await ended;
  };
  for (let attempt = 0; attempt < 200; attempt++) {
    if (await answers(port)) return { freeze: () => signal('SIGSTOP'), thaw: () => signal('SIGCONT'), stop };
    await delay(50);
  }
  await stop();
  throw new Error(`${command.join(' ')} did not start: ${said}`);
}

/** A server has one process for each connection, and more. */
function withDescendants(pid: number): number[] {
  const table = execFileSync('ps', ['-A', '-o', 'pid=,ppid='], { encoding: 'utf8' });
  const processes = table
    .trim()
    .split('\n')
    .map((line) => line.trim().split(/\s+/).map(Number));
  const found = [pid];
  for (const parent of found) for (const [id = 0, owner] of processes) if (owner === parent) found.push(id);
  return found;
}

const answers = (port: number): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = connect({ port, host: '127.0.0.1' });
    socket.once('connect', () => {
      socket.destroy();
      resolve(true);
    });
    socket.once('error', () => resolve(false));
  });

/** The first of `count` neighbouring ports that are free at the moment. */
export async function freePorts(count: number): Promise<number> {
  for (;;) {
    const first = 20_000 + Math.floor(Math.random() * 10_000);
    const ports = Array.from({ length: count }, (_, index) => first + index);
    const areFree = await Promise.all(ports.map(isFree));
    if (areFree.every(Boolean)) return first;
  }
}

export const isFree = (port: number): Promise<boolean> =>
  new Promise((resolve) => {
    const server = createServer();
    server.once('error', () => resolve(false));
    server.listen(port, '127.0.0.1', () => server.close(() => resolve(true)));
  });
