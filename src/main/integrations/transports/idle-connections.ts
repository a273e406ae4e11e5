import type { ServerConnection, ServerLogin } from './server-connection.ts';

const KEEP_MS = 5000;

interface Entry {
  key: string;
  connection: ServerConnection;
}

/**
 * Connections that go from one file to the next of the same login: signing in costs more than sending a photo. A free
 * one is kept for a few seconds.
 */
export function createIdleConnections() {
  const idle: (Entry & { end: NodeJS.Timeout })[] = [];
  /** Those that only give a file its name, each for one who waits for it. */
  const ending: (Entry & { handOver?(connection?: ServerConnection): void })[] = [];
  const keyOf = (login: ServerLogin) => JSON.stringify(login);

  const takeIdle = (wanted: string): ServerConnection | undefined => {
    for (;;) {
      const index = idle.findLastIndex(({ key }) => key === wanted);
      const [found] = index < 0 ? [] : idle.splice(index, 1);
      if (!found) return undefined;
      clearTimeout(found.end);
      if (found.connection.isOpen) return found.connection;
    }
  };
  const noLongerEnding = (connection: ServerConnection) => {
    const index = ending.findIndex((entry) => entry.connection === connection);
    return index < 0 ? undefined : ending.splice(index, 1)[0];
  };

  return {
    /** A free one, or the next that will be free in a moment; undefined when there is none. */
    async take(login: ServerLogin): Promise<ServerConnection | undefined> {
      const key = keyOf(login);
      const free = takeIdle(key);
      const next = free ? undefined : ending.find((entry) => entry.key === key && !entry.handOver);
      if (!next) return free;
      return new Promise((resolve) => {
        next.handOver = resolve;
      });
    },
    /** The server has all of a file: this connection will soon be free, or lost. */
    expect(login: ServerLogin, connection: ServerConnection): void {
      const isKnown = ending.some((entry) => entry.connection === connection);
      if (!isKnown) ending.push({ key: keyOf(login), connection });
    },
    keep(login: ServerLogin, connection: ServerConnection): void {
      const next = noLongerEnding(connection);
      if (next?.handOver) {
        next.handOver(connection);
        return;
      }
      const entry = { key: keyOf(login), connection, end: setTimeout(() => close(), KEEP_MS).unref() };
      const close = () => {
        idle.splice(idle.indexOf(entry), 1);
        connection.close();
      };
      idle.push(entry);
    },
    close(connection: ServerConnection): void {
      connection.close();
      noLongerEnding(connection)?.handOver?.();
    },
  };
}
