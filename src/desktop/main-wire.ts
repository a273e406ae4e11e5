import type { ProtocolSession } from './browser/protocol.ts';
import { createJoiner, type PageMessage, type ShellMessage, slices } from './wire.ts';

interface MainWireOptions {
  session: ProtocolSession;
  /** The page's main frame. */
  frameId: string;
  binding: string;
  receiver: string;
  /** Whether the main frame shows the program's page; asked as each document begins. */
  isProgramPage(): boolean;
  /** `answer` reaches only the document that sent the message. */
  receive(message: PageMessage, answer: (texts: Iterable<string>) => void): void;
}

export interface MainWire {
  send(message: ShellMessage): void;
}

interface ProgramDocument {
  contextId: number;
  join: ReturnType<typeof createJoiner>;
  send(texts: Iterable<string>): void;
}

/**
 * The main process's end of the wire to one window. Every frame has the binding, so who speaks is told
 * by the browser: a message counts only when it comes from the main frame's present document.
 */
export function createMainWire(options: MainWireOptions): MainWire {
  const { session, frameId, binding, receiver, isProgramPage, receive } = options;
  let document: ProgramDocument | null = null;

  // A document counts until the next one begins: the news of its end may come after that.
  session.on('Runtime.executionContextCreated', ({ context }) => {
    if (!context.auxData?.isDefault || context.auxData.frameId !== frameId) return;
    const send = createOutlet((text, isLast) => {
      const expression = `${receiver}(${JSON.stringify(text)},${isLast})`;
      // Scripts that are not typed into a console stay in the browser's memory, with all that they carry.
      const asTyped = { contextId: context.id, replMode: true };
      return session.send('Runtime.evaluate', { expression, ...asTyped }).catch(() => {});
    });
    document = isProgramPage() ? { contextId: context.id, join: createJoiner(), send } : null;
  });
  session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
    const sender = document;
    if (name !== binding || executionContextId !== sender?.contextId) return;
    const text = sender.join(payload.slice(1), payload.startsWith('1'));
    if (text !== null) receive(JSON.parse(text), sender.send);
  });
  session.tell('Runtime.enable');
  session.tell('Runtime.addBinding', { name: binding });

  return {
    send: (message) => document?.send([JSON.stringify(message)]),
  };
}

/** After so much text the page is left to catch up, so that it finds time for its user. */
const stretchLength = 1024 * 1024;

function* slicesOfAll(texts: Iterable<string>): ReturnType<typeof slices> {
  for (const text of texts) yield* slices(text);
}

/** Sends messages in order; the main process does other work while a large one is on its way. */
function createOutlet(put: (text: string, isLast: boolean) => Promise<unknown>): (texts: Iterable<string>) => void {
  const queue: Iterable<string>[] = [];
  let isBusy = false;
  // Goes on from one text to the next: a long answer comes as many short ones.
  let stretch = 0;
  const drain = async () => {
    isBusy = true;
    for (let texts = queue.shift(); texts !== undefined; texts = queue.shift()) {
      for (const slice of slicesOfAll(texts)) {
        const taken = put(slice.text, slice.isLast);
        stretch += slice.text.length;
        if (stretch < stretchLength) continue;
        await taken;
        stretch = 0;
      }
    }
    isBusy = false;
  };
  return (texts) => {
    queue.push(texts);
    if (!isBusy) void drain();
  };
}
