/*
 * Turns two byte streams into commands with promised answers and events with listeners. A command
 * gets a number, waits in a map and is written as JSON; incoming bytes are cut into messages, and
 * each goes either to the command with its number or to the listeners of its event. All sessions
 * share the counter and both maps, so one page's entries are told apart by session id. Once a
 * stream fails or closes, waiting and later commands are rejected.
 */
import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;

/** A typed conversation with the browser, or with one of its pages. */
export interface ProtocolSession {
  send<Name extends keyof Commands>(
    method: Name,
    ...params: Commands[Name]['paramsType']
  ): Promise<Commands[Name]['returnType']>;
  /** Sends without waiting; that the page is gone meanwhile is no error. */
  tell<Name extends keyof Commands>(method: Name, ...params: Commands[Name]['paramsType']): void;
  on<Name extends keyof Events>(event: Name, listener: (...params: Events[Name]) => void): () => void;
  /** The same for names that are only known at run time. */
  sendRaw(method: string, params?: Parameters): Promise<unknown>;
  onRaw(event: string, listener: Listener): () => void;
}

export interface Protocol extends ProtocolSession {
  session(id: string): ProtocolSession;
}

type Parameters = Record<string, unknown>;
type Listener = (params: Parameters) => void;

interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: Parameters;
  result?: unknown;
  error?: { message: string };
}

interface Waiting {
  sessionId: string | undefined;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/** Speaks the DevTools protocol over a pipe, on which a zero byte ends each message. */
export function createProtocol(input: Readable, output: Writable): Protocol {
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<string, Set<Listener>>();
  let lastId = 0;
  let open = true;

  const receive = (message: Message) => {
    if (message.id === undefined) {
      // What was asked of the page before may never be answered.
      if (message.method === 'Inspector.targetCrashed') refuse('The page has crashed.', message.sessionId);
      // The browser's own events have no session, so their key starts with the space: "
      // Target.detachedFromTarget".
      const event = `${message.sessionId ?? ''} ${message.method}`;
      // The copy fixes who hears this event, even if a listener adds or removes others meanwhile.
      for (const listener of [...(listeners.get(event) ?? [])]) listener(message.params ?? {});
      // The session that is gone stands in the event's parameters; the message's own sessionId
      // would be that of the receiver.
      if (message.method === 'Target.detachedFromTarget') forget(String(message.params?.sessionId));
      return;
    }
    // An answer that comes after its command was refused finds no entry and is dropped.
    const request = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.error) request?.reject(new Error(message.error.message));
    else request?.resolve(message.result);
  };
  /** The page is gone: no answer and no event of it will come any more. */
  const forget = (sessionId: string) => {
    refuse('The page was closed.', sessionId);
    // The space in the prefix keeps session "A1" from matching the keys of "A12".
    for (const name of listeners.keys()) if (name.startsWith(`${sessionId} `)) listeners.delete(name);
  };
  const refuse = (reason: string, sessionId?: string) => {
    for (const [id, request] of waiting) {
      if (sessionId && request.sessionId !== sessionId) continue;
      waiting.delete(id);
      request.reject(new Error(reason));
    }
  };
  // May run several times, as both streams report errors and closing; later runs find nothing left
  // to refuse.
  const end = () => {
    open = false;
    refuse('The browser has ended.');
  };
  readMessages(input, receive);
  for (const stream of [input, output]) stream.on('error', end).on('close', end);

  const session = (sessionId?: string): ProtocolSession => {
    const sendRaw = (method: string, params: Parameters = {}) =>
      new Promise<unknown>((resolve, reject) => {
        if (!open) return reject(new Error('The browser has ended.'));
        waiting.set(++lastId, { sessionId, resolve, reject });
        // JSON leaves out an undefined sessionId, which addresses the browser itself, and escapes
        // zero characters, so the closing byte stays unambiguous.
        output.write(`${JSON.stringify({ id: lastId, method, params, sessionId })}\0`);
      });
    const onRaw: ProtocolSession['onRaw'] = (event, listener) => {
      const name = `${sessionId ?? ''} ${event}`;
      const all = listeners.get(name) ?? new Set();
      listeners.set(name, all.add(listener));
      return () => {
        all.delete(listener);
      };
    };
    return {
      sendRaw,
      onRaw,
      send: (method, ...[params]) => sendRaw(method, params as Parameters) as Promise<never>,
      tell: (method, ...[params]) => {
        // Without this catch a refused command would be an unhandled rejection, which ends a Node
        // process by default.
        sendRaw(method, params as Parameters).catch(() => {});
      },
      on: (event, listener) => onRaw(event, listener as unknown as Listener),
    };
  };
  return { ...session(), session };
}

function readMessages(input: Readable, receive: (message: Message) => void): void {
  let begun: Buffer[] = [];
  input.on('data', (data: Buffer) => {
    let from = 0;
    for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, from)) {
      // Joined as bytes before decoding, since a chunk may end inside a character. With
      // `{"id":1}`, a zero byte and `{"id` in one chunk, end is 8, from becomes 9, and the last
      // four characters wait in begun.
      const message = Buffer.concat([...begun, data.subarray(from, end)]).toString();
      begun = [];
      from = end + 1;
      receive(JSON.parse(message));
    }
    if (from < data.length) begun.push(data.subarray(from));
  });
}
