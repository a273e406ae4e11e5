import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { chmodSync, existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { RELAY_ADDRESS } from '../../../../tools/agency-servers/delaying-relay.ts';
import { canServe, startTestServers } from './servers.fixture.ts';
import { makeJob, quickly, servers, slowly } from './transfers.fixture.ts';

/** Between client and server: takes all of a file from the one, and gives the other only its first bytes. */
async function startCuttingRelay([port, [first, last]]: [number, [number, number]], bytes: number) {
  let most = bytes;
  const servers = [port, ...Array.from({ length: last - first + 1 }, (_, n) => first + n)].map((own) =>
    createServer({ allowHalfOpen: true }, (client) => {
      const server = connect({ port: own, host: '127.0.0.1', allowHalfOpen: true });
      let passed = 0;
      client.on('data', (data) => {
        server.write(data.subarray(0, Math.max(0, most - passed)));
        passed += data.length;
      });
      client.on('end', () => {
        client.end();
        server.end();
      });
      server.pipe(client);
      for (const socket of [client, server]) socket.on('error', () => {});
    }).listen(own, RELAY_ADDRESS),
  );
  await Promise.all(servers.map((server) => once(server, 'listening')));
  return {
    cutAfter: (next: number) => {
      most = next;
    },
    stop: () => {
      for (const server of servers) server.close();
    },
  };
}

describe.skipIf(!canServe)('what is particular to an agency', () => {
  test.each([
    { agency: 'Pond5', name: 'FTPS' },
    { agency: 'Dreamstime', name: 'FTP' },
    { agency: '123RF', name: 'SFTP of ProFTPD', mediaKind: 'video' },
  ] as const)('$agency gets the file under its own name at once', async ({ agency, name, ...fields }) => {
    const server = servers.byName[name];
    const upload = makeJob(server, { size: 12_000_000, agency, ...fields });
    slowly();
    const cut = upload.send({
      onProgress: (bytes) => {
        if (bytes < 1_000_000) return;
        expect(existsSync(upload.remote)).toBe(true);
        upload.close();
      },
    });
    await expect(cut).rejects.toThrow('closed');
    quickly();
    // Half a file of the same name is this upload's own.
    expect(await upload.send()).toMatchObject({ bytesSent: 12_000_000 });
    expect(readFileSync(upload.remote).equals(upload.content)).toBe(true);
    expect(await upload.send()).toMatchObject({ recovered: true });
    if (name === 'SFTP of ProFTPD') return;
    // The program was killed before it could note more than the first byte.
    const own = { stage: 'sending', size: 12_000_000, isSame: true } as const;
    expect(await upload.send({ known: { own } })).toMatchObject({ recovered: true });
  });

  test('a file whose data connection was cut on the way has not arrived, although the server says so', async () => {
    const distant = await startTestServers({ publicAddress: RELAY_ADDRESS });
    const { ftpPort, dataPorts, folder } = distant.files;
    const relay = await startCuttingRelay([ftpPort, dataPorts], 500_000);
    const upload = makeJob(distant.byName.FTP, { size: 800_000, agency: 'Dreamstime' });
    const credentials = { ...distant.byName.FTP.login, host: RELAY_ADDRESS };
    await expect(upload.send({ credentials })).rejects.toThrow('accepted only 500000 of 800000 bytes');
    expect(readdirSync(folder)).toEqual([]);
    relay.cutAfter(Number.POSITIVE_INFINITY);
    await upload.send({ credentials });
    expect(readFileSync(upload.remote).equals(upload.content)).toBe(true);
    relay.stop();
    await distant.stop();
  });

  test('Shutterstock cannot append: a partial file starts over, a complete one gets its name', async () => {
    const server = servers.byName.FTPS;
    const upload = makeJob(server, { size: 12_000_000, agency: 'Shutterstock' });
    slowly();
    await expect(upload.send({ onProgress: (bytes) => bytes > 1_000_000 && upload.close() })).rejects.toThrow();
    quickly();
    const offsets: number[] = [];
    const onResume = (bytes: number) => void offsets.push(bytes);
    await expect(
      upload.send({ onResume, onStage: (stage) => stage === 'naming' && Promise.reject(new Error('busy')) }),
    ).rejects.toThrow();
    await upload.send({ onResume });
    expect(offsets).toEqual([0, 12_000_000]);
    expect(readFileSync(upload.remote).equals(upload.content)).toBe(true);
  });

  test('a server that writes over nothing gets the file all the same', async () => {
    const strict = await startTestServers({ settings: 'AllowOverwrite off' });
    const upload = makeJob(strict.byName.FTP, { size: 1000 });
    const left = join(strict.files.folder, `.ferlane-${upload.job.id}.part`);
    writeFileSync(left, randomBytes(900));
    chmodSync(left, 0o666);
    await upload.send();
    expect(upload.events).toContain('remote.partial-removed');
    expect(readFileSync(upload.remote).equals(upload.content)).toBe(true);
    await strict.stop();
  });

  test('an agency without a way, and an SFTP server that was never verified, are refused before any connection', async () => {
    const { login } = servers.byName['SFTP of ProFTPD'];
    const { username, password } = login;
    const upload = makeJob(servers.byName.FTP, { size: 1 });
    await expect(upload.send({ credentials: { username, password } })).rejects.toMatchObject({
      failureCode: 'unsupported',
      message: 'Automated transfer is not configured for My agency.',
    });
    await expect(upload.send({ credentials: { ...login, hostKey: null } })).rejects.toThrow(
      'The server identity of My agency was never verified.',
    );
    expect(upload.events).toEqual([]);
  });
});

describe.skipIf(!canServe)('a server that is not the one it should be never gets the password', () => {
  const asked = () => readFileSync(join(servers.files.folder, '../asked'), 'utf8');

  test.each([
    {
      name: 'a changed host key',
      server: 'SFTP of ProFTPD',
      change: { hostKey: 'ab'.repeat(32) },
      failure: 'host-key',
    },
    { name: 'a certificate for another name', server: 'FTPS', change: { host: '127.0.0.1' }, failure: 'certificate' },
  ] as const)('$name', async ({ server, change, failure }) => {
    const { login } = servers.byName[server];
    const send = (changed: object) =>
      makeJob(servers.byName[server], { size: 1 }).send({ credentials: { ...login, ...changed } });
    await send({});
    const before = asked();
    expect(before).toContain('USER tester');
    await expect(send(change)).rejects.toMatchObject({ failure });
    expect(asked().slice(before.length)).not.toContain('USER');
  });
});
