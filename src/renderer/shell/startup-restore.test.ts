// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../shared/bridge/workspace.ts';
import type { FolderNode, FolderScanResult } from '../../shared/records/folder.ts';
import type { FoldersDependencies } from '../features/folders/dependencies.ts';
import { createScanRequests } from '../features/folders/scan-requests.ts';
import { createRendererContext } from '../runtime/create-context.ts';
import { pathKey } from '../runtime/keys.ts';
import { restoreWorkspace } from './startup-restore.ts';

const spain: FolderNode = { name: 'Spain', path: '/Photos/Spain' };
const photos: FolderNode = { name: 'Photos', path: '/Photos', children: [spain] };
const result: FolderScanResult = { directory: spain.path, folders: [], assets: [] };

/**
 * Keeps expected warnings out of the output and counts them; clearing before each test resets the
 * count but not the silence.
 */
const warnings = vi.spyOn(console, 'warn').mockImplementation(() => {});
beforeEach(() => warnings.mockClear());

/**
 * Starts a restore against a bridge that answers every listed call, with `answers` replacing
 * single ones. `restored` is handed back unawaited, so that a test can act while the restore is
 * under way.
 */
function setUp(answers: Partial<Record<keyof WorkspaceApi, () => unknown>> = {}, inspectorPopout = false) {
  const log: string[] = [];
  const bridge = {
    getFavorites: async () => [],
    getAddedFolders: async () => [photos],
    // A text where a list belongs; the first test expects an empty list from it.
    getWorkingFolders: async () => 'broken',
    getLastOpenedFolder: async () => spain.path,
    // The 7 is no path and must not turn up among the restored ones.
    getAppPreference: async () => ['/a.jpg', 7],
    checkAvailability: async () => [{ path: photos.path, available: false }],
    setLastOpenedFolder: async () => void log.push('forget last folder'),
    setAddedFolders: async (folders: FolderNode[]) => folders,
    loadDirectory: async () => result,
    cancelDirectoryScan: () => {},
    prewarmThumbnails: async () => null,
    ...answers,
  };
  const context = createRendererContext(bridge as unknown as WorkspaceApi);
  const { actions, state } = context;
  actions.define('renderGrid', () => void log.push('grid'));
  actions.define('renderInspector', () => void log.push('inspector'));
  const scanning = { assetBatchSizeForViewport: () => 100, thumbnailQueue: [] };
  const requests = createScanRequests(context, scanning as unknown as FoldersDependencies);
  // The scan requests are the program's own; the functions around them only write to the log,
  // whose order the tests check.
  const deps = {
    ...requests,
    inspectorPopout,
    markInspectorReadyWhenInitialized: () => void log.push('report ready'),
    renderFolderTree: () => void log.push('tree'),
    // Looks one level below the given folders, enough to find Spain in Photos; "/Gone" gives null.
    findSubfolder: (folders: FolderNode[], path: string) =>
      folders.flatMap(({ children = [] }) => children).find((folder) => folder.path === path) ?? null,
    // `push` answers the new length, which is at least 1, so this reports success.
    applyDirectory: async () => log.push('apply') > 0,
    endFolderLoading: () => void log.push('end loading'),
  };
  return { ...requests, state, log, restored: restoreWorkspace(context, deps) };
}

test('the tree stands before the last folder is scanned, and lists come back as they were', async () => {
  const { state, log, restored } = setUp();
  // Runs before any answer of the bridge can arrive, as those come through promises. The mark must
  // survive the restored list, which ends up in front of it.
  state.workspace.toRevisePaths.add(pathKey('/marked meanwhile.jpg'));
  await restored;
  expect(log.indexOf('tree')).toBeLessThan(log.indexOf('apply'));
  expect(state.workspace.addedFolders).toEqual([photos]);
  expect(state.workspace.workingFolders).toEqual([]);
  expect([...state.workspace.toRevisePaths]).toEqual(['/a.jpg', '/marked meanwhile.jpg']);
  expect(state.workspace.availability.get(photos.path)).toBe(false);
  expect(state.scan.scanComplete).toBe(true);
});

test('with every read failing the page still starts, and what could not be read is not overwritten', async () => {
  const fail = () => Promise.reject(new Error('closed'));
  const reads = { getFavorites: fail, getAddedFolders: fail, getWorkingFolders: fail, getAppPreference: fail };
  const { state, log, restored } = setUp({ ...reads, getLastOpenedFolder: fail, checkAvailability: fail });
  await restored;
  // Six calls fail, the four in `reads` and the two added to them, with one warning for each.
  expect(warnings).toHaveBeenCalledTimes(6);
  // Tells a list that could not be read from one that is empty.
  expect(state.workspace.toReviseUnread).toBe(true);
  expect(log).not.toContain('apply');
  expect(log.at(-1)).toBe('end loading');
});

test('the last folder counts as open and shows in the tree while it is still being read, so that it can be closed', async () => {
  let inView: string | null = null;
  const { folderInView, restored, state } = setUp({
    loadDirectory: async () => {
      // Asked in the middle of the scan, since the state after the restore would not prove it. The
      // path of the last folder arrives through a promise, so `folderInView` is assigned by now.
      inView = folderInView();
      return result;
    },
  });
  await restored;
  expect(inView).toBe(spain.path);
  // Opening the parent brings Spain into sight; Spain itself stays closed.
  expect([...state.workspace.expandedFolderPaths]).toEqual([photos.path]);
});

test('a last folder that left the library is forgotten', async () => {
  const { log, restored } = setUp({ getLastOpenedFolder: async () => '/Gone' });
  await restored;
  expect(log).toContain('forget last folder');
  expect(log).not.toContain('apply');
});

test('a folder opened meanwhile keeps the gallery and its loading state', async () => {
  const { state, log, restored } = setUp({
    loadDirectory: async () => {
      // Another request becomes the active one while the scan is being answered, as when the user
      // opens a folder. The late result then belongs to nobody.
      state.scan.activeScanRequest = '2';
      return result;
    },
  });
  await restored;
  expect(log).not.toContain('apply');
  expect(log).not.toContain('end loading');
  // Completion is left to the newer request, which is still running.
  expect(state.scan.scanComplete).toBe(false);
});

// An empty answer and a rejection take different ways through the code, yet both must end the scan
// and the loading state.
test.each([
  ['answers nothing', async () => null],
  ['is refused', () => Promise.reject(new Error('no'))],
])('a last folder whose scan %s leaves no endless scan behind', async (_, loadDirectory) => {
  const { state, log, restored } = setUp({ loadDirectory });
  await restored;
  expect(state.scan.scanComplete).toBe(true);
  expect(log.at(-1)).toBe('end loading');
});

test('the detached inspector scans nothing and reports when its content is there', async () => {
  const { state, log, restored } = setUp({}, true);
  await restored;
  expect(log).not.toContain('apply');
  // The scan counts as complete although none ran; otherwise a pending path would hold the
  // readiness report back.
  expect(state.inspector).toMatchObject({ inspectorContentReady: true, inspectorStartupScanComplete: true });
  // The report checks its conditions when it is called, so it has to come after both flags are
  // set.
  expect(log.at(-1)).toBe('report ready');
});
