import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { Client } from 'basic-ftp';
import { expect, test } from 'vitest';
import { askAtOnce, isMisheard } from './ask-at-once.ts';

/** Answers each line, or only the first of those that come together. */
async function startServer(hearsAll: boolean) {
  const server = createServer((socket) => {
    socket.write('220 Welcome\r\n');
    socket.on('error', () => {});
    socket.on('data', (text) => {
      const lines = String(text).split('\r\n').slice(0, -1);
      for (const line of hearsAll ? lines : lines.slice(0, 1)) {
        socket.write(line === 'SIZE sea.jpg' ? '213 7\r\n' : '550 No such file\r\n');
      }
    });
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const ask = async () => {
    const client = new Client();
    await client.connect('127.0.0.1', port);
    const replies = askAtOnce(client, `127.0.0.1:${port}`, ['SIZE sea.jpg', 'SIZE hill.jpg']);
    return replies.then((found) => found.map(({ code }) => code)).finally(() => client.close());
  };
  return { ask, stop: () => server.close() };
}

test.each([true, false])(
  'a server answers several questions, whether it hears them together or not',
  async (hearsAll) => {
    const { ask, stop } = await startServer(hearsAll);
    if (!hearsAll) expect(isMisheard(await ask().catch((error) => error))).toBe(true);
    expect(await ask()).toEqual([213, 550]);
    stop();
  },
);
