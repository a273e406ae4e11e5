import type { Connect } from '../../integrations/transports/connect.ts';
import type { ServerLogin } from '../../integrations/transports/server-connection.ts';

const TEST_TIMEOUT_MS = 15_000;

interface TestedServer extends Omit<ServerLogin, 'timeoutMs' | 'tlsVersion'> {
  tlsVersion?: ServerLogin['tlsVersion'] | undefined;
  /** Must exist; empty for the one in which the login lands. */
  folder?: string;
}

/** Signs in and out again. Rejects with what the server, or the way to it, has done wrong. */
export async function signInOnce(
  connect: Connect,
  { folder, tlsVersion, ...login }: TestedServer,
): Promise<{ hostKey: string | null }> {
  const connection = connect({ ...login, timeoutMs: TEST_TIMEOUT_MS, ...(tlsVersion && { tlsVersion }) });
  try {
    await connection.signIn();
    if (folder) await connection.requireFolder(folder);
    return { hostKey: connection.hostKey };
  } finally {
    connection.close();
  }
}
