import { mkdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core';
import { afterAll, inject } from 'vitest';
import { findBrowser } from '../../src/desktop/browser/find-browser.ts';
import { type WorkspaceApi, type WorkspaceBroadcasts, workspaceBridge } from '../../src/shared/bridge/workspace.ts';
import type { AssetRecord, MetadataUpdate } from '../../src/shared/records/asset.ts';
import { type SampleLibrary, sampleAgencies, sampleLibrary } from './sample-library.ts';

type Requests = { [Name in keyof WorkspaceApi as Name extends `on${string}` ? never : Name]: WorkspaceApi[Name] };
/** What the main process would answer, method by method. */
export type Answers = {
  [Name in keyof Requests]?: (
    ...args: Parameters<Requests[Name]>
  ) => Awaited<ReturnType<Requests[Name]>> | Promise<Awaited<ReturnType<Requests[Name]>>>;
};

export interface StageOptions {
  theme?: 'light' | 'dark' | 'dracula' | 'monokai' | 'neon' | 'coffee';
  width?: number;
  height?: number;
  /** Further entries of the page's storage. */
  storage?: Record<string, string>;
  /** Markup that the page finds at its start: put first into the elements that these selectors name. */
  markup?: Record<string, string>;
  /** The page's query, for the detached inspector. */
  query?: Record<string, string>;
  /** Stand above the sample library's answers; every other method answers that there is nothing to show. */
  answers?: Answers;
}

export interface Stage {
  page: Page;
  library: SampleLibrary;
  /** Tells the page what the main process would tell it. */
  tell<Name extends keyof WorkspaceBroadcasts>(name: Name, ...args: WorkspaceBroadcasts[Name]): Promise<void>;
  /** The arguments of every call of a method so far. */
  calls(name: keyof WorkspaceApi): unknown[][];
  /** Errors and warnings of the page's console, in order. */
  complaints: string[];
  /** Saves `.cache/stage/<name>.png` and answers its path. */
  screenshot(name: string): Promise<string>;
  close(): Promise<void>;
}

const cache = resolve('.cache', 'stage');
let browser: Promise<Browser> | null = null;
afterAll(async () => {
  await (await browser)?.close();
});

/** Opens the workspace page in a headless browser, with a typed double in place of the main process. */
export async function openStage(options: StageOptions = {}): Promise<Stage> {
  // Once in each test process.
  browser ??= chromium.launch({ executablePath: findBrowser(), args: ['--allow-file-access-from-files'] });
  const [library, running] = await Promise.all([sampleLibrary(), browser]);
  // A profile of its own, which goes with it.
  const context = await running.newContext();
  try {
    return await openPage(context, library, options);
  } catch (error) {
    await context.close();
    throw error;
  }
}

async function openPage(context: BrowserContext, library: SampleLibrary, options: StageOptions) {
  const { theme = 'light', width = 1500, height = 930, storage = {}, query = {} } = options;
  const page = await context.newPage();
  await page.setViewportSize({ width, height });
  // On a busy computer a single step may take long.
  page.setDefaultTimeout(60_000);
  const complaints: string[] = [];
  page.on('pageerror', (error) => complaints.push(String(error.stack ?? error)));
  page.on('console', (message) => {
    if (['error', 'warning'].includes(message.type())) complaints.push(message.text());
  });

  const calls: { name: string; args: unknown[] }[] = [];
  const tell = async (name: string, ...args: unknown[]) => {
    await page.evaluate(([to, values]) => Reflect.get(window, 'stageTell')(to, values), [name, args] as const);
  };
  const answers: Record<string, unknown> = { ...libraryAnswers(library, tell), ...options.answers };
  await page.exposeFunction('stageCall', async (name: string, args: unknown[]) => {
    calls.push({ name, args });
    const answer = answers[name];
    return typeof answer === 'function' ? await answer(...args) : null;
  });
  await page.addInitScript(installBridge, {
    kinds: methodKinds(),
    storage: { 'ferlane.theme': theme, ...switchedOnAgencies(), ...storage },
    markup: options.markup ?? {},
  });

  const address = pathToFileURL(join(inject('pages'), 'src/renderer/index.html'));
  address.search = new URLSearchParams(query).toString();
  await page.goto(address.href);
  await page.locator('html[data-renderer-ready="true"]').waitFor({ state: 'attached' });

  return {
    page,
    library,
    complaints,
    tell,
    calls: (name: string) => calls.filter((call) => call.name === name).map(({ args }) => args),
    async screenshot(name: string) {
      mkdirSync(cache, { recursive: true });
      const path = join(cache, `${name}.png`);
      await page.screenshot({ path });
      return path;
    },
    close: () => context.close(),
  } as Stage;
}

/** Waits by the page's own timers: what it had planned for sooner has happened then, however busy the computer is. */
export async function pagePause(page: Page, ms: number): Promise<void> {
  await page.evaluate((time) => {
    const nextFrame = (then: () => void) => requestAnimationFrame(() => setTimeout(then));
    return new Promise<void>((resolve) => setTimeout(nextFrame, time, resolve));
  }, ms);
}

/** Runs in the page before its own scripts: every method of the bridge, answered by `stageCall`. */
function installBridge({
  kinds,
  storage,
  markup,
}: Record<'kinds' | 'storage' | 'markup', Record<string, string>>): void {
  const call = Reflect.get(window, 'stageCall') as (name: string, args: unknown[]) => Promise<unknown>;
  const listeners = new Map<string, Set<(...args: unknown[]) => void>>();
  const subscribe = (name: string, listener: (...args: unknown[]) => void) => {
    const known = listeners.get(name) ?? new Set();
    listeners.set(name, known.add(listener));
    return () => known.delete(listener);
  };
  const bridge: Record<string, unknown> = {};
  for (const [name, kind] of Object.entries(kinds)) {
    bridge[name] =
      kind === 'subscription'
        ? (listener: () => void) => subscribe(name, listener)
        : (...args: unknown[]) => (kind === 'notice' ? void call(name, args) : call(name, args));
  }
  const tell = (name: string, args: unknown[]) => {
    for (const listener of listeners.get(name) ?? []) listener(...args);
  };
  for (const [key, value] of Object.entries(storage)) {
    if (localStorage.getItem(key) === null) localStorage.setItem(key, value);
  }
  Object.assign(window, { ferlane: Object.freeze(bridge), stageTell: tell });
  const insertMarkup = () => {
    for (const [place, html] of Object.entries(markup)) {
      document.querySelector(place)?.insertAdjacentHTML('afterbegin', html);
    }
  };
  // The page is read, its scripts have not started.
  document.addEventListener('readystatechange', insertMarkup, { once: true });
}

/** A small library that keeps what is saved into it while the page is open. */
function libraryAnswers(library: SampleLibrary, tell: (name: string, ...args: unknown[]) => Promise<void>): Answers {
  const { folder, assets } = library;
  const preferences = new Map<string, unknown>();
  const parent = { name: '2024', path: '/Photos/2024', children: [folder] };
  const find = (path: string) => assets.find((asset) => asset.path === path);
  const picture = (path: string) => find(path)?.url.replace(/\.mp4$/, '.jpg') ?? null;
  let revision = 0;
  const save = (record: AssetRecord): MetadataUpdate => {
    const asset = find(record.path);
    revision += 1;
    if (asset) asset.metadata = record.metadata ?? {};
    return { path: record.path, metadata: record.metadata ?? {}, revision };
  };

  return {
    getAppPreference: (key) => preferences.get(key) ?? null,
    saveAppPreference: (key, value) => Boolean(preferences.set(key, value)),
    getAgencyInclusion: () => null,
    getFavorites: () => [],
    getAddedFolders: () => [parent],
    setAddedFolders: (folders) => folders,
    getWorkingFolders: () => [{ name: folder.name, path: folder.path }],
    setWorkingFolders: (folders) => folders,
    getLastOpenedFolder: () => folder.path,
    checkAvailability: (folders) => folders.map(({ path }) => ({ path, available: true })),
    countFolderAssets: (folders) =>
      folders.map(({ path }) => ({ path, count: path === folder.path ? assets.length : 0 })),
    async loadDirectory(directory, requestId) {
      if (directory !== folder.path) return { directory, folders: [folder], assets: [] };
      await tell('onScanCount', { directory, count: assets.length, requestId });
      await tell('onScanAssets', { directory, requestId, assets });
      return { directory, folders: [], assets };
    },
    getCachedDirectoryAssets: () => [],
    inspectAsset: (path) => find(path) ?? null,
    getThumbnail: picture,
    getDisplayPreview: picture,
    async saveAssetMetadata(record, { saveId } = {}) {
      const update = save(record);
      await tell('onMetadataUpdated', { ...update, ...(saveId && { saveId }) });
      return { ok: true, databaseSaved: true, revision: update.revision ?? 0 };
    },
    saveAssetState: (record) => Boolean(save(record)),
    async changeAssetStatuses(path, changes) {
      const asset = find(path);
      const agencies = Object.entries(changes).map(([agency, { status }]) => [agency, status]);
      const delivery = {
        ...asset?.delivery,
        agencies: { ...asset?.delivery?.agencies, ...Object.fromEntries(agencies) },
      };
      if (asset) asset.delivery = delivery;
      await tell('onMetadataUpdated', { path, delivery });
      return true;
    },
    async setAssetColorGroup(record, colorGroupId) {
      const update = save({ ...record, metadata: { ...record.metadata, colorGroupId } });
      await tell('onMetadataUpdated', update);
      return { ok: true, revision: update.revision ?? 0, superseded: false };
    },
    reconcileInsightsFolder: () => ({ ok: true, checked: 0, changed: 0, skipped: true }),
    getKeywordAnalytics: () => ({}),
    getKeywordCompletions: () => [],
    getUploadJobs: () => [],
    getUploadQueueChanges: () => ({ latest: 0, isWhole: true, jobs: [], gone: [] }),
    getCustomAgencies: () => [],
    getUploadQueueItems: () => [],
    getGenerationsElsewhere: () => [],
  };
}

/** As they would be after a first look at the agency settings, so that cards show their statuses. */
function switchedOnAgencies(): Record<string, string> {
  const inclusion = Object.fromEntries(sampleAgencies.map((agency) => [agency, { enabled: true }]));
  return { 'ferlane.agencyInclusion': JSON.stringify(inclusion) };
}

function methodKinds(): Record<string, string> {
  const groups = Object.values(workspaceBridge).flatMap((group) => Object.entries(group));
  return Object.fromEntries(groups.map(([name, { kind }]) => [name, kind]));
}
