/*
 * Carries messages between a page and the main process as JSON texts cut into slices. What goes
 * out passes through send; what comes in is joined, parsed and sorted by kind in take. A request
 * meets its answer through the id kept in waiting, and list items that come separately are
 * collected until that answer completes them.
 */
import type { PageLink } from '../../shared/bridge/page.ts';
import { createListCollector } from '../long-lists.ts';
import {
  type Answer,
  createJoiner,
  openAnswer,
  type PageMessage,
  packArguments,
  type ShellMessage,
  slices,
  unpackArguments,
  type WindowNotice,
} from '../wire.ts';

type Listener = (...args: never[]) => unknown;

interface PageWire {
  link: PageLink;
  tellWindow(event: WindowNotice): void;
  /** Takes one slice from the main process. */
  receive(text: string, isLast: boolean): void;
  /** Messages that are for the shell's own script. */
  onShellMessage(listener: (message: ShellMessage) => void): void;
}

/** The page's end of the wire; `tell` carries one text to the main process. */
export function createPageLink(tell: (text: string) => void): PageWire {
  const waiting = new Map<number, (answer: Answer) => void>();
  const subscriptions = new Map<string, Set<{ listener: Listener }>>();
  const lists = createListCollector();
  const join = createJoiner();
  let lastId = 0;
  // Shell messages that come before onShellMessage is called are dropped; a later listener
  // replaces the earlier one.
  let toShell: (message: ShellMessage) => void = () => {};

  const send = (message: PageMessage) => {
    // The first character tells whether the slice is the last: a message that fits into one slice
    // travels as 1 followed by its text.
    for (const { text, isLast } of slices(JSON.stringify(message))) tell((isLast ? '1' : '0') + text);
  };
  const take = (message: ShellMessage) => {
    if (message.kind === 'items') lists.add(message);
    else if (message.kind === 'answer') {
      const { id, answer } = message;
      // A failed answer has no value to complete, so the items collected for its id are let go.
      if (answer.ok) answer.value = lists.complete(id, answer.value);
      else lists.forget(id);
      waiting.get(id)?.(answer);
      waiting.delete(id);
    } else if (message.kind === 'notice') {
      const args = unpackArguments(message.args) as never[];
      // The copy lets a listener subscribe or unsubscribe during delivery without changing who
      // gets this notice.
      for (const { listener } of [...(subscriptions.get(message.name) ?? [])]) listener(...args);
    } else toShell(message);
  };

  return {
    link: {
      request: async (name, args) => {
        const id = ++lastId;
        // The resolver is stored before the request leaves, so even an immediate answer finds it.
        const answer = new Promise<Answer>((resolve) => waiting.set(id, resolve));
        send({ kind: 'request', id, name, args: packArguments(args) });
        return openAnswer(await answer);
      },
      notify: (name, args) => send({ kind: 'notice', name, args: packArguments(args) }),
      subscribe: (name, listener) => {
        // The wrapper makes each subscription distinct: a function subscribed twice is called
        // twice, and each returned function ends only its own subscription.
        const entry = { listener };
        const entries = subscriptions.get(name) ?? new Set();
        subscriptions.set(name, entries.add(entry));
        return () => {
          entries.delete(entry);
        };
      },
    },
    tellWindow: (event) => send({ kind: 'window', event }),
    receive: (text, isLast) => {
      const whole = join(text, isLast);
      if (whole !== null) take(JSON.parse(whole));
    },
    onShellMessage: (listener) => {
      toShell = listener;
    },
  };
}
