/*
 * Checks that the wording of a refused sign-in, and not its code alone, decides which failure the
 * FTP connection reports.
 */
import { type Client, FTPError } from 'basic-ftp';
import { expect, test } from 'vitest';
import { createFtpConnection } from './ftp-connection.ts';
import { createSourceReader, createSpeedLimit } from './speed-limit.ts';

const login = {
  protocol: 'FTP',
  host: 'files.test',
  port: 21,
  username: 'ann',
  password: 'x',
  timeoutMs: 1000,
} as const;

test.each([
  ['530 Sorry, the maximum number of clients (1) for this user are already connected.', 'full'],
  ['421 There are too many connected users, please try later.', 'full'],
  ['421 50 users (the maximum) are already logged in, sorry', 'full'],
  ['530 Login incorrect.', 'login-refused'],
  ['530 Too many failed logins, this user is blocked.', 'login-refused'],
  ['421 Timeout.', 'lost'],
])('"%s" means: %s', async (message, failure) => {
  // Creating the connection binds `ftp.closeWithError` at once, so the fake must have it; the
  // other methods that get wrapped are only looked up. The plain login keeps UTF-8 from being
  // announced.
  const client = {
    ftp: { closeWithError: () => {} },
    connect: async () => {},
    login: async () => Promise.reject(new FTPError({ code: Number(message.slice(0, 3)), message })),
  } as unknown as Client;
  const connection = createFtpConnection(login, client, createSourceReader(createSpeedLimit()));
  await expect(connection.signIn()).rejects.toMatchObject({ failure });
});
