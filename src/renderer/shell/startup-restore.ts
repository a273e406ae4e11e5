import type { WorkspaceApi } from '../../shared/bridge/workspace.ts';
import type { FolderNode } from '../../shared/records/folder.ts';
import { expandDownTo } from '../features/folders/folder-search.ts';
import type { FolderLibrary } from '../features/folders/types.ts';
import type { WorkspaceContext } from '../runtime/context.ts';
import { pathKey } from '../runtime/keys.ts';

interface StartupDependencies
  extends Pick<
    FolderLibrary,
    'renderFolderTree' | 'findSubfolder' | 'startScanRequest' | 'readFolder' | 'applyDirectory' | 'endFolderLoading'
  > {
  inspectorPopout: boolean;
  markInspectorReadyWhenInitialized(): void;
}

/** Brings back the user's folders, the "To revise" list and the folder that was open. Never rejects. */
export async function restoreWorkspace(context: WorkspaceContext, deps: StartupDependencies): Promise<void> {
  const { inspector, scan } = context.state;
  scan.startupScanRequest = null;
  try {
    await restore(context, deps);
  } catch (error) {
    console.warn('Unable to restore last folder:', error);
  }
  // A folder that the user opened meanwhile keeps its own loading state.
  if (!scan.startupScanRequest || scan.startupScanRequest === scan.activeScanRequest) {
    scan.scanComplete = true;
    deps.endFolderLoading();
  }
  if (!deps.inspectorPopout) return;
  if (!inspector.pendingInspectorPath) inspector.inspectorContentReady = true;
  inspector.inspectorStartupScanComplete = true;
  deps.markInspectorReadyWhenInitialized();
}

async function restore(context: WorkspaceContext, deps: StartupDependencies): Promise<void> {
  const { actions, api, state } = context;
  const { workspace } = state;
  const lastFolder = await restoreLists(context, deps.inspectorPopout);
  deps.renderFolderTree();
  const availability = checkFolders(context, deps);

  let isShown = false;
  if (lastFolder && !deps.inspectorPopout) {
    if (!isInLibrary(lastFolder, workspace.addedFolders, deps)) {
      await api.setLastOpenedFolder(null);
      await availability;
      return deps.renderFolderTree();
    }
    expandDownTo(lastFolder, workspace);
    const outcome = await scanLastFolder(context, deps, lastFolder);
    if (outcome === 'superseded') return;
    isShown = outcome === 'shown';
  }
  await availability;
  deps.renderFolderTree();
  if (isShown) return;
  if (lastFolder) {
    deps.endFolderLoading();
    actions.renderGrid();
    actions.renderInspector();
  }
}

/** Answers the folder that was open when the program ended. */
async function restoreLists({ api, state }: WorkspaceContext, inspectorPopout: boolean): Promise<string | null> {
  const { workspace } = state;
  const directory = inspectorPopout ? new URLSearchParams(location.search).get('directory') : null;
  const [favorites, added, working, lastFolder, toRevise] = await Promise.all([
    readOr(null, 'favorite folders', api.getFavorites),
    readOr(null, 'saved folders', api.getAddedFolders),
    readOr(null, 'editing queue', api.getWorkingFolders),
    directory || readOr(null, 'last opened folder', api.getLastOpenedFolder),
    readOr(undefined, 'revision list', () => api.getAppPreference('toReviseAssetPaths')),
  ]);
  workspace.favoriteFolders = listOf(favorites);
  workspace.addedFolders = listOf(added);
  workspace.workingFolders = listOf(working);
  // What could not be read must not be overwritten: the first save reads it again.
  workspace.toReviseUnread = toRevise === undefined;
  const paths = (Array.isArray(toRevise) ? toRevise : []).filter((path) => typeof path === 'string');
  workspace.toRevisePaths = new Set([...paths.map(pathKey), ...workspace.toRevisePaths]);
  return lastFolder;
}

async function readOr<Value, Otherwise>(
  otherwise: Otherwise,
  label: string,
  read: () => Promise<Value>,
): Promise<Value | Otherwise> {
  try {
    return await read();
  } catch (error) {
    console.warn(`Unable to restore ${label}:`, error);
    return otherwise;
  }
}

const listOf = (folders: FolderNode[] | null): FolderNode[] => (Array.isArray(folders) ? folders : []);

function isInLibrary(path: string, roots: FolderNode[], deps: StartupDependencies): boolean {
  return roots.some((root) => root.path === path) || deps.findSubfolder(roots, path) !== null;
}

async function checkFolders({ api, state }: WorkspaceContext, deps: StartupDependencies): Promise<void> {
  const { workspace } = state;
  const folders = [...workspace.favoriteFolders, ...workspace.addedFolders, ...workspace.workingFolders];
  try {
    const answers = await api.checkAvailability(folders);
    workspace.availability = new Map(answers.map(({ path, available }) => [path, available]));
    deps.renderFolderTree();
  } catch (error) {
    console.warn('Unable to check folder availability:', error);
  }
}

async function scanLastFolder(
  context: WorkspaceContext,
  deps: StartupDependencies,
  folder: string,
): Promise<'shown' | 'superseded' | 'unavailable'> {
  const { api, state } = context;
  const { scan, workspace } = state;
  const request = deps.startScanRequest();
  scan.startupScanRequest = request;
  const isSuperseded = () => scan.activeScanRequest !== request;
  const reading = deps.readFolder(folder, request, 'Unable to restore last folder:');
  // It counts as open from now on: the tree shows which one is being read.
  deps.renderFolderTree();
  const result = await reading;
  if (result === 'superseded') return result;
  if (!result) {
    workspace.availability.set(folder, await isFolderAvailable(api, folder));
    return isSuperseded() ? 'superseded' : 'unavailable';
  }

  await deps.applyDirectory(result);
  if (isSuperseded()) return 'superseded';
  if (isInLibrary(folder, workspace.addedFolders, deps)) {
    workspace.addedFolders = await api.setAddedFolders(workspace.addedFolders);
  }
  return 'shown';
}

async function isFolderAvailable(api: WorkspaceApi, path: string): Promise<boolean> {
  try {
    const answers = await api.checkAvailability([{ name: '', path }]);
    return answers[0]?.available === true;
  } catch (error) {
    console.warn('Unable to check last opened folder after scan failure:', error);
    return false;
  }
}
