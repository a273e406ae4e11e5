import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { attach, until, waitForPage } from './attach.ts';
import type { DesktopStage } from './desktop.ts';

/** Plays the user in the windows of one portal's browser profile. The test portals' browser opens a port for it. */
export function portalUser({ desktop }: Pick<DesktopStage, 'desktop'>, profile: string) {
  const file = join(desktop.app.folder('sessionData'), 'portals', encodeURIComponent(profile), 'DevToolsActivePort');
  const readPort = () => {
    try {
      return Number(readFileSync(file, 'utf8').split('\n')[0]);
    } catch {
      return 0;
    }
  };
  const browser = (): Promise<Browser> =>
    until('the portal’s browser', async () => {
      const port = readPort();
      return port > 0 && (await attach(port));
    });
  return {
    /** The window whose title or address contains the text. */
    page: async (text: string): Promise<Page> => {
      const page = await waitForPage(await browser(), text);
      // The program takes its time at a portal, and more on a busy computer.
      page.setDefaultTimeout(120_000);
      return page;
    },
    /** Runs a script in the strip above a portal's page. */
    inStrip: async (expression: string): Promise<unknown> => {
      const session = await (await browser()).newBrowserCDPSession();
      const strip = await until('the strip', async () => {
        const { targetInfos } = await session.send('Target.getTargets');
        return targetInfos.find(({ url }) => url.startsWith('devtools:'));
      });
      const { sessionId } = await session.send('Target.attachToTarget', { targetId: strip.targetId, flatten: false });
      const answer = new Promise<string>((resolve) => {
        session.on('Target.receivedMessageFromTarget', ({ message }) => resolve(message));
      });
      const command = { id: 1, method: 'Runtime.evaluate', params: { expression, returnByValue: true } };
      await session.send('Target.sendMessageToTarget', { sessionId, message: JSON.stringify(command) });
      return JSON.parse(await answer).result.result.value;
    },
  };
}
