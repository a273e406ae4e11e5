import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import type { Page } from 'playwright-core';
import { afterAll, onTestFailed } from 'vitest';
import { fewKeywords, keywordDictionaries } from '../../tools/keyword-data.ts';
import {
  demoAccount,
  type LocalServer,
  type LocalServerOptions,
  startLocalServer,
} from '../../tools/local-server/local-server.ts';
import { until } from './attach.ts';
import { type Program, type ProgramOptions, startProgram } from './program.ts';

export const LOGIN = 'account/index.html';
export const WORKSPACE = 'renderer/index.html';

export interface Workspace {
  program: Program;
  page: Page;
}

export interface Computer {
  server: LocalServer;
  /** The profile lies in its `config/Ferlane`. */
  home: string;
  /** Starts the program; the profile and the keychain outlive it. */
  start(options?: ProgramOptions): Promise<Program>;
  /** Starts it and signs in where that is asked for. */
  openWorkspace(options?: ProgramOptions): Promise<Workspace>;
  /** The one that was opened last, while its program runs. */
  running(): Workspace | undefined;
  close(): Promise<void>;
}

/** One user's computer with a server to talk to: what the program keeps is there at its next start. */
export async function openComputer(options: LocalServerOptions = {}): Promise<Computer> {
  const server = await startLocalServer({ dictionaries: keywordDictionaries(await fewKeywords()), ...options });
  const home = mkdtempSync(join(tmpdir(), 'ferlane-computer-'));
  const programs: Program[] = [];
  let running: Workspace | undefined;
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
      const opened = { program, page };
      running = opened;
      program.ended.then(() => {
        if (running === opened) running = undefined;
      });
      return opened;
    },
    running: () => running,
    close: async () => {
      // Also those that have ended: their screens have not.
      await Promise.all(programs.map((program) => program.stop()));
      await server.close();
      rmSync(home, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

/**
 * For tests that need no fresh start, which costs more than most of them. Each call answers the workspace that
 * still runs, without the folders, settings and windows of earlier tests; one that fails takes its computer with
 * it. Logins, agencies and what the library knows of photos stay: those belong into a new folder of the
 * computer's home. A test that loses the page or changes its size stops the program.
 */
export function shareWorkspace(options: LocalServerOptions = {}, program: ProgramOptions = {}) {
  let shared: { computer: Computer; preferences?: Preference[] } | undefined;
  const close = async () => {
    const last = shared;
    shared = undefined;
    await last?.computer.close();
  };
  afterAll(close);
  return async (): Promise<Workspace & { computer: Computer }> => {
    onTestFailed(close);
    shared ??= { computer: await openComputer(options) };
    const { computer, preferences } = shared;
    computer.server.behave();
    const workspace = computer.running() ?? (await computer.openWorkspace(program));
    const library = new Database(join(computer.home, 'config/Ferlane/ferlane.sqlite'));
    if (preferences) await tidy(workspace.page, library, preferences);
    else shared.preferences = library.prepare<[], Preference>('SELECT * FROM app_preferences').all();
    library.close();
    return { computer, ...workspace };
  };
}

interface Preference {
  key: string;
  value_json: string;
  updated_at: string;
}

async function tidy(page: Page, library: Database.Database, preferences: Preference[]): Promise<void> {
  for (const window of page.context().pages()) {
    if (!window.url().includes('inspector=1')) continue;
    const closed = window.waitForEvent('close');
    await window.close({ runBeforeUnload: true });
    await closed;
  }
  const store = library.prepare('INSERT INTO app_preferences VALUES (@key, @value_json, @updated_at)');
  const restorePreferences = library.transaction(() => {
    library.exec('DELETE FROM app_preferences');
    for (const preference of preferences) store.run(preference);
  });
  // The page that is left may still store the folder that it has just read.
  await until('a workspace without folders', async () => {
    await page.evaluate(async () => {
      localStorage.clear();
      await window.ferlane.setAddedFolders([]);
      await window.ferlane.setWorkingFolders([]);
      await window.ferlane.setFavorites([]);
      await window.ferlane.setLastOpenedFolder(null);
    });
    restorePreferences.immediate();
    await reload(page);
    return page.evaluate(async () => {
      const last = await window.ferlane.getLastOpenedFolder();
      return !last && (await window.ferlane.getAddedFolders()).length === 0;
    });
  });
}

/** Adds a folder to the library and shows it, as the next start would. */
export async function showFolder(page: Page, path: string): Promise<void> {
  await page.evaluate(async (folder) => {
    await window.ferlane.setAddedFolders([{ name: 'Photos', path: folder }]);
    await window.ferlane.setLastOpenedFolder(folder);
  }, path);
  await reload(page);
}

async function reload(page: Page): Promise<void> {
  await page.reload();
  await page.waitForSelector('html[data-renderer-ready=true]', { state: 'attached' });
}

/** Fills the form when it shows; with a saved session the page goes by itself. */
export async function signIn(page: Page, account: { email: string; password: string } = demoAccount): Promise<void> {
  await page.fill('input[type=email]', account.email);
  await page.fill('input[type=password]', account.password);
  // A form whose button is off ignores Enter: it is while the page asks for the account's state.
  await page.waitForSelector('#log-in:not([disabled])');
  await page.keyboard.press('Enter').catch((error) => {
    // Signed in at the key's press, the window has gone before it is let go.
    if (!page.isClosed()) throw error;
  });
}
