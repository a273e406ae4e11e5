/*
 * Routes a page's messages by kind: a notice runs the listeners registered under its name, while a
 * request runs that name's one handler and sends the outcome back as texts. Both look into maps
 * held by one createMessages call, so a handler has to be registered before the first request for
 * it arrives.
 */
import type { DesktopMessages, MessageSender } from './types.ts';
import { answerTexts, type PageMessage, unpackArguments } from './wire.ts';

export interface Messages extends DesktopMessages {
  receive(sender: MessageSender, message: PageMessage, answer: (texts: Iterable<string>) => void): void;
}

/** Brings the pages' requests and notices to the program's handlers. */
export function createMessages(): Messages {
  const handlers = new Map<string, (sender: MessageSender, ...args: unknown[]) => unknown>();
  const listeners = new Map<string, ((sender: MessageSender, ...args: unknown[]) => void)[]>();

  const answer = (sender: MessageSender, name: string, args: unknown[]) => {
    const handler = handlers.get(name);
    if (!handler) throw new Error(`No handler for "${name}".`);
    return handler(sender, ...args);
  };
  return {
    handle: (name, handler) => {
      if (handlers.has(name)) throw new Error(`"${name}" already has a handler.`);
      handlers.set(name, handler);
    },
    on: (name, listener) => {
      // A new array replaces the old one, so a notice being delivered keeps to the listeners it
      // started with.
      listeners.set(name, [...(listeners.get(name) ?? []), listener]);
    },
    receive: async (sender, message, send) => {
      if (message.kind === 'notice') {
        for (const listener of listeners.get(message.name) ?? []) listener(sender, ...unpackArguments(message.args));
      } else if (message.kind === 'request') {
        const { id, name, args } = message;
        send(await answerTexts(id, () => answer(sender, name, unpackArguments(args))));
      }
    },
  };
}
