import { cpSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import type { Page } from 'playwright-core';
import { inject } from 'vitest';
import { createDesktop } from '../../src/desktop/index.ts';
import type { Desktop, DesktopWindow } from '../../src/desktop/types.ts';
import { startDisplay } from '../../tools/display.ts';
import { attach, freePort, until, waitForPage } from './attach.ts';

export interface DesktopStage {
  desktop: Desktop;
  /** Writes a page into the program folder and answers its path. */
  writePage(name: string, html: string): string;
  /** Opens a window on such a page, with the workspace bridge. */
  openPage(name: string, html: string): Promise<DesktopWindow>;
  /** The same window for a test tool: part of its title or address. */
  page(titleOrUrl: string): Promise<Page>;
  close(): Promise<void>;
}

/** The real desktop shell inside the test's own process, on a screen and in a home folder of its own. */
export async function openDesktop(): Promise<DesktopStage> {
  const folder = mkdtempSync(join(tmpdir(), 'ferlane-desktop-'));
  cpSync(inject('pages'), join(folder, 'app'), { recursive: true });
  const display = await startDisplay();
  Object.assign(process.env, display.environment);
  process.env.XDG_CONFIG_HOME = join(folder, 'config');
  const port = await freePort();
  process.env.FERLANE_DEBUG_PORT = String(port);
  let exit: () => void = () => {};
  const ended = new Promise<void>((resolve) => {
    exit = resolve;
  });
  const desktop = createDesktop({ appRoot: join(folder, 'app'), version: '1.2.3', packaged: false, exit });
  await desktop.app.whenReady();
  const tool = await until('the windows’ port', () => attach(port));

  const writePage = (name: string, html: string) => {
    const file = join(folder, 'app/test', name);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, `<!doctype html><meta charset="utf-8"><title>Test page</title>${html}`);
    return file;
  };
  return {
    desktop,
    writePage,
    page: (text) => waitForPage(tool, text),
    openPage: async (name, html) => {
      const preload = join(folder, 'app/src/renderer/preload-workspace.js');
      const window = desktop.windows.create({ width: 800, height: 600, title: 'Ferlane', preload });
      await window.loadPage(writePage(name, html));
      return window;
    },
    close: async () => {
      await tool.close();
      desktop.app.quit();
      await ended;
      await display.stop();
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
