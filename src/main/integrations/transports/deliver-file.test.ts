import { expect, test } from 'vitest';
import { routeOf } from './agency-routes.ts';
import { deliverFile } from './deliver-file.ts';
import type { ServerConnection } from './server-connection.ts';
import type { TransferOptions } from './types.ts';

const SIZE = 500;

/** Delivers a file to a server that shows these sizes under its final name from the moment that it has all of it. */
async function deliver(agency: string, ...sizes: (number | null)[]) {
  const protocol = agency === '123RF' ? 'SFTP' : 'FTP';
  const files = new Map<string, number>();
  const done: string[] = [];
  let isNamed = false;
  const connection: ServerConnection = {
    signIn: async () => {},
    hostKey: null,
    enter: async () => {},
    requireFolder: async () => {},
    pathOf: (name) => name,
    sizesOf: async (...names) => names.map((name) => (isNamed ? (sizes.shift() ?? null) : (files.get(name) ?? null))),
    remove: async (name) => void done.push(`removed ${name}`),
    rename: async () => {
      isNamed = true;
      return sizes.shift() ?? null;
    },
    resumeFrom: (bytes) => bytes,
    send: async ({ name }) => {
      files.set(name, SIZE);
      isNamed = name === 'boat.jpg';
      return SIZE;
    },
    isOpen: true,
    close: () => {},
  };
  const options: TransferOptions = {
    job: {
      id: 1,
      agency,
      filename: 'boat.jpg',
      sourcePath: '/photos/boat.jpg',
      fileSizeBytes: SIZE,
      fingerprint: 'f',
      mediaKind: 'video',
    },
    credentials: { username: 'ann', password: 'x', protocol, host: 'files.test', hostKey: 'k' },
    remoteName: 'boat.jpg',
    onProgress: () => {},
    onResume: () => {},
    onClient: () => {},
    onStage: () => {},
  };
  const outcome = await deliverFile(connection, routeOf(options), options, {
    log: () => {},
    onSending: () => {},
    onSent: () => {},
    finish: (step) => step(),
  }).then(({ bytesSent }) => bytesSent, String);
  return { outcome, done };
}

test.each([
  ['it stays there', 'My agency', [SIZE], SIZE],
  ['the agency takes it away as soon as it has its name', 'My agency', [null], SIZE],
  ['less lies there', 'My agency', [400], 'Error: Final remote file size did not match the source file.'],
  ['the agency takes it away at once', 'Pond5', [null], SIZE],
  ['the agency takes it away at once', '123RF', [null], SIZE],
  ['the server is still writing', 'Pond5', [400, SIZE], SIZE],
])('a file has arrived or not: %s (%s)', async (_case, agency, sizes, outcome) => {
  expect(await deliver(agency, ...sizes)).toEqual({ outcome, done: [] });
});

test('what the agency was given only in part goes from its server', async () => {
  expect(await deliver('Pond5', 400, 400)).toEqual({
    outcome: 'Error: Pond5 accepted only 400 of 500 bytes on the FTP data channel.',
    done: ['removed boat.jpg'],
  });
});
