import type { ServerConnection, ServerLogin } from './server-connection.ts';

const KEEP_MS = 5000;

/** Connections kept a few seconds for the next file of the same login: signing in costs more than sending a photo. */
export function createIdleConnections() {
  const idle: { key: string; connection: ServerConnection; end: NodeJS.Timeout }[] = [];
  const keyOf = (login: ServerLogin) => JSON.stringify(login);

  return {
    take(login: ServerLogin): ServerConnection | undefined {
      for (;;) {
        const index = idle.findLastIndex(({ key }) => key === keyOf(login));
        const [found] = index < 0 ? [] : idle.splice(index, 1);
        if (!found) return undefined;
        clearTimeout(found.end);
        if (found.connection.isOpen) return found.connection;
      }
    },
    keep(login: ServerLogin, connection: ServerConnection): void {
      const entry = { key: keyOf(login), connection, end: setTimeout(() => close(), KEEP_MS).unref() };
      const close = () => {
        idle.splice(idle.indexOf(entry), 1);
        connection.close();
      };
      idle.push(entry);
    },
  };
}
