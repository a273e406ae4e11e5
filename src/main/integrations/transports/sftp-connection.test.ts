/*
 * Checks that an upload gets through to a server that cannot take overlapping writes. A small SSH
 * server in the same process keeps what it receives in memory and counts the blocks it refuses.
 * The test sends random bytes through the real connection, then compares what has arrived and
 * looks for the logged fallback.
 */
import { createHash, generateKeyPairSync, randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import ssh2, { type SFTPWrapper } from 'ssh2';
import { expect, test } from 'vitest';
import { createConnect } from './connect.ts';

const { OK, FAILURE, NO_SUCH_FILE } = ssh2.utils.sftp.STATUS_CODE;

/** A server that confirms one block after the other, and refuses what comes before that. */
async function startPatientServer() {
  let content = Buffer.alloc(0);
  let isBusy = false;
  let refusals = 0;
  const serve = (sftp: SFTPWrapper) => {
    sftp.on('OPEN', (id) => {
      // The second attempt opens the file anew, so nothing of the first one counts.
      content = Buffer.alloc(0);
      sftp.handle(id, Buffer.from('file'));
    });
    sftp.on('WRITE', (id, _handle, offset, data) => {
      if (isBusy) {
        refusals++;
        return sftp.status(id, FAILURE, 'One at a time.');
      }
      isBusy = true;
      // Confirming in a later turn of the event loop leaves time for further blocks to arrive and
      // be refused.
      setImmediate(() => {
        isBusy = false;
        // Whatever lay behind the offset is cut off, and a block that comes too early would land
        // in the wrong place: only blocks in the right order give the whole photo.
        content = Buffer.concat([content.subarray(0, offset), data]);
        sftp.status(id, OK);
      });
    });
    for (const name of ['CLOSE', 'REMOVE'] as const) sftp.on(name, (id: number) => sftp.status(id, OK));
    sftp.on('STAT', (id) => sftp.status(id, NO_SUCH_FILE));
  };
  const { privateKey } = generateKeyPairSync('ec', {
    namedCurve: 'prime256v1',
    publicKeyEncoding: { type: 'spki', format: 'pem' },
    privateKeyEncoding: { type: 'sec1', format: 'pem' },
  });
  const server = new ssh2.Server({ hostKeys: [privateKey] }, (client) => {
    client.on('error', () => {});
    client.on('authentication', (request) => request.accept());
    client.on('session', (accept) => accept().on('sftp', (open) => serve(open())));
  });
  // Port 0 lets the system choose a free one.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  return { port, received: () => content, refusals: () => refusals, stop: () => server.close() };
}

test('a server that takes one block at a time gets them so', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'ferlane-sftp-'));
  const path = join(folder, 'photo.jpg');
  // At 31,952 bytes a block this makes 16 blocks, enough to overlap, yet far below the 4 MiB after
  // which a refusal is final.
  const photo = randomBytes(500_000);
  writeFileSync(path, photo);
  const server = await startPatientServer();
  const login = { protocol: 'SFTP', host: '127.0.0.1', port: server.port, username: 'a', password: 'b' } as const;
  const connection = createConnect()({ ...login, timeoutMs: 5000 });
  await connection.signIn();
  const events: string[] = [];
  const onLog = (event: string) => void events.push(event);
  const calls = { onOpened: () => {}, onProgress: () => {}, onLog };
  const fingerprint = createHash('sha256').update(photo).digest('hex');
  const upload = { path, size: photo.length, fingerprint, name: 'photo.jpg', offset: 0, ...calls };
  expect(await connection.send(upload)).toBe(photo.length);
  expect(events).toContain('transfer.pipelined-fallback');
  // Without a refusal, the server would not have been put to the test.
  expect(server.refusals()).toBeGreaterThan(0);
  expect(server.received().equals(photo)).toBe(true);
  connection.close();
  server.stop();
  rmSync(folder, { recursive: true, force: true });
});
