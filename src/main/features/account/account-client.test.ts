/*
 * Checks against a small HTTP server that a download survives the loss of a kept connection.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { createAccountClient } from './account-client.ts';

test('a download begins anew when the server has just let go of the connection kept from the one before', async () => {
  const known = new WeakSet();
  let hasHungUp = false;
  const server = createServer((request, response) => {
    // A socket seen before carries a second request, so the client has reused its connection.
    const isKept = known.has(request.socket);
    known.add(request.socket);
    if (!isKept || hasHungUp) response.end('words');
    else {
      // Hangs up once only, so the repeated request gets its answer.
      hasHungUp = true;
      request.socket.destroy();
    }
  });
  await new Promise<void>((resolve) => void server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const client = createAccountClient({ origin, fetchImpl: fetch });
  for (let count = 0; count < 4; count++) {
    expect(await (await client.download('dictionaries/manifest', 'token')).text()).toBe('words');
  }
  // Without this the test would also pass if no connection was ever reused.
  expect(hasHungUp).toBe(true);
});
