import { spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import { findBrowser } from '../src/desktop/browser/find-browser.ts';
import { createProtocol, type Protocol, type ProtocolSession } from '../src/desktop/browser/protocol.ts';

export interface BareWindow {
  session: ProtocolSession;
  close(): Promise<void>;
}

/** An app window as the browser itself opens it, without the desktop shell; resolves once its page has loaded. */
export async function openBareWindow(profile: string, url: string): Promise<BareWindow> {
  const root = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : [];
  const flags = ['--no-first-run', '--remote-debugging-pipe', '--password-store=basic', ...root];
  const browser = spawn(findBrowser(), [...flags, `--user-data-dir=${profile}`, `--app=${url}`], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  });
  const protocol = createProtocol(browser.stdio[4] as Readable, browser.stdio[3] as Writable);
  const session = await attach(protocol, url);
  const ready = `document.readyState === 'complete' || new Promise((done) => addEventListener('load', done))`;
  await session.send('Runtime.evaluate', { expression: ready, awaitPromise: true });
  return {
    session,
    close: async () => {
      protocol.tell('Browser.close');
      await once(browser, 'exit');
    },
  };
}

async function attach(protocol: Protocol, url: string): Promise<ProtocolSession> {
  const found = new Promise<string>((resolve) => {
    const look = ({ targetInfo }: { targetInfo: { url: string; targetId: string } }) =>
      targetInfo.url === url && resolve(targetInfo.targetId);
    protocol.on('Target.targetCreated', look);
    protocol.on('Target.targetInfoChanged', look);
  });
  await protocol.send('Target.setDiscoverTargets', { discover: true });
  const { sessionId } = await protocol.send('Target.attachToTarget', { targetId: await found, flatten: true });
  return protocol.session(sessionId);
}
