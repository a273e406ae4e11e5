import type { connect, createServer, Socket } from 'node:net';
import { Worker } from 'node:worker_threads';

/** Any computer answers to more than one address of its own. */
export const RELAY_ADDRESS = '127.0.0.2';

/**
 * Makes a server on this computer a distant one: the same ports at another address, with every byte on its way for half
 * of `roundTripMs`. In a thread of its own, so that it takes no time from what is measured.
 */
export async function startDelayingRelay(ports: number[], roundTripMs: number): Promise<{ stop(): Promise<unknown> }> {
  const script = `const { connect, createServer } = require('node:net');
    (${relay})(${JSON.stringify(ports)}, ${roundTripMs / 2}, ${JSON.stringify(RELAY_ADDRESS)}, connect, createServer)
      .then(() => require('node:worker_threads').parentPort.postMessage('ready'));`;
  const worker = new Worker(script, { eval: true });
  await new Promise((resolve, reject) => worker.once('message', resolve).once('error', reject));
  return { stop: () => worker.terminate() };
}

/** Runs as text in the other thread: it knows only its arguments. */
function relay(
  ports: number[],
  delayMs: number,
  address: string,
  connectTo: typeof connect,
  serve: typeof createServer,
): Promise<unknown> {
  const forward = (from: Socket, to: Socket) => {
    from.on('data', (data) => setTimeout(() => to.write(data), delayMs));
    from.on('end', () => setTimeout(() => to.end(), delayMs));
    from.on('error', () => to.destroy());
  };
  const listening = ports.map((port) => {
    const server = serve({ allowHalfOpen: true, noDelay: true }, (client) => {
      const target = connectTo({ port, host: '127.0.0.1', allowHalfOpen: true, noDelay: true });
      forward(client, target);
      forward(target, client);
    });
    return new Promise<void>((resolve) => server.listen(port, address, resolve));
  });
  return Promise.all(listening);
}
