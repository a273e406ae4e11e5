/*
 * Tests get the real folder controller here, over a small page and a fake bridge that answers from
 * two maps. A test fills `files`, calls the controller and reads the outcome through `shown`,
 * `selected`, `dot` or the mocks. The order of the set-up counts: the page is written before its
 * elements are looked up, and the drawing actions are defined before the first tree is drawn.
 */
import { vi } from 'vitest';
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import { assetAt } from '../../../shared/records/asset.fixture.ts';
import type { FolderNode, FolderScanResult } from '../../../shared/records/folder.ts';
import { createRendererContext } from '../../runtime/create-context.ts';
import { element } from '../../runtime/elements.ts';
import { pathKey } from '../../runtime/keys.ts';
import { createAssetLookup } from '../records/asset-lookup.ts';
import { createPageRecords } from '../records/page-records.ts';
import type { FoldersDependencies } from './dependencies.ts';
import { createFoldersController } from './folders-controller.ts';
import { createToReviseQueue } from './to-revise-queue.ts';

export const folder = (path: string, ...children: FolderNode[]): FolderNode => ({
  name: path.split('/').at(-1) ?? path,
  path,
  children,
});

/** The folder controller over a page without a gallery, and a main process that keeps what it is given. */
export function openLibrary(addedFolders: FolderNode[], answers: Partial<WorkspaceApi> = {}) {
  // Replaces the whole body, so elements found through an earlier call no longer belong to the
  // page.
  document.body.innerHTML = `
    <div class="app-shell"><div id="editing-queue"></div><div id="folder-tree"></div>
      <main class="workspace"><span id="folder-parent"></span><h1 id="folder-title"></h1><span id="folder-subtitle"></span>
      <div id="asset-grid"></div></main>
      <div class="asset-heading"><button class="favorite"></button></div></div>`;
  const find = (selector: string) => document.querySelector(selector) as HTMLElement;
  // File names by directory. A directory without an entry cannot be read: its scan answers null
  // and it counts as unavailable. An empty list stands for a folder that can be read but has no
  // files.
  const files = new Map<string, string[]>();
  const preferences = new Map<string, unknown>();
  // Does nothing until a listener has registered; a later listener takes the place of the earlier
  // one.
  let tellRevised: (paths: string[]) => void = () => {};

  const scan = async (directory: string): Promise<FolderScanResult | null> => {
    const names = files.get(directory);
    return names ? { directory, folders: [], assets: names.map((name) => assetAt(`${directory}/${name}`)) } : null;
  };
  const api = {
    loadDirectory: vi.fn(scan),
    cancelDirectoryScan: vi.fn(),
    prewarmThumbnails: async () => false,
    setAddedFolders: vi.fn(async (folders: FolderNode[]) => structuredClone(folders)),
    setWorkingFolders: vi.fn(async (folders: FolderNode[]) => structuredClone(folders)),
    setLastOpenedFolder: vi.fn(async (directory: string | null) => directory),
    countFolderAssets: vi.fn(async (folders: FolderNode[]) => folders.map(({ path }) => ({ path, count: 1 }))),
    checkAvailability: vi.fn(async (folders: FolderNode[]) =>
      folders.map(({ path }) => ({ path, available: files.has(path) })),
    ),
    // Independent of `files`: even a directory that cannot be read has one remembered picture.
    getCachedDirectoryAssets: async (directory: string) => [assetAt(`${directory}/remembered.jpg`)],
    inspectAsset: async (path: string) => assetAt(path),
    getAppPreference: async (name: string) => preferences.get(name) ?? null,
    // Each saved value, whatever the preference's name, goes to the listener before the caller
    // gets its answer.
    async saveAppPreference(name: string, value: unknown) {
      preferences.set(name, value);
      tellRevised(value as string[]);
      return true;
    },
    onToReviseUpdated(listener: (paths: string[]) => void) {
      tellRevised = listener;
      return () => {};
    },
  };
  // The test's own answers come last and win. The returned `api` still holds the defaults, so a
  // test that replaces a method must watch its own mock.
  const context = createRendererContext({ ...api, ...answers } as unknown as WorkspaceApi);
  const { actions, state } = context;
  const undoes: (() => Promise<unknown>)[] = [];
  const deps: FoldersDependencies = {
    $: (selector) => document.querySelector(selector),
    grid: find('#asset-grid'),
    assetWorkspace: find('.workspace'),
    folderTree: find('#folder-tree'),
    folderLoading: element('div', { hidden: true }, element('p')),
    thumbnailQueue: [],
    inspectorPopout: false,
    assetBatchSizeForViewport: () => 100,
    finishDirectoryRender: () => actions.renderGrid(),
    focusSelectedAsset: vi.fn(),
    refreshDrawnAsset: () => {},
    changeInPlace: (change) => change(),
    applyPendingInspectorSelection: () => false,
    restoreDetachedInspectorSelection: () => false,
    commitPendingInspectorEditBeforeAssetNavigation: () => {},
    hydrateAssetDeliveryStates: () => {},
    take: createPageRecords(createAssetLookup(context.state)).take,
    checkFolderStatuses: () => {},
    returnToLibrary: () => {},
    showMoveToast: vi.fn(),
    showUndoToast: (_message, undo) => undoes.push(undo),
  };
  const library = createFoldersController(context, deps);
  // Taken before the method is replaced; the replacement would otherwise call itself.
  const { refreshAfterAssetMove } = library;
  library.refreshAfterAssetMove = (moves) => {
    // The main process tells of every move before it answers.
    const targets = new Map(moves.map(({ from, to }) => [from, to]));
    // After a move from /a/1.jpg to /b/1.jpg the asset has its new path before the real method
    // runs. Assets that were not moved keep theirs, and `name` is not touched.
    for (const asset of state.assets.items) asset.path = targets.get(asset.path) ?? asset.path;
    return refreshAfterAssetMove(moves);
  };
  actions.define('renderFavorites', () => library.renderFavoritesBase());
  actions.define('renderGrid', () => {});
  actions.define('renderInspector', () => {});
  // Comes after the replacement above, so that the spread hands the queue the replaced
  // `refreshAfterAssetMove`.
  createToReviseQueue(context, { ...deps, ...library });
  state.workspace.addedFolders = addedFolders;
  library.renderFolderTree();

  return {
    api,
    deps,
    files,
    find,
    library,
    preferences,
    state,
    /** What the gallery would show. */
    shown: () => state.assets.items.map(({ path }) => path),
    // In the order in which the indexes were added to the set; an index past the end of the list
    // gives undefined.
    selected: () => [...state.selection.indexes].map((index) => state.assets.items[index]?.name),
    mark: (...paths: string[]) => {
      // The set holds keys and not plain paths. This writes to the state alone: nothing is saved
      // and no listener is told.
      state.workspace.toRevisePaths = new Set(paths.map(pathKey));
    },
    // Takes back the newest change first, each once; with none left the answer is undefined.
    undo: () => undoes.pop()?.(),
    // The dot's second class, `available` or `unavailable`; undefined when the tree has no row for
    // the path.
    dot: (path: string) =>
      [...document.querySelectorAll<HTMLElement>('.folder-row')]
        .find((row) => row.querySelector<HTMLElement>('[data-folder-path]')?.dataset.folderPath === path)
        ?.querySelector('.availability')?.classList[1],
  };
}
