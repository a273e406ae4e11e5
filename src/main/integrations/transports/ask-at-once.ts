import { type Client, FTPError, type FTPResponse } from 'basic-ftp';
import { ServerError } from './server-connection.ts';

type Reply = FTPResponse | FTPError;

/** The server ends the connection, whatever it was asked. */
export const GOODBYE = 421;

/** When one answer is there, the next follows, unless the server has lost what came together with the first command. */
const NEXT_ANSWER_MS = 3000;

/** Servers that must be asked one thing after the other. */
const slowOnes = new Set<string>();

export const isMisheard = (error: unknown): boolean => error instanceof ServerError && error.code === 'MISHEARD';

/**
 * Sends several commands in one go: on a far server, each answer that is waited for costs as much time as a megabyte.
 * Answers refusals too. When the server turns out not to listen so well, the connection is over; the next one will do.
 */
export async function askAtOnce(client: Client, server: string, commands: readonly string[]): Promise<Reply[]> {
  if (slowOnes.has(server)) return askInTurn(client, commands);
  const { ftp } = client;
  const replies: Reply[] = [];
  let overdue: NodeJS.Timeout | undefined;
  const giveUp = () => {
    slowOnes.add(server);
    ftp.closeWithError(new ServerError('lost', 'The server has answered only one of several commands.', 'MISHEARD'));
  };
  const answered: Promise<Reply[]> = ftp.handle(undefined, (reply, task) => {
    const isReply = !(reply instanceof Error) || (reply instanceof FTPError && reply.code !== GOODBYE);
    if (!isReply) return task.reject(reply);
    if (reply.code < 200) return;
    replies.push(reply);
    clearTimeout(overdue);
    if (replies.length === commands.length) task.resolve(replies);
    else overdue = setTimeout(giveUp, NEXT_ANSWER_MS);
  });
  ftp.socket.cork();
  for (const command of commands) ftp.send(command);
  ftp.socket.uncork();
  return answered.finally(() => clearTimeout(overdue));
}

async function askInTurn(client: Client, commands: readonly string[]): Promise<Reply[]> {
  const replies: Reply[] = [];
  for (const command of commands) {
    const reply = await client.send(command).catch((error) => {
      if (error instanceof FTPError && error.code !== GOODBYE) return error;
      throw error;
    });
    replies.push(reply);
  }
  return replies;
}
