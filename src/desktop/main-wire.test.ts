/*
 * Drives the main process's end of the wire against a pretended browser, with no page behind it.
 * Contexts and binding calls are played by hand through the listeners that `createMainWire`
 * registers, so a test must create the wire before it calls `begin` or `speak`. One test looks at
 * whose messages get through, the other at how sending pauses until the page has answered.
 */
import { expect, test, vi } from 'vitest';
import type { ProtocolSession } from './browser/protocol.ts';
import { createMainWire } from './main-wire.ts';
import type { PageMessage } from './wire.ts';

/** The browser as the wire sees it: events are fired by hand, what it is told is kept. */
function createBrowserDouble() {
  const listeners = new Map<string, (params: unknown) => void>();
  const told: string[] = [];
  const session = {
    on: (event: string, listener: (params: unknown) => void) => listeners.set(event, listener),
    tell: () => {},
    send: async (_method: string, { expression }: { expression: string }) => told.push(expression),
  } as unknown as ProtocolSession;
  const begin = (id: number, frameId: string, isDefault = true) =>
    listeners.get('Runtime.executionContextCreated')?.({ context: { id, auxData: { frameId, isDefault } } });
  const speak = (executionContextId: number, text: string) =>
    listeners.get('Runtime.bindingCalled')?.({ name: 'tell', payload: text, executionContextId });
  return { session, told, begin, speak };
}

test('only the main frame’s present document is heard, and only while it is the program’s page', () => {
  const { session, told, begin, speak } = createBrowserDouble();
  const heard: string[] = [];
  // The wire asks this as a context begins, so a change shows only after the next `begin`.
  let isProgramPage = true;
  const wire = createMainWire({
    session,
    frameId: 'main',
    binding: 'tell',
    receiver: 'take',
    isProgramPage: () => isProgramPage,
    receive: (message: PageMessage) => heard.push(message.kind === 'notice' ? message.name : ''),
  });
  // The leading 1 marks the last slice of a message; 0 says that more follows.
  const notice = (name: string) => `1${JSON.stringify({ kind: 'notice', name, args: { length: 0 } })}`;

  begin(1, 'main');
  begin(2, 'inner');
  begin(3, 'main', false);
  speak(1, notice('page'));
  speak(2, notice('frame'));
  speak(3, notice('extension'));
  // A frame's half message must not mix with the page's.
  speak(1, notice('cut').replace(/^1(.*)......$/, '0$1'));
  speak(2, notice('frame'));
  // The regular expression above held back the final six characters and turned the 1 into 0; these
  // six complete the message.
  speak(1, `1${notice('cut').slice(-6)}`);
  // From here context 1 is no longer the present document, although nothing reported its end.
  begin(4, 'main');
  speak(1, notice('former document'));
  speak(4, notice('next document'));
  expect(heard).toEqual(['page', 'cut', 'next document']);

  isProgramPage = false;
  begin(5, 'main');
  speak(5, notice('remote page'));
  // With no program document there is no outlet, so this is dropped and `told` stays empty.
  wire.send({ kind: 'veil', on: true });
  expect([heard.length, told]).toEqual([3, []]);
});

test('a page that has been sent much in short messages is left to catch up before it gets more', async () => {
  const { session, told, begin } = createBrowserDouble();
  const answers: (() => void)[] = [];
  session.send = (async (_method: string, { expression }: { expression: string }) => {
    told.push(expression);
    // Stays pending until the test resolves it, as a page that is still busy would.
    await new Promise<void>((resolve) => answers.push(resolve));
  }) as unknown as ProtocolSession['send'];
  const page = { frameId: 'main', binding: 'tell', receiver: 'take', isProgramPage: () => true };
  const wire = createMainWire({ session, ...page, receive: () => {} });
  begin(1, 'main');
  const items = ['x'.repeat(200_000)];
  // Six messages of about 200,000 characters pass the limit of 1,048,576, so the sixth waits for
  // its answer and the rest queue.
  for (let id = 0; id < 20; id++) wire.send({ kind: 'items', id, field: '', items });
  expect(told.length).toBeLessThan(10);

  while (told.length < 20) {
    const before = told.length;
    // Resolving an answer a second time does nothing, so the old ones may stay in the list.
    for (const answer of answers) answer();
    await vi.waitFor(() => expect(told.length).toBeGreaterThan(before));
  }
  // The message is JSON inside a string literal of the expression, hence the escaped quotes around
  // `id`.
  expect(told.map((text) => text.match(/\\"id\\":(\d+)/)?.[1])).toEqual(Array.from({ length: 20 }, (_, id) => `${id}`));
});
