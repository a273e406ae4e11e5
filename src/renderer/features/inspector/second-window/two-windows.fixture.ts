import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { Script } from 'node:vm';
import { build } from 'esbuild';
import { Window as PretendedWindow } from 'happy-dom';
import { createMemoryDesktop, type MemoryWindow } from '../../../../desktop/memory.fixture.ts';
import { createAssetFixture } from '../../../../main/features/assets/asset-service.fixture.ts';
import type { Caller } from '../../../../main/ipc/caller.ts';
import { createPageMessages } from '../../../../main/ipc/page-messages.ts';
import { createWindows } from '../../../../main/windows/workspace-windows.ts';
import { workspaceBridge } from '../../../../shared/bridge/workspace.ts';

export type Words = Record<'title' | 'description', string> & { keywords: string[] };
type Call = (caller: Caller, ...args: never[]) => unknown;
type Listener = (...args: unknown[]) => void;
type PageWindow = Window & typeof globalThis;

export interface Page {
  window: PageWindow;
  find<E extends HTMLElement = HTMLInputElement>(selector: string): E;
  all(selector: string): HTMLInputElement[];
  close(): Promise<void>;
}

const MARK = Buffer.from('\nWORDS');
const NO_WORDS: Words = { title: '', description: '', keywords: [] };

export const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** They stand at the file's end. */
export function wordsIn(path: string): Words {
  const data = readFileSync(path);
  const at = data.lastIndexOf(MARK);
  return at < 0 ? NO_WORDS : JSON.parse(data.subarray(at + MARK.length).toString());
}

export function putWords(path: string, { title, description, keywords }: Words): void {
  const { atime, mtime } = statSync(path);
  const data = readFileSync(path);
  const at = data.lastIndexOf(MARK);
  const picture = at < 0 ? data : data.subarray(0, at);
  const words = Buffer.from(JSON.stringify({ title, description, keywords }));
  writeFileSync(`${path}_exiftool_tmp`, Buffer.concat([picture, MARK, words]));
  utimesSync(`${path}_exiftool_tmp`, atime, mtime);
  renameSync(`${path}_exiftool_tmp`, path);
}

const html = readFileSync('src/renderer/index.html', 'utf8');
const body = html.slice(html.indexOf('<body>') + 6, html.indexOf('</body>')).replace(/<script[\s\S]*?<\/script>/g, '');

async function buildPage(): Promise<Script> {
  const { outputFiles } = await build({
    entryPoints: ['src/renderer/index.ts'],
    bundle: true,
    write: false,
    format: 'iife',
    platform: 'browser',
    target: 'chrome120',
  });
  return new Script(outputFiles[0]?.text ?? '', { filename: 'page.js' });
}
const pageScript = buildPage();

/** Most of a run's time would go into finding the inspector's own elements again and again. */
function rememberElements(document: Document): void {
  const find = document.querySelector.bind(document);
  const known = new Map<string, Element>();
  document.querySelector = (selector: string) => {
    const last = known.get(selector);
    if (last?.isConnected && last.matches(selector)) return last;
    const found = find(selector);
    if (found && /^(#|\.inspector|\.preview|\.asset-heading)/.test(selector)) known.set(selector, found);
    return found;
  };
}

/**
 * The whole page in one or two windows, over the real asset service with real files. `answers` stand in for the services
 * that are not there, `slowness` for the time that files take.
 */
export async function openTwoWindows(answers: Record<string, Call>, slowness: () => number) {
  const script = await pageScript;
  const desktop = createMemoryDesktop();
  const messages = createPageMessages(desktop.windows);
  const slow = () => pause(slowness());
  const fixture = createAssetFixture({ messages });
  const { embedded, folder } = fixture;
  const read = async (path: string) => ({ ...wordsIn(path), location: '' });
  embedded.readEmbeddedRecord.mockImplementation(read);
  embedded.readEmbeddedRecords.mockImplementation(async (paths) => {
    await slow();
    const present = paths.filter((path) => existsSync(path));
    return new Map(await Promise.all(present.map(async (path) => [path, await read(path)] as const)));
  });
  embedded.writeEmbeddedImageMetadata.mockImplementation(async ({ path, metadata }) => {
    await slow();
    putWords(path, { ...NO_WORDS, ...(metadata as Partial<Words>) });
    const { size, mtime } = statSync(path);
    return { size, modified: mtime.toISOString() };
  });
  Object.assign(fixture.window, { send() {} });

  const elsewhere = join(folder, '..', 'elsewhere');
  mkdirSync(elsewhere);
  const roots = [folder, elsewhere].map((path) => ({ name: path.slice(-9), path, children: [] }));
  const inclusion = { Shutterstock: { enabled: true, photos: true, videos: true } };
  const settings = new Map<string, unknown>();
  const windows = createWindows({
    ...desktop,
    messages,
    appRoot: '/app',
    interruptUploads: () => {},
    now: fixture.service.now,
  });
  const served: Record<string, Call> = Object.assign({}, ...Object.values(fixture.service.handlers), windows.handlers, {
    getAppPreference: (_: Caller, key: string) => settings.get(key) ?? null,
    saveAppPreference: (_: Caller, key: string, value: unknown) => settings.set(key, value).has(key),
    getAddedFolders: () => roots,
    setAddedFolders: (_: Caller, folders: unknown) => folders,
    setWorkingFolders: (_: Caller, folders: unknown) => folders,
    getLastOpenedFolder: () => folder,
    checkAvailability: (_: Caller, list: { path: string }[]) => list.map(({ path }) => ({ path, available: true })),
    getAgencyInclusion: () => inclusion,
    getKeywordAnalytics: () => ({}),
    getUploadQueueChanges: () => ({ latest: 0, isWhole: true, jobs: [], gone: [] }),
    ...Object.fromEntries(
      ['getFavorites', 'getWorkingFolders', 'getKeywordCompletions', 'getUploadJobs', 'getCustomAgencies']
        .concat('getUploadQueueItems', 'getGenerationsElsewhere')
        .map((name) => [name, () => []]),
    ),
    ...answers,
  });

  const pending = new Set<Promise<unknown>>();
  let inFront: PageWindow | undefined;

  /** Both sides get copies, a moment later. */
  async function ask(own: MemoryWindow, name: string, args: unknown[]): Promise<unknown> {
    const sent = structuredClone(args) as never[];
    await pause(0);
    const answer = await served[name]?.({ window: own, isMainFrame: true, url: own.url() } as Caller, ...sent);
    await pause(0);
    return structuredClone(answer ?? null);
  }

  function follow<Result>(work: Promise<Result>): Promise<Result> {
    pending.add(work);
    const end = () => void pending.delete(work);
    work.then(end, end);
    return work;
  }

  function bridgeOf(own: MemoryWindow) {
    const listeners = new Map<string, Set<Listener>>();
    const methods = Object.values(workspaceBridge).flatMap((group) => Object.entries<{ kind: string }>(group));
    const api = methods.map(([name, { kind }]) => {
      const listen = (listener: Listener) => {
        listeners.set(name, (listeners.get(name) ?? new Set()).add(listener));
        return () => listeners.get(name)?.delete(listener);
      };
      const call = (...args: unknown[]) => follow(ask(own, name, args));
      const tell = (...args: unknown[]) => void call(...args).catch(() => {});
      return [name, kind === 'subscription' ? listen : kind === 'request' ? call : tell];
    });
    const hear = (name: string, args: unknown[]) => {
      const copy = structuredClone(args);
      void follow(pause(0).then(() => listeners.get(name)?.forEach((listener) => void listener(...copy))));
    };
    return { api: Object.fromEntries(api), hear };
  }

  async function openPage(own: MemoryWindow): Promise<Page> {
    const pretended = new PretendedWindow({
      url: `https://localhost/index.html${new URL(own.url()).search}`,
      settings: { enableJavaScriptEvaluation: true, suppressInsecureJavaScriptEnvironmentWarning: true },
    });
    const window = pretended as unknown as PageWindow;
    const { document } = window;
    const { api, hear } = bridgeOf(own);
    const nothing = () => {};
    const observer = class {
      observe = nothing;
      unobserve = nothing;
      disconnect = nothing;
    };
    Object.assign(window.HTMLElement.prototype, {
      showPopover: nothing,
      hidePopover: nothing,
      scrollIntoView: nothing,
    });
    Object.assign(window.HTMLElement.prototype, { checkVisibility: () => true });
    Object.assign(window, { IntersectionObserver: observer, ResizeObserver: observer, ferlane: api, console });
    window.localStorage.setItem('ferlane.agencyInclusion', JSON.stringify(inclusion));
    document.body.innerHTML = body;
    rememberElements(document);
    document.hasFocus = () => inFront === window;
    script.runInContext(pretended as never);
    while (document.documentElement.dataset.rendererReady !== 'true') await pause(5);
    for (const { name, args } of own.sent.splice(0)) hear(name, args);
    own.send = (name, ...args) => hear(name, args);
    return {
      window,
      find: <E extends HTMLElement>(selector: string) => document.querySelector(selector) as E,
      all: (selector) => [...document.querySelectorAll<HTMLInputElement>(selector)],
      async close() {
        window.dispatchEvent(new window.Event('beforeunload'));
        await quiet();
        own.send = nothing;
        await pretended.happyDOM.close();
      },
    };
  }

  async function quiet(): Promise<void> {
    for (let calm = 0; calm < 4; ) {
      await pause(15);
      await Promise.all(fixture.service.pendingFileWork());
      calm = pending.size === 0 ? calm + 1 : 0;
    }
  }

  const within = (directory: string) =>
    readdirSync(directory)
      .filter((name) => name.endsWith('.jpg'))
      .map((name) => join(directory, name));

  return {
    fixture,
    folder,
    elsewhere,
    messages,
    served: served as Record<string, (caller: Caller, ...args: unknown[]) => unknown>,
    quiet,
    here: () => within(folder),
    files: () => [...within(folder), ...within(elsewhere)],
    stored: (path: string) => fixture.library.readAsset(path),
    /** The user turns to this window. */
    turnTo(page: Page): void {
      inFront = page.window;
    },
    async openMain(): Promise<Page> {
      windows.createWindow();
      return openPage(desktop.control.windows[0] as MemoryWindow);
    },
    /** The inspector's window, once the page has asked for it. */
    async openInspector(main: Page): Promise<Page> {
      const count = desktop.control.windows.length;
      main.find('#detach-inspector').click();
      while (desktop.control.windows.length === count) await pause(5);
      return openPage(desktop.control.windows.at(-1) as MemoryWindow);
    },
    async closeInspector(page: Page): Promise<void> {
      await page.close();
      desktop.control.windows.at(-1)?.close();
    },
  };
}
