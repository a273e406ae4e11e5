import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { fewKeywords, keywordDictionaries } from '../../tools/keyword-data.ts';
import {
  demoAccount,
  type LocalServer,
  type LocalServerOptions,
  startLocalServer,
} from '../../tools/local-server/local-server.ts';
import { type Program, type ProgramOptions, startProgram } from './program.ts';

export const LOGIN = 'account/index.html';
export const WORKSPACE = 'renderer/index.html';

export interface Computer {
  server: LocalServer;
  /** The profile lies in its `config/Ferlane`. */
  home: string;
  /** Starts the program; the profile and the keychain outlive it. */
  start(options?: ProgramOptions): Promise<Program>;
  /** Starts it and signs in where that is asked for. */
  openWorkspace(options?: ProgramOptions): Promise<{ program: Program; page: Page }>;
  close(): Promise<void>;
}

/** One user's computer with a server to talk to: what the program keeps is there at its next start. */
export async function openComputer(options: LocalServerOptions = {}): Promise<Computer> {
  const server = await startLocalServer({ dictionaries: keywordDictionaries(await fewKeywords()), ...options });
  const home = mkdtempSync(join(tmpdir(), 'ferlane-computer-'));
  const programs: Program[] = [];
  const start: Computer['start'] = async (more = {}) => {
    const program = await startProgram({ home, ...more, env: { ...server.environment, ...more.env } });
    programs.push(program);
    return program;
  };
  return {
    server,
    home,
    start,
    openWorkspace: async (more) => {
      const program = await start(more);
      const signedIn = program.page(LOGIN).then((login) => signIn(login));
      await Promise.race([signedIn.catch(() => {}), program.page(WORKSPACE)]);
      const page = await program.page(WORKSPACE);
      await page.waitForSelector('html[data-renderer-ready=true]', { state: 'attached' });
      return { program, page };
    },
    close: async () => {
      // Also those that have ended: their screens have not.
      await Promise.all(programs.map((program) => program.stop()));
      await server.close();
      rmSync(home, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

/** Adds a folder to the library and shows it, as the next start would. */
export async function showFolder(page: Page, path: string): Promise<void> {
  await page.evaluate(async (folder) => {
    await window.ferlane.setAddedFolders([{ name: 'Photos', path: folder }]);
    await window.ferlane.setLastOpenedFolder(folder);
  }, path);
  await page.reload();
  await page.waitForSelector('html[data-renderer-ready=true]', { state: 'attached' });
}

/** Fills the form when it shows; with a saved session the page goes by itself. */
export async function signIn(page: Page, account: { email: string; password: string } = demoAccount): Promise<void> {
  await page.fill('input[type=email]', account.email);
  await page.fill('input[type=password]', account.password);
  // A form whose button is off ignores Enter: it is while the page asks for the account's state.
  await page.waitForSelector('#log-in:not([disabled])');
  await page.keyboard.press('Enter');
}
